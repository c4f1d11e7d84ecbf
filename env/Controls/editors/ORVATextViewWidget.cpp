#include "ORVATextViewWidget.h"

#include "ORVAField.h"
#include "ORVAFlagGuard.h"
#include "ORVALabelWidget.h"
#include "ORVALineEdit.h"
#include "ORVALineNumberWidget.h"
#include "ORVAPlainText.h"
#include "ORVAPushButton.h"
#include "ORVATextEditSearchDialog.h"

#include <QApplication>
#include <QBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QShortcut>
#include <QTextEdit>

#include <cstring>

namespace {

/// Whether the text is the earlier one with more at its end, as a log's is.
bool hasGrownFrom(const QString& text, const QString& earlier)
{
    // A line end of two characters must not be cut in halves.
    return !earlier.isEmpty() && text.size() > earlier.size() && !earlier.endsWith(QLatin1Char('\r')) &&
           std::memcmp(text.constData(), earlier.constData(), size_t(earlier.size()) * sizeof(QChar)) == 0;
}

} // namespace

ORVATextViewWidget::ORVATextViewWidget(
    float scaleFactor, ORVAField* field, bool editable, const QString& title, bool applyButton, bool fieldLabel,
    int visibleRows, QWidget* parent, const QString& name, Qt::WindowFlags flags)
    : QWidget(parent, flags), _textEdit(new QTextEdit(this)), _lineNumbers(new ORVALineNumberWidget(this)),
      _field(field), _visibleRows(visibleRows)
{
    setObjectName(name);
    setFocusProxy(_textEdit);
    auto* const rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(2);
    if (!title.isEmpty() || (field && editable)) {
        auto* const header = new QHBoxLayout;
        rows->addLayout(header);
        _label = new ORVALabelWidget(_textEdit, title, this, fieldLabel ? field : nullptr);
        _label->setAlignment(Qt::AlignLeft | Qt::AlignVCenter);
        _label->connectionChanged();
        header->addWidget(_label, 1);
        if (field && editable && applyButton) {
            _applyButton = new ORVAPushButton(scaleFactor, tr("Apply"), this);
            connect(_applyButton, &QPushButton::clicked, this, &ORVATextViewWidget::updateField);
            header->addWidget(_applyButton);
            QWidget* const ground = _textEdit->viewport();
            ground->installEventFilter(this);
            connect(_textEdit->document(), &QTextDocument::modificationChanged, ground, [this, ground](bool isWaiting) {
                setProperty("waitsForApply", isWaiting);
                ground->update();
            });
        }
    }
    auto* const area = new QHBoxLayout;
    rows->addLayout(area, 1);
    area->addWidget(_lineNumbers);
    area->addWidget(_textEdit);
    _lineNumbers->hide();
    _lineNumbers->setEditor(_textEdit);
    _textEdit->setReadOnly(!editable);
    _textEdit->setAcceptRichText(false);
    setEditFont(_textEdit->font());
    connect(_textEdit, &QTextEdit::textChanged, this, &ORVATextViewWidget::applyChange);

    auto* const search = new QShortcut(QKeySequence(Qt::CTRL | Qt::Key_F), this);
    connect(search, &QShortcut::activated, this, &ORVATextViewWidget::showSearchDialog);
    connect(search, &QShortcut::activatedAmbiguously, this, [this] {
        // Of several views in a window the one with the focus is meant.
        const QWidget* const focus = QApplication::focusWidget();
        auto* const meant = focus ? qobject_cast<ORVATextViewWidget*>(focus->parentWidget()) : nullptr;
        (meant ? meant : this)->showSearchDialog();
    });
    _observer.observe(field, [this] { fieldChanged(); });
}

ORVATextViewWidget::~ORVATextViewWidget()
{
    // A highlighter that goes takes its colours along, which the edit announces.
    _textEdit->disconnect(this);
}

QLabel* ORVATextViewWidget::label() const
{
    return _label ? _label->label() : nullptr;
}

void ORVATextViewWidget::setShowLineNumbers(bool on)
{
    _lineNumbers->setVisible(on);
}

void ORVATextViewWidget::setEditFont(const QFont& font)
{
    _textEdit->setFont(font);
    _lineNumbers->setFont(font);
    if (_visibleRows > 0) {
        _textEdit->setMinimumHeight(QFontMetrics(font).lineSpacing() * _visibleRows);
    }
}

bool ORVATextViewWidget::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Paint && _textEdit->document()->isModified()) {
        QWidget* const ground = _textEdit->viewport();
        QPainter(ground).fillRect(ground->rect(), ORVALineEdit::changeTint());
    }
    return false;
}

void ORVATextViewWidget::showSearchDialog()
{
    ORVATextEditSearchDialog::show(_textEdit, tr("Search"), tr("Keyword"));
}

// --- the text --------------------------------------------------------------------------------------------------------

QString ORVATextViewWidget::text() const
{
    if (!_textEdit->document()->isModified()) {
        return _source;
    }
    return _isRich ? _textEdit->toHtml()
                   : orvaPlainText(_textEdit->document()).replace(QChar::LineSeparator, QLatin1Char('\n'));
}

void ORVATextViewWidget::display(const QString& text)
{
    const ORVAFlagGuard displaying(this, _displaying);
    QTextDocument* const document = _textEdit->document();
    const bool isRich = _format == Qt::RichText || (_format == Qt::AutoText && Qt::mightBeRichText(text));
    if (isRich) {
        _textEdit->setHtml(text);
    } else if (!_isRich && !document->isModified() && hasGrownFrom(text, _source)) {
        QTextCursor end(document);
        end.movePosition(QTextCursor::End);
        document->setUndoRedoEnabled(false);
        end.insertText(text.mid(_source.size()));
        document->setUndoRedoEnabled(true);
    } else {
        if (_isRich) {
            _textEdit->setCurrentCharFormat(QTextCharFormat());
        }
        _textEdit->setPlainText(text);
    }
    document->setModified(false);
    _textEdit->setAcceptRichText(isRich);
    _isRich = isRich;
    _source = text;
}

void ORVATextViewWidget::setText(const QString& text)
{
    display(text);
    applyChange();
}

void ORVATextViewWidget::appendText(const QString& text)
{
    if (_format != Qt::PlainText) {
        _textEdit->append(text);
        return;
    }
    // The edit takes what looks like HTML for HTML.
    _textEdit->append(Qt::mightBeRichText(text) ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text);
}

// --- the field -------------------------------------------------------------------------------------------------------

void ORVATextViewWidget::applyChange()
{
    if (_autoApply && _field && !_displaying && text() != _exchanged) {
        updateField();
    }
}

void ORVATextViewWidget::updateField()
{
    if (_displaying || !_field) {
        return;
    }
    const ORVAFlagGuard writing(this, _writingField);
    const QString value = text();
    _source = _exchanged = value;
    _textEdit->document()->setModified(false);
    asUser(_field)->setStringValue(value);
}

void ORVATextViewWidget::fieldChanged()
{
    // Whoever applies a text sees what a command makes of it. Who still types keeps his.
    if (!_field || (_writingField && (_textEdit->hasFocus() || _field->stringValue() == _source))) {
        return;
    }
    _exchanged = _field->stringValue();
    // The scene graph tells of a write later, when the user may have moved the cursor.
    if (!_field->isInventorField() || _exchanged != text()) {
        display(_exchanged);
        // A document that is emptied tells only the change.
        setProperty("waitsForApply", false);
    }
    if (_scrollToEnd) {
        _textEdit->moveCursor(QTextCursor::End);
    }
}

#include "moc_ORVATextViewWidget.cpp"
