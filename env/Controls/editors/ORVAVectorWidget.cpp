#include "ORVAVectorWidget.h"

#include "ORVAColorField.h"
#include "ORVAFlagGuard.h"
#include "ORVALineEdit.h"
#include "ORVANumberText.h"
#include "ORVAPlaneField.h"
#include "ORVAPushButton.h"
#include "ORVARotationField.h"

#include <algorithm>
#include <QHBoxLayout>
#include <QLabel>

namespace {

const char* componentNames(const ORVAField* field)
{
    if (field->inherits("ORVAColorField")) {
        return "rgb";
    }
    if (field->inherits("ORVARotationField")) {
        return "xyzr";
    }
    return field->inherits("ORVAPlaneField") ? "xyzd" : "xyzw";
}

} // namespace

ORVAVectorWidget::ORVAVectorWidget(
    float scale, ORVAVectorField* field, bool applyButton, bool editable, Qt::Alignment alignment, int minimumLength,
    const QString& format, bool sunkenLabels, QWidget* parent, const QString& name, Qt::WindowFlags flags)
    : QWidget(parent, flags), _editable(editable), _alignment(alignment), _minimumLength(qMax(1, minimumLength)),
      _format(format), _field(field), _scale(scale)
{
    setObjectName(name);
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    if (_field) {
        init(applyButton, sunkenLabels);
    }
}

void ORVAVectorWidget::init(bool applyButton, bool sunkenLabels)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    if (_alignment != Qt::AlignLeft && !(_alignment & Qt::AlignHCenter)) {
        _alignment = Qt::AlignRight;
    }
    _validator = new ORVANumberValidator(false, _format, this);
    const char* const names = componentNames(_field);
    for (int i = 0; i < _field->size(); ++i) {
        setupEditBox(QStringLiteral(" %1").arg(QLatin1Char(names[i])), sunkenLabels);
    }
    if (applyButton) {
        auto* apply = new ORVAPushButton(_scale, tr("Apply"), this);
        layout()->addWidget(apply);
        _widgets.append(apply);
        connect(apply, &QPushButton::clicked, this, &ORVAVectorWidget::updateField);
    } else if (_editable) {
        for (const ORVALineEdit* edit : _components) {
            connect(edit, &QLineEdit::returnPressed, this, &ORVAVectorWidget::updateFieldOnReturn);
            connect(edit, &ORVALineEdit::returnRefused, this, &ORVAVectorWidget::updateField);
            connect(edit, &ORVALineEdit::lostFocus, this, &ORVAVectorWidget::updateField);
        }
    }
    _observer.observe(_field, [this] { fieldChanged(); });
    fieldChanged();
}

void ORVAVectorWidget::setupEditBox(const QString& label, bool sunkenLabels)
{
    auto* box = new QFrame(this);
    auto* boxLayout = new QHBoxLayout(box);
    boxLayout->setContentsMargins(0, 0, 0, 0);
    boxLayout->setSpacing(0);
    auto* title = new QLabel(label, box);
    auto* edit = new ORVALineEdit(box, _minimumLength);
    box->setFocusPolicy(_editable ? Qt::TabFocus : Qt::NoFocus); // as in ORVANumberWidget
    box->setFocusProxy(edit);
    boxLayout->addWidget(title);
    boxLayout->addWidget(edit);

    edit->setShowLeftSide(true);
    edit->setFrame(false);
    edit->setAlignment(_alignment);
    if (_editable) {
        edit->setValidator(_validator);
        edit->setMarksChanges(true);
        // For good: updateField() sees whether something still waits.
        connect(edit, &QLineEdit::textEdited, this, [this] { setProperty("waitsForApply", true); });
    } else {
        edit->setReadOnly(true);
        edit->setFocusPolicy(title->focusPolicy());
        QPalette palette = edit->palette();
        palette.setBrush(QPalette::Base, QBrush(title->palette().color(QPalette::Window)));
        edit->setPalette(palette);
    }
    if (sunkenLabels) {
        edit->setMinimumSize(edit->sizeHint());
        box->setFrameStyle(int(QFrame::StyledPanel) | int(QFrame::Sunken));
        box->setLineWidth(2);
        box->setMidLineWidth(2);
    }
    box->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    layout()->addWidget(box);
    _widgets.append(box);
    _components.push_back(edit);
}

QString ORVAVectorWidget::shownText(int index) const
{
    return _format.isEmpty() ? orvaNumberText(_field->value(index)) : _field->formattedStringValue(_format, index);
}

void ORVAVectorWidget::fieldChanged()
{
    if (!_field) {
        return;
    }
    for (size_t i = 0; i < _components.size(); ++i) {
        ORVALineEdit* const edit = _components[i];
        const bool isAsTyped = edit->isInterrupted() && _validator->says(edit->text(), _field->value(int(i)));
        edit->showNumber(shownText(int(i)), isAsTyped ? ORVALineEdit::Typed::Same : ORVALineEdit::Typed::Other);
    }
}

void ORVAVectorWidget::updateFieldOnReturn()
{
    const ORVAFlagGuard returnPressed(this, _returnPressed);
    updateField();
}

void ORVAVectorWidget::updateField()
{
    const bool isEdited = std::any_of(
        _components.begin(), _components.end(), [](const ORVALineEdit* edit) { return edit->isModified(); });
    if (_updating || !_field || !_editable || !(isEdited || _returnPressed)) {
        return;
    }
    bool isReadable = _returnPressed;
    QVariantList values;
    for (size_t i = 0; i < _components.size(); ++i) {
        ORVALineEdit* const edit = _components[i];
        double value = _field->value(int(i));
        if (!edit->showsNumber()) {
            const QString typed = edit->text();
            if (_validator->read(typed, &value)) {
                isReadable = true;
            } else {
                _validator->explainRefusal(edit, typed);
            }
        }
        values.append(value);
    }
    if (!isReadable) {
        fieldChanged();
        return;
    }
    const ORVAFlagGuard updating(this, _updating);
    asUser(_field)->setValue(values);
    if (updating.ownerLives()) {
        for (ORVALineEdit* edit : _components) {
            edit->setModified(false);
        }
    }
}

void ORVAVectorWidget::setWidgetFonts(const QFont& font)
{
    setFont(font);
}

void ORVAVectorWidget::setFocus()
{
    if (!_components.empty()) {
        _components.front()->setFocus(Qt::OtherFocusReason);
    }
}

#include "moc_ORVAVectorWidget.cpp"
