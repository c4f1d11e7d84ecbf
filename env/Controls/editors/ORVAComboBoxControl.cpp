#include "ORVAComboBoxControl.h"

#include "ORVAComboBox.h"
#include "ORVAFieldFactory.h"
#include "ORVALineEdit.h"
#include "ORVANumberField.h"
#include "ORVANumberText.h"
#include "ORVAScriptSignalHandler.h"
#include "typedValue.h"

#include <QRegularExpression>

namespace {

/// The scene graph writes an empty text with its quotes.
bool isUnset(ORVAField* field)
{
    auto* const number = qobject_cast<ORVANumberField*>(field);
    const QString text = field->stringValue();
    return number ? number->doubleValue() == 0 : text.isEmpty() || text == QLatin1String("\"\"");
}

/// "1,000" is 1 here.
bool mayMeanThousands(const QString& number)
{
    static const QRegularExpression thousands(QStringLiteral("^[-+]?[1-9]\\d{0,2},\\d{3}$"));
    return thousands.match(number.trimmed()).hasMatch();
}

} // namespace

ORVAComboBoxControl::ORVAComboBoxControl()
{
    _alignsWith = AlignsWith::Lines;
    _expandX = true;
}

void ORVAComboBoxControl::setup(QWidget* parent)
{
    _comboBox = new ORVAComboBox(parent);
    _widget = _comboBox;
    if (!_tree->getValue().isEmpty()) {
        _field = lookupField(_tree);
    }
    if (_field) {
        _observer.observe(_field, [this] { fieldChanged(); });
        connect(_comboBox, &ORVAComboBox::textChosen, this, &ORVAComboBoxControl::updateField);
    }
}

void ORVAComboBoxControl::setupTypicalTags()
{
    static const QString* const editableTag = ORVATree::constString("editable");
    static const QString* const maxCountTag = ORVATree::constString("maxCount");
    static const QString* const insertPolicyTag = ORVATree::constString("insertPolicy");
    static const QString* const autoCompleteTag = ORVATree::constString("autoComplete");
    static const QString* const duplicatesTag = ORVATree::constString("duplicatesEnabled");
    static const QHash<QString, QComboBox::InsertPolicy> insertPolicies = {
        {"noinsertion", QComboBox::NoInsert},
        {"attop", QComboBox::InsertAtTop},
        {"atcurrent", QComboBox::InsertAtCurrent},
        {"atbottom", QComboBox::InsertAtBottom},
        {"aftercurrent", QComboBox::InsertAfterCurrent},
        {"beforecurrent", QComboBox::InsertBeforeCurrent}};
    static const QMap<QString, QString> commands = {
        {QStringLiteral("textChangedCommand"), QStringLiteral("currentTextChanged(const QString&)")},
        {QStringLiteral("activatedCommand"), QStringLiteral("textChosen(const QString&)")}};

    ORVATree* const editable = constFindLocal(editableTag);
    _comboBox->setTextEditable(!editable || editable->boolValue(), _field);
    refuseOtherThanNumbers();
    if (ORVATree* maxCount = constFindLocal(maxCountTag)) {
        _comboBox->setMaxCount(qMax(0, maxCount->intValue()));
    }
    if (ORVATree* policy = constFindLocal(insertPolicyTag)) {
        _comboBox->setInsertPolicy(insertPolicies.value(policy->getValue().toLower(), _comboBox->insertPolicy()));
    }
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, _comboBox, _module, _windowID, commands);
    if (ORVATree* complete = constFindLocal(autoCompleteTag); complete && !complete->boolValue()) {
        _comboBox->setCompleter(nullptr);
    }
    if (ORVATree* duplicates = constFindLocal(duplicatesTag)) {
        _comboBox->setDuplicatesEnabled(duplicates->boolValue());
    }
    setupItems();
    fieldChanged();

    // The list is empty while its field is, and an editable box shows every value: then nothing is amiss.
    if (_field && countItems() > 0 && !_comboBox->isEditable() && !selectFieldValue()) {
        if (isUnset(_field)) {
            updateField(); // nobody has chosen yet
        } else {
            _comboBox->setCurrentIndex(-1); // the first entry would pass for the value
        }
    }
}

