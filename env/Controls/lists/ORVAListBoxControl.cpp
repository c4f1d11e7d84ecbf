#include "ORVAListBoxControl.h"

#include "ORVAScriptSignalHandler.h"
#include "Q3ListBox.h"

namespace {

const QMap<QString, QString> listBoxCommands = {
    {"selectionChangedCommand", "selectionChanged()"}, {"selectedCommand", "selected(int)"},
    {"currentChangedCommand", "currentChanged(int)"},  {"returnPressedCommand", "returnPressed(int)"},
    {"doubleClickedCommand", "doubleClicked(int)"},
};

/// Prefers its minimum height, where it has one.
class ORVAListBox : public Q3ListBox
{
public:
    using Q3ListBox::Q3ListBox;

    QSize sizeHint() const override
    {
        const QSize size = Q3ListBox::sizeHint();
        return {size.width(), minimumHeight() > 0 ? minimumHeight() : size.height()};
    }
};

} // namespace

void ORVAListBoxControl::setup(QWidget* parent)
{
    _listBox = new ORVAListBox(parent);
    _widget = _listBox;
    lookupListField();
    _observer.observe(_field, [this] { fieldChanged(); });
}

void ORVAListBoxControl::setupTypicalTags()
{
    using Self = ORVAListBoxControl;
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, listBoxCommands);
    const auto relay = [this](void (Q3ListBox::*ofBox)(Q3ListBoxItem*), void (Self::*ofControl)(int)) {
        connect(_listBox, ofBox, this, [this, ofControl](Q3ListBoxItem* item) {
            emit(this->*ofControl)(_listBox->index(item));
        });
    };
    relay(&Q3ListBox::currentChanged, &Self::currentChanged);
    relay(&Q3ListBox::returnPressed, &Self::returnPressed);
    relay(&Q3ListBox::doubleClicked, &Self::doubleClicked);
    connect(_listBox, &Q3ListBox::selected, this, &Self::selected);
    connect(_listBox, qOverload<>(&Q3ListBox::selectionChanged), this, &Self::selectionChanged);

    _rowSeparator = separatorOfTag(QStringLiteral("rowSeparator"), QStringLiteral("@"));
    insertItems(splitRows(initialText(), _rowSeparator));
    _listBox->setSelectionMode(selectionModeOfTag());
    if (setupContextMenu()) {
        connect(_listBox, &Q3ListBox::contextMenuRequested, this, &Self::contextMenu);
    }
}

void ORVAListBoxControl::setupExplicitSizeTags()
{
    if (ORVATree* visibleRows = findLocal(QStringLiteral("visibleRows"))) {
        const int first = _listBox->itemHeight(0);
        _listBox->setMinimumHeight(
            visibleRows->intValue() * (first > 0 ? first : _listBox->fontMetrics().lineSpacing()) + 4);
    }
    ORVAItemViewControl::setupExplicitSizeTags();
}

int ORVAListBoxControl::countItems()
{
    return _listBox->count();
}

int ORVAListBoxControl::currentItem()
{
    return _listBox->currentItem();
}

int ORVAListBoxControl::selectedItem()
{
    return _listBox->index(_listBox->selectedItem());
}

void ORVAListBoxControl::setCurrentItem(int idx)
{
    _listBox->setCurrentItem(idx);
}

void ORVAListBoxControl::selectItem(int idx, bool selected)
{
    _listBox->setSelected(idx, selected);
}

bool ORVAListBoxControl::isItemSelected(int idx)
{
    return _listBox->isSelected(idx);
}

QString ORVAListBoxControl::itemText(int idx)
{
    return _listBox->text(idx);
}

void ORVAListBoxControl::clearItems()
{
    _listBox->clear();
}

void ORVAListBoxControl::removeItem(int idx)
{
    _listBox->removeItem(idx);
}

void ORVAListBoxControl::setItems(const QStringList& items)
{
    clearItems();
    insertItems(items);
}

void ORVAListBoxControl::insertItems(const QStringList& items, int idx)
{
    _listBox->insertStringList(items, idx);
}

void ORVAListBoxControl::insertItem(const QString& text, int idx)
{
    _listBox->insertItem(text, idx);
}

void ORVAListBoxControl::insertPixmapItem(const QString& pixmapFile, const QString& text, int idx)
{
    _listBox->insertItem(readPixmap(pixmapFile), text, idx);
}

void ORVAListBoxControl::changeItem(int idx, const QString& text)
{
    _listBox->changeItem(text, idx);
}

void ORVAListBoxControl::changeItem(int idx, const QString& text, const QString& pixmapFile)
{
    _listBox->changeItem(readPixmap(pixmapFile), text, idx);
}

void ORVAListBoxControl::fieldChanged()
{
    if (_field) {
        setItems(splitRows(_field->stringValue(), _rowSeparator));
    }
}

void ORVAListBoxControl::contextMenu(Q3ListBoxItem*, const QPoint& pos)
{
    showContextMenu(pos, countItems() == 0);
}

#include "moc_ORVAListBoxControl.cpp"
