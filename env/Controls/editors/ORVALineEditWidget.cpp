#include "ORVALineEditWidget.h"

#include "ORVANumberField.h"
#include "ORVANumberText.h"
#include "ORVARemark.h"
#include "ORVAStringField.h"
#include "ORVAUtils.h"
#include "typedValue.h"

#include <QClipboard>
#include <QDropEvent>
#include <QGuiApplication>
#include <QMimeData>
#include <QRegularExpressionValidator>

namespace {
constexpr int quickLength = 32767; ///< Only who edits a text needs more. Qt takes half a second to show a million.
} // namespace

ORVALineEditWidget::ORVALineEditWidget(
    ORVAField* field, const QString& validatorPattern, int minimumLength, QWidget* parent, const QString& name)
    : ORVALineEdit(parent, minimumLength, name), _field(field)
{
    auto* const number = qobject_cast<ORVANumberField*>(field);
    setShowLeftSide(number);
    setMarksChanges(field);
    if (field && field->isSecret()) {
        setEchoMode(Password);
    }
    if (!validatorPattern.isEmpty()) {
        setValidator(new QRegularExpressionValidator(QRegularExpression(validatorPattern), this));
    } else if (number) {
        setValidator(new ORVANumberValidator(number->isIntegral(), QString(), this));
    }
    connect(this, &QLineEdit::returnPressed, this, &ORVALineEditWidget::updateFieldOnReturn);
    connect(this, &ORVALineEdit::returnRefused, this, &ORVALineEditWidget::updateFieldIfModified);
    connect(this, &ORVALineEdit::lostFocus, this, &ORVALineEditWidget::updateFieldIfModified);
    if (_field) {
        _observer.observe(_field, [this] { fieldChanged(); });
        fieldChanged();
    }
}

void ORVALineEditWidget::setTrimMode(ORVAWidgetControl::_trim mode)
{
    _trimMode = mode;
    fieldChanged();
}

void ORVALineEditWidget::showEnd()
{
    _showsEnd = true;
    fieldChanged();
}

void ORVALineEditWidget::fieldChanged()
{
    if (!_field || qobject_cast<ORVANumberField*>(_field)) {
        return;
    }
    const QString value = _field->stringValue();
    if (staysAsTyped(value)) {
        if (isModified() && !isHandingOver()) {
            return; // what was typed since still waits
        }
    } else {
        // Also after Return, and where a listener writes the text that is being typed.
        const bool keepsPlace = this->keepsPlace() || (hasFocus() && says(value));
        const bool isEdited = hasFocus() || isInterrupted();
        setText(isEdited ? value : ORVAWidgetControl::trimString(value, this, _trimMode).left(quickLength));
        if (!keepsPlace && alignment() & Qt::AlignLeft && !_showsEnd) {
            home(false);
        } else if (!keepsPlace) {
            end(false);
        }
        _valueOfText = value;
    }
    _shownText = text();
    setModified(false);
}

/// After an interruption, unless the field holds something else now. What it makes of half a vector, or of half the
/// list of a scene node, would be in the way of the rest.
bool ORVALineEditWidget::staysAsTyped(const QString& value) const
{
    const bool isFreeText = qobject_cast<ORVAStringField*>(_field) && !_field->isInventorField();
    const bool isMadeOfText = (isHandingOver() || value == _valueOfText) && (!isFreeText || says(value));
    return isInterrupted() && (isMadeOfText || text().trimmed() == value.trimmed());
}

void ORVALineEditWidget::write(const QString& text)
{
    const QPointer<ORVALineEditWidget> alive(this);
    _numberText = qobject_cast<ORVANumberField*>(_field) ? text : QString();
    asUser(_field)->setStringValue(orvaTypedValue(_field, _showsEnd && isModified() ? text.trimmed() : text));
    if (alive) {
        _valueOfText = _field ? _field->stringValue() : QString();
        setModified(false);
    }
}

void ORVALineEditWidget::updateField()
{
    if (_field && isModified()) {
        write(text());
    }
}

void ORVALineEditWidget::updateFieldOnReturn()
{
    if (_field) {
        write(isModified() || text() != _shownText ? text() : _field->stringValue());
    }
}

void ORVALineEditWidget::updateFieldIfModified()
{
    if (isModified() && hasAcceptableInput()) {
        updateField();
        return;
    }
    if (isModified()) {
        refuse();
    }
    fieldChanged(); // after an interruption the text may differ from the value, and after Return its end may be in view
    setModified(false);
}

void ORVALineEditWidget::refuse()
{
    if (const auto* numbers = qobject_cast<const ORVANumberValidator*>(validator())) {
        numbers->explainRefusal(this, text());
        setText(_numberText);
    } else {
        ORVARemark::show(this, tr("This text is not allowed here."));
    }
}

bool ORVALineEditWidget::takeFile(const QMimeData* mime, bool isDragged)
{
    const QString file = _takesFiles && mime ? ORVAUtils::getLocalFilesFromUrls(mime->urls()).value(0) : QString();
    if (!file.isEmpty() && !isDragged) {
        emit fileGiven(file);
    }
    return !file.isEmpty();
}

bool ORVALineEditWidget::event(QEvent* event)
{
    const QEvent::Type type = event->type();
    bool isTaken = false;
    if (type == QEvent::DragEnter || type == QEvent::DragMove || type == QEvent::Drop) {
        // Some file managers offer no text beside the files.
        isTaken = takeFile(static_cast<QDropEvent*>(event)->mimeData(), type != QEvent::Drop);
        event->setAccepted(isTaken);
        if (type == QEvent::Drop && !isTaken && _field && !hasFocus() && !isInterrupted() && !isModified()) {
            setText(_valueOfText); // the line may show less, and the rest would be lost
        }
    } else if (type == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Paste)) {
        isTaken = takeFile(QGuiApplication::clipboard()->mimeData());
    }
    return isTaken || ORVALineEdit::event(event);
}

void ORVALineEditWidget::paste()
{
    if (!takeFile(QGuiApplication::clipboard()->mimeData())) {
        ORVALineEdit::paste();
    }
}

void ORVALineEditWidget::focusInEvent(QFocusEvent* event)
{
    const bool isShortened = _trimMode != ORVAWidgetControl::TrimNone || text().size() == quickLength;
    if (isShortened && !isModified() && event->reason() != Qt::PopupFocusReason) {
        fieldChanged();
    }
    ORVALineEdit::focusInEvent(event);
}

void ORVALineEditWidget::resizeEvent(QResizeEvent* event)
{
    ORVALineEdit::resizeEvent(event);
    if (_trimMode != ORVAWidgetControl::TrimNone && !isModified()) {
        fieldChanged();
    }
}

#include "moc_ORVALineEditWidget.cpp"
