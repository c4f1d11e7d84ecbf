#include "ORVAComboBox.h"

#include "ORVALineEdit.h"
#include "ORVAModule.h"
#include "ORVATree.h"

#include <QApplication>
#include <QCompleter>

ORVAComboBox::ORVAComboBox(QWidget* parent) : QComboBox(parent)
{
    setFocusPolicy(Qt::StrongFocus); // not by the wheel, which may scroll the panel
    connect(this, &QComboBox::textActivated, this, &ORVAComboBox::choose);
}

void ORVAComboBox::setTextEditable(bool on, bool isForField)
{
    setEditable(on);
    if (!on) {
        _edit = nullptr;
        return;
    }
    _edit = new ORVALineEdit(this, 1);
    _edit->setMarksChanges(true);
    setLineEdit(_edit);
    // Typed texts count as they are, not as an entry in other letters.
    completer()->setCaseSensitivity(Qt::CaseSensitive);
    // Qt does not report an empty text, nor one that it can't insert into the list.
    connect(_edit, &QLineEdit::returnPressed, this, &ORVAComboBox::takeText);
    if (isForField) {
        const auto wait = [this](const QString& text) { _typed = text; };
        connect(_edit, &QLineEdit::textEdited, this, wait);
        connect(completer(), qOverload<const QString&>(&QCompleter::highlighted), this, wait);
        connect(_edit, &ORVALineEdit::lostFocus, this, &ORVAComboBox::leaveText);
    }
}

void ORVAComboBox::takeText()
{
    if (currentText() != _lastText) {
        choose(currentText());
    }
}

void ORVAComboBox::leaveText()
{
    // Who types may look into the list. Another text than the typed one is of a script, or the first of a new list.
    if (QApplication::activePopupWidget() || _typed != currentText()) {
        if (!_typed && !_edit->isInterrupted() && _edit->says(_lastText)) {
            showText(_lastText);
        }
        return;
    }
    if (_edit->hasAcceptableInput()) {
        takeText();
    } else {
        emit _edit->returnRefused();
    }
}

void ORVAComboBox::choose(const QString& text)
{
    _lastText = text;
    _typed.reset();
    if (_edit) {
        _edit->setModified(false);
    }
    emit textChosen(text);
}

void ORVAComboBox::showText(const QString& text)
{
    _lastText = text;
    if (_edit && currentText() != text && _edit->isAsTyped(text)) {
        return;
    }
    _typed.reset();
    if (_edit && _edit->keepsPlace()) {
        _edit->setText(text); // before Qt does, which moves the place
    }
    const int index = findText(text);
    if (index >= 0) {
        setCurrentIndex(index);
    }
    if (_edit) {
        _edit->setText(text);
        _edit->setModified(false);
    }
}

void ORVAComboBox::addTexts(const QString& list, const QString& separator)
{
    if (!list.isEmpty()) {
        addItems(list.split(separator));
    }
}

void ORVAComboBox::addItems(ORVATree* items, ORVAModule* module, const ReadPixmap& readPixmap)
{
    static const QString* const itemTag = ORVATree::constString("item");
    static const QString* const titleTag = ORVATree::constString("title");
    static const QString* const imageTag = ORVATree::constString("image");

    for (ORVATree* item : items->children()) {
        if (item->constName() != itemTag) {
            continue;
        }
        ORVATree* const title = item->constFindLocal(titleTag);
        const QString text = module->translate(title && item->getValue().isEmpty() ? title : item);
        if (ORVATree* image = item->constFindLocal(imageTag)) {
            addItem(readPixmap(image), text);
        } else if (!text.isEmpty()) {
            addItem(text);
        }
    }
}

#include "moc_ORVAComboBox.cpp"