void ORVAComboBoxControl::setupItems()
{
    static const QString* const separatorTag = ORVATree::constString("comboSeparator");
    static const QString* const comboFieldTag = ORVATree::constString("comboField");
    static const QString* const itemsTag = ORVATree::constString("items");

    if (ORVATree* separator = constFindLocal(separatorTag)) {
        _separator = separator->getValue();
    }
    if (ORVATree* comboField = constFindLocal(comboFieldTag)) {
        _comboField = lookupField(comboField);
    }
    if (_comboField) {
        _comboBox->addTexts(_comboField->stringValue(), _separator);
        _observer.observe(_comboField, [this] { comboFieldChanged(); });
    } else if (ORVATree* items = constFindLocal(itemsTag)) {
        _comboBox->addItems(items, _module, [this](ORVATree* image) { return readPixmap(image); });
    }
}

void ORVAComboBoxControl::updateField()
{
    if (_field) {
        asUser(_field)->setStringValue(orvaTypedValue(_field, currentText()));
    }
}

void ORVAComboBoxControl::refuseOtherThanNumbers()
{
    auto* const number = qobject_cast<ORVANumberField*>(_field);
    auto* const edit = qobject_cast<ORVALineEdit*>(_comboBox->lineEdit());
    if (!number || !edit) {
        return;
    }
    auto* const validator = new ORVANumberValidator(number->isIntegral(), QString(), edit);
    edit->setValidator(validator);
    _comboBox->completer()->setModel(nullptr); // would turn a typed 5 into 50
    connect(edit, &ORVALineEdit::returnRefused, this, [this, edit, validator] {
        const QString typed = edit->text();
        if (_field) {
            _comboBox->showText(_field->stringValue());
        }
        validator->explainRefusal(edit, typed);
    });
    connect(edit, &ORVALineEdit::lostFocus, this, [this, edit] {
        if (!edit->isInterrupted() && !edit->isModified() && mayMeanThousands(edit->text())) {
            fieldChanged(); // an interruption has left it as typed
        }
    });
}

bool ORVAComboBoxControl::selectFieldValue()
{
    if (!_field) {
        return false;
    }
    const QString value = _field->stringValue();
    const int chosen = currentItem();
    const QString chosenText = itemText(chosen);
    int index = _comboBox->findText(value);
    // In an editable box the text must say all of the value, and bear editing: only numbers do.
    const auto* const reader = qobject_cast<const ORVANumberValidator*>(_comboBox->validator());
    const auto* const edit = qobject_cast<const ORVALineEdit*>(_comboBox->lineEdit());
    const bool isTypedOn = edit && edit->isAsTyped(value); // in "2.0", the next digit would not make 25 of a typed 2
    ORVAFieldCreatorBase* const creator = ORVAFieldFactory::getCreator(_field->getType());
    if (index < 0 && !isTypedOn && (reader || !_comboBox->isEditable()) && creator &&
        creator->fieldKind == ORVAFieldCreatorBase::ValueField) {
        // The field writes "2.0" as 2, "yes" as TRUE, and 0.2 as 0.200000003 when it is a Float. Scenes add quotes.
        const std::unique_ptr<ORVAField> entry(creator->newField(nullptr));
        for (int i = 0; i < countItems() && index < 0; ++i) {
            // Of several with this value, the one just chosen stays.
            const int next = (qMax(0, currentItem()) + i) % countItems();
            double number = 0;
            entry->setStringValue(orvaTypedValue(_field, itemText(next)));
            const bool isSame = entry->stringValue() == value || '"' + itemText(next) + '"' == value;
            index = isSame && (!reader || reader->read(itemText(next), &number)) ? next : -1;
        }
        // Who typed "1,000" has to see that it is 1. In its place, since the keys go on from there.
        if (index >= 0 && reader && mayMeanThousands(itemText(index))) {
            const QString number = orvaNumberText(qobject_cast<ORVANumberField*>(_field)->doubleValue());
            _comboBox->setItemText(index, number);
            index = _comboBox->findText(number);
        }
    }
    // Typed once more, it has become an entry beside its "1", and the keys would not get past the two.
    const bool isDoubled = index >= 0 && index < chosen && reader && mayMeanThousands(chosenText) &&
                           reader->says(chosenText, qobject_cast<ORVANumberField*>(_field)->doubleValue());
    if (index >= 0) {
        _comboBox->showText(itemText(index));
    }
    if (isDoubled && currentItem() == index) {
        _comboBox->removeItem(chosen);
    }
    return index >= 0;
}

