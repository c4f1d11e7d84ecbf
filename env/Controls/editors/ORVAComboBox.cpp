#include "ORVAComboBox.h"

#include "ORVALineEdit.h"
#include "ORVAModule.h"
#include "ORVATree.h"

#include <QCompleter>

ORVAComboBox::ORVAComboBox(QWidget* parent) : QComboBox(parent)
{
    setFocusPolicy(Qt::StrongFocus); // not by the wheel, which may scroll the panel
    connect(this, &QComboBox::textActivated, this, &ORVAComboBox::choose);
}

void ORVAComboBox::setTextEditable(bool on)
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
    connect(lineEdit(), &QLineEdit::returnPressed, this, [this] {
        if (currentText() != _lastText) {
            choose(currentText());
        }
    });
}

void ORVAComboBox::choose(const QString& text)
{
    _lastText = text;
    if (_edit) {
        _edit->setModified(false);
    }
    emit textChosen(text);
}

void ORVAComboBox::showText(const QString& text)
{
    _lastText = text;
    const int index = findText(text);
    if (index >= 0) {
        setCurrentIndex(index);
    }
    if (isEditable()) {
        setEditText(text);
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