/// After an interruption "3." stays, which may become 3.25.
bool ORVAComboBoxControl::isNumberAsTyped() const
{
    auto* const number = qobject_cast<ORVANumberField*>(_field);
    const auto* const edit = qobject_cast<const ORVALineEdit*>(_comboBox->lineEdit());
    const auto* const validator = edit ? qobject_cast<const ORVANumberValidator*>(edit->validator()) : nullptr;
    return number && validator && edit->isInterrupted() && edit->text() != _field->stringValue() &&
           validator->says(edit->text(), number->doubleValue());
}

void ORVAComboBoxControl::fieldChanged()
{
    const auto* const edit = qobject_cast<const ORVALineEdit*>(_comboBox->lineEdit());
    if (!_field || isNumberAsTyped() || selectFieldValue() || !edit) {
        return;
    }
    // Half a text is no entry.
    if (!edit->isAsTyped(_field->stringValue())) {
        _comboBox->addItem(_field->stringValue());
    }
    _comboBox->showText(_field->stringValue());
}

void ORVAComboBoxControl::comboFieldChanged()
{
    if (_comboField) {
        _comboBox->clear();
        _comboBox->addTexts(_comboField->stringValue(), _separator);
        fieldChanged();
        if (_field && !_comboBox->isEditable() && !selectFieldValue()) {
            _comboBox->setCurrentIndex(-1); // the first entry would pass for the value
        }
    }
}

// --- for scripts -----------------------------------------------------------------------------------------------------

int ORVAComboBoxControl::countItems() const
{
    return _comboBox->count();
}

int ORVAComboBoxControl::currentItem() const
{
    return _comboBox->currentIndex();
}

void ORVAComboBoxControl::setCurrentItem(int idx)
{
    _comboBox->setCurrentIndex(idx);
}

void ORVAComboBoxControl::setCurrentText(const QString& text)
{
    // An editable box would only show the text, and keep another entry as the current one.
    if (const int index = _comboBox->findText(text); index >= 0) {
        _comboBox->setCurrentIndex(index);
    }
    _comboBox->setCurrentText(text);
}

QString ORVAComboBoxControl::currentText() const
{
    return _comboBox->currentText();
}

QString ORVAComboBoxControl::itemText(int idx) const
{
    return _comboBox->itemText(idx);
}

void ORVAComboBoxControl::clearItems()
{
    _comboBox->clear();
}

void ORVAComboBoxControl::removeItem(int idx)
{
    _comboBox->removeItem(idx);
}

void ORVAComboBoxControl::setItems(const QStringList& items)
{
    _comboBox->clear();
    insertItems(items);
}

void ORVAComboBoxControl::insertItems(const QStringList& items)
{
    insertItems(items, -1);
}

void ORVAComboBoxControl::insertItems(const QStringList& items, int idx)
{
    // The first entry of an empty box becomes current by itself.
    const bool wasEmpty = countItems() == 0;
    _comboBox->insertItems(position(idx), items);
    if (wasEmpty) {
        selectFieldValue();
    }
}

void ORVAComboBoxControl::insertItem(const QString& text)
{
    insertItem(text, -1);
}

void ORVAComboBoxControl::insertItem(const QString& text, int idx)
{
    _comboBox->insertItem(position(idx), text);
}

void ORVAComboBoxControl::insertPixmapItem(const QString& pixmapFile, const QString& text)
{
    insertPixmapItem(pixmapFile, text, -1);
}

void ORVAComboBoxControl::insertPixmapItem(const QString& pixmapFile, const QString& text, int idx)
{
    _comboBox->insertItem(position(idx), readPixmap(pixmapFile), text);
}

void ORVAComboBoxControl::changeItem(int idx, const QString& text)
{
    _comboBox->setItemText(idx, text);
}

void ORVAComboBoxControl::changeItem(int idx, const QString& text, const QString& pixmapFile)
{
    _comboBox->setItemIcon(idx, readPixmap(pixmapFile));
    changeItem(idx, text);
}

#include "moc_ORVAComboBoxControl.cpp"
