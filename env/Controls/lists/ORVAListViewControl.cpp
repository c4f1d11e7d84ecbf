#include "ORVAListViewControl.h"

#include "ORVAEnumResolve.h"
#include "ORVAMessage.h"
#include "ORVARichListViewItem.h"
#include "ORVAScriptListViewItemWrapper.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVASecureTimer.h"

#include <QGuiApplication>
#include <QHeaderView>

namespace {

constexpr int rebuildDelay = 200; // ms

const QMap<QString, QString> listViewCommands = {
    {"selectionChangedCommand", "selectionChanged()"},
    {"currentChangedCommand", "currentChanged(ORVAScriptListViewItem*)"},
    {"doubleClickedCommand", "doubleClicked(ORVAScriptListViewItem*)"},
    {"returnPressedCommand", "returnPressed(ORVAScriptListViewItem*)"},
    {"itemRenamedCommand", "itemRenamed(ORVAScriptListViewItem*,int,QString)"},
    {"itemCollapsedCommand", "collapsed(ORVAScriptListViewItem*)"},
    {"itemExpandedCommand", "expanded(ORVAScriptListViewItem*)"},
    {"checkListItemChangedCommand", "checkListItemChanged(ORVAScriptListViewItem*)"},
    {"clickedCommand", "clicked(ORVAScriptListViewItem*,int)"},
    {"mouseButtonClickedCommand", "mouseButtonClicked(int,ORVAScriptListViewItem*,QPoint,int)"},
};

/// The view or the parent owns it.
template <class Item, class... Arguments>
Q3ListViewItem* newListItem(Q3ListView* view, Q3ListViewItem* parent, Q3ListViewItem* after, Arguments... arguments)
{
    return parent ? new Item(parent, after, QString(), arguments...) : new Item(view, after, QString(), arguments...);
}

template <class Predicate>
void collectIds(const ORVAIdListView* view, const Q3ListViewItem* first, Predicate isWanted, QVariantList& ids)
{
    for (const Q3ListViewItem* item = first; item; item = item->nextSibling()) {
        if (isWanted(item)) {
            ids.append(view->idForItem(item));
        }
        collectIds(view, item->firstChild(), isWanted, ids);
    }
}

bool isTicked(const Q3ListViewItem* item)
{
    const auto* checkItem = dynamic_cast<const Q3CheckListItem*>(item);
    return checkItem && checkItem->isOn();
}

} // namespace

ORVAListViewControl::ORVAListViewControl()
{
    _alignsWith = AlignsWith::OwnClass;
}

// --- setup -----------------------------------------------------------------------------------------------------------

void ORVAListViewControl::setup(QWidget* parent)
{
    _listView = new ORVAIdListView(parent);
    _listView->setAllColumnsShowFocus(true);
    _listView->setDefaultRenameAction(Q3ListView::Accept);
    _widget = _listView;
    lookupListField();
    _observer.observe(_field, [this] { fieldChanged(); });
}

void ORVAListViewControl::setupTypicalTags()
{
    if (setupContextMenu()) {
        connect(_listView, &Q3ListView::contextMenuRequested, this, &ORVAListViewControl::contextMenu);
    }
    relaySignals();
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, listViewCommands);
    readViewTags();
    _rowSeparator = separatorOfTag(QStringLiteral("rowSeparator"), QStringLiteral("\n"));
    _columnSeparator = separatorOfTag(QStringLiteral("columnSeparator"), QStringLiteral("@"));
    readCheckListTags();

    _lastValue = initialText();
    setupListItems();
    setupToggleField(_checkItems.size());
    connect(_listView, &ORVAIdListView::checkListItemChanged, this, &ORVAListViewControl::updateToggleField);
}

void ORVAListViewControl::relaySignals()
{
    using Self = ORVAListViewControl;
    connect(_listView, qOverload<>(&Q3ListView::selectionChanged), this, &Self::selectionChanged);
    connect(_listView, &Q3ListView::expanded, this, &Self::slotExpanded);
    connect(_listView, &Q3ListView::collapsed, this, &Self::slotCollapsed);
    connect(_listView, qOverload<Q3ListViewItem*>(&Q3ListView::currentChanged), this, &Self::slotCurrentChanged);
    connect(_listView, &Q3ListView::doubleClicked, this, &Self::slotDoubleClicked);
    connect(_listView, &Q3ListView::returnPressed, this, &Self::slotReturnPressed);
    connect(_listView, &Q3ListView::clicked, this, &Self::slotClicked);
    connect(_listView, &Q3ListView::mouseButtonClicked, this, &Self::slotMouseButtonClicked);
    connect(_listView, &Q3ListView::itemRenamed, this, &Self::slotItemRenamed);
    connect(_listView, &ORVAIdListView::checkListItemChanged, this, &Self::slotCheckListItemChanged);
}

void ORVAListViewControl::readViewTags()
{
    if (ORVATree* spacing = findLocal(QStringLiteral("cellSpacing"))) {
        _listView->setItemMargin(spacing->scaledIntValue(_scaleFactor));
    }
    if (ORVATree* delay = findLocal(QStringLiteral("updateDelay"))) {
        _isUpdateDelayed = delay->intValue() > 0;
    }
    _listView->setSelectionMode(selectionModeOfTag());
    _resizeMode =
        Q3ListView::ResizeMode(ORVAEnumResolve::resizeMode(findLocal(QStringLiteral("resizeMode")), _resizeMode));
    if (ORVATree* rich = findLocal(QStringLiteral("richText"))) {
        _richText = rich->boolValue();
    }
    if (ORVATree* header = findLocal(QStringLiteral("header"))) {
        _listView->setHeaderHidden(!header->boolValue());
    }
    ORVATree* const column = findLocal(QStringLiteral("sortByColumn"));
    ORVATree* const ascending = findLocal(QStringLiteral("sortAscending"));
    _listView->setSorting(column ? column->intValue() : -1, !ascending || ascending->boolValue());
}

void ORVAListViewControl::readCheckListTags()
{
    if (ORVATree* toggle = findLocal(QStringLiteral("toggleField"))) {
        _toggleField = lookupField(toggle);
        _observer.observe(_toggleField, [this] { toggleFieldChanged(); });
        _checkList = _toggleField;
    }
    if (ORVATree* layout = findLocal(QStringLiteral("layout"))) {
        _layout = layout->getValue().split(QLatin1Char(','), Qt::SkipEmptyParts);
        _checkList = _checkList || layout->getValue().contains(QLatin1Char('t'));
    }
    if (ORVATree* checkList = findLocal(QStringLiteral("checkList"))) {
        _checkList = checkList->boolValue();
    }
}

void ORVAListViewControl::setupExplicitSizeTags()
{
    ORVATree* const visibleRows = findLocal(QStringLiteral("visibleRows"));
    const int header = _listView->isHeaderHidden() ? 0 : _listView->header()->sizeHint().height();
    _listView->setMinimumHeight((visibleRows ? visibleRows->intValue() : 5) * _listView->plainRowHeight() + header + 4);
    ORVAItemViewControl::setupExplicitSizeTags();
}

void ORVAListViewControl::setSizeHint(const QSize& size)
{
    _listView->setSizeHint(size);
}

// --- rows from a text ------------------------------------------------------------------------------------------------

void ORVAListViewControl::setupListItems()
{
    _ready = false;
    clearItems();
    const QStringList rows = splitRows(_lastValue, _rowSeparator);
    if (!rows.isEmpty()) {
        setupColumns(rows.first().split(_columnSeparator));
    }
    // Backwards, since a new item goes first.
    for (int row = rows.size() - 1; row > 0; --row) {
        Q3ListViewItem* const item = _checkList
                                         ? createInternalCheckItem(nullptr, nullptr, Q3CheckListItem::CheckBox, row - 1)
                                         : createInternalItem(nullptr, nullptr, row - 1);
        internalSetTexts(item, rows.at(row).split(_columnSeparator));
        if (_checkList) {
            _checkItems.append(Q3ListViewItemPointer(item));
        }
    }
    std::reverse(_checkItems.begin(), _checkItems.end());
    _listView->setIdCount(rows.size());
    applyLayoutWords();
    fitColumns();
    _ready = true;
}

void ORVAListViewControl::setupColumns(const QStringList& titles)
{
    for (int column = 0; column < titles.size(); ++column) {
        if (column < _listView->columns()) {
            _listView->setColumnText(column, titles.at(column));
        } else {
            _listView->addColumn(titles.at(column));
        }
    }
    while (_listView->columns() > titles.size()) {
        _listView->removeColumn(titles.size());
    }
}

void ORVAListViewControl::applyLayoutWords()
{
    static const std::pair<char, Qt::AlignmentFlag> alignments[] = {
        {'r', Qt::AlignRight}, {'l', Qt::AlignLeft}, {'c', Qt::AlignHCenter}};

    for (int column = 0; column < _layout.size(); ++column) {
        const QString& word = _layout.at(column);
        for (const auto& [letter, alignment] : alignments) {
            if (word.contains(QLatin1Char(letter))) {
                _listView->setColumnAlignment(column, alignment);
                break;
            }
        }
        if (word.contains(QLatin1Char('e'))) {
            for (const Q3ListViewItemPointer& checkItem : qAsConst(_checkItems)) {
                checkItem.item()->setRenameEnabled(column, true);
            }
        }
    }
}

void ORVAListViewControl::fieldChanged()
{
    if (!_ready || !_field) {
        return;
    }
    const QString text = _field->stringValue();
    if (text == _lastValue && (!_isRenaming || isStored())) {
        return;
    }
    _lastValue = text;
    // Later, the user might type into another cell.
    if (!_isUpdateDelayed || _listView->indexWidget(_listView->currentIndex())) {
        delayedFieldUpdate();
    } else if (!std::exchange(_updatePending, true)) {
        ORVASecureTimer::singleShot(rebuildDelay, this, &ORVAListViewControl::delayedFieldUpdate);
    }
}

void ORVAListViewControl::delayedFieldUpdate()
{
    _updatePending = false;
    const int column = _listView->currentIndex().column();
    Q3ListViewItem* const selected = _listView->selectedItem();
    Q3ListViewItem* const row = selected || column < 0 ? selected : _listView->currentItem();
    const int position = row && !row->parent() ? _listView->itemPos(row) : -1;
    const QStringList texts = row ? ORVAScriptListViewItemWrapper(row).texts() : QStringList();

    const auto update = [=, isSelected = row == selected, alive = QPointer<ORVAListViewControl>(this)] {
        setupListItems();
        setupToggleField(_checkItems.size());
        if (alive && position >= 0) {
            Q3ListViewItem* const there = rowAt(position);
            // Elsewhere the current cell only tells where typed letters search.
            const bool isEditable = there && column < _listView->columns() && there->renameEnabled(column);
            // The user may have scrolled away from the row, and be pressing another one.
            _listView->setAutoScroll(isSelected && QGuiApplication::mouseButtons() == Qt::NoButton);
            if (isSelected) {
                _listView->setSelected(there, true, isEditable ? column : 0);
            } else if (isEditable && (_isRenaming || ORVAScriptListViewItemWrapper(there).texts() == texts)) {
                const QSignalBlocker blocker(_listView); // the same row as before
                _listView->setCurrentItem(there, column);
            }
            if (alive) {
                _listView->setAutoScroll(true);
            }
        }
    };
    if (_listView->indexWidget(_listView->currentIndex()) && isStored()) {
        _listView->keepTyping(update);
    } else {
        update();
    }
}

bool ORVAListViewControl::isStored() const
{
    QStringList shown;
    for (Q3ListViewItem* item = _listView->firstChild(); item; item = item->nextSibling()) {
        shown.append(ORVAScriptListViewItemWrapper(item).texts().join(_columnSeparator));
    }
    QStringList rows = splitRows(_lastValue, _rowSeparator).mid(1);
    shown.sort();
    rows.sort();
    return shown == rows;
}

Q3ListViewItem* ORVAListViewControl::rowAt(int position) const
{
    Q3ListViewItem* item = _listView->firstChild();
    while (item && item->nextSibling() && _listView->itemPos(item) != position) {
        item = item->nextSibling();
    }
    return item;
}

// --- ticks -----------------------------------------------------------------------------------------------------------

void ORVAListViewControl::setupToggleField(int count)
{
    if (!mirrorsTicks()) {
        return;
    }
    const QPointer<ORVAListViewControl> alive(this);
    const int serial = _toggleSerial;
    const QString text = _toggleField->stringValue();
    if (text.size() < count) {
        asUser(_toggleField)->setStringValue(text.leftJustified(count, QLatin1Char('0')));
    }
    // The write may have brought the text here already.
    if (alive && serial == _toggleSerial) {
        toggleFieldChanged();
    }
}

void ORVAListViewControl::toggleFieldChanged()
{
    if (!mirrorsTicks()) {
        return;
    }
    // Each tick runs a command, which may change the text, the items or the panel.
    const QPointer<ORVAListViewControl> alive(this);
    const QString text = _toggleField->stringValue();
    const QVector<Q3ListViewItemPointer> items = _checkItems;
    const int serial = ++_toggleSerial;
    for (int k = 0; k < qMin(items.size(), text.size()); ++k) {
        auto* const item = static_cast<Q3CheckListItem*>(items.at(k).item());
        if (text.at(k) != QLatin1Char('0') && text.at(k) != QLatin1Char('1')) {
            orvaSemanticError(_tree) << "Invalid toggleField-Value: " << QString(text.at(k)).toHtmlEscaped();
        } else if (item) {
            _itemBeingTicked = item;
            item->setOn(text.at(k) == QLatin1Char('1'));
        }
        if (!alive || serial != _toggleSerial) {
            return;
        }
    }
    _itemBeingTicked = nullptr;
    if (std::exchange(_mustWriteTicks, false)) {
        writeTicks();
    }
}

void ORVAListViewControl::updateToggleField(Q3CheckListItem* item)
{
    if (!item || item == _itemBeingTicked) {
        return;
    }
    if (_itemBeingTicked) {
        _mustWriteTicks = true;
    } else {
        writeTicks();
    }
}

void ORVAListViewControl::writeTicks()
{
    if (!mirrorsTicks()) {
        return;
    }
    QString text = _toggleField->stringValue();
    for (int k = 0; k < qMin(_checkItems.size(), text.size()); ++k) {
        text[k] = QLatin1Char(isTicked(_checkItems.at(k).item()) ? '1' : '0');
    }
    _toggleField->setStringValue(text);
}

// --- items and selection ---------------------------------------------------------------------------------------------

Q3ListViewItem* ORVAListViewControl::own(ORVAScriptListViewItem* item) const
{
    Q3ListViewItem* const plain = fromScriptItem(item);
    return plain && plain->listView() == _listView ? plain : nullptr;
}

void ORVAListViewControl::contextMenu(Q3ListViewItem*, const QPoint& pos, int)
{
    showContextMenu(pos, _listView->childCount() == 0);
}

ORVAScriptListViewItem* ORVAListViewControl::itemForId(int id)
{
    return toScriptItem(_listView->itemForId(id));
}

ORVAScriptListViewItem* ORVAListViewControl::firstItem()
{
    return toScriptItem(_listView->firstChild());
}

ORVAScriptListViewItem* ORVAListViewControl::lastItem()
{
    return toScriptItem(_listView->lastItem());
}

void ORVAListViewControl::ensureItemVisible(ORVAScriptListViewItem* item)
{
    _listView->ensureItemVisible(own(item));
}

ORVAScriptListViewItem* ORVAListViewControl::selectedItem()
{
    return toScriptItem(_listView->selectedItem());
}

void ORVAListViewControl::setSelected(ORVAScriptListViewItem* item, bool selected)
{
    _listView->setSelected(own(item), selected);
}

bool ORVAListViewControl::isSelected(ORVAScriptListViewItem* item)
{
    return _listView->isSelected(own(item));
}

QVariantList ORVAListViewControl::selectedItemIds()
{
    QVariantList ids;
    collectIds(_listView, _listView->firstChild(), std::mem_fn(&Q3ListViewItem::isSelected), ids);
    return ids;
}

QVariantList ORVAListViewControl::checkedItemIds()
{
    QVariantList ids;
    collectIds(_listView, _listView->firstChild(), isTicked, ids);
    return ids;
}

void ORVAListViewControl::clearSelection()
{
    _listView->clearSelection();
}

ORVAScriptListViewItem* ORVAListViewControl::currentItem()
{
    return toScriptItem(_listView->currentItem());
}

void ORVAListViewControl::setCurrentItem(ORVAScriptListViewItem* item)
{
    if (own(item) && own(item) != _listView->currentItem()) {
        _listView->setCurrentItem(own(item));
    }
}

void ORVAListViewControl::setRootIsDecorated(bool flag)
{
    _listView->setRootIsDecorated(flag);
}

// --- columns ---------------------------------------------------------------------------------------------------------

void ORVAListViewControl::setColumnWidth(int column, int w)
{
    if (w < 0) {
        _listView->setColumnWidthMode(column, Q3ListView::Maximum);
    } else {
        _listView->setColumnWidth(column, w);
    }
}

void ORVAListViewControl::setColumnPixmapFile(int column, const QString& file)
{
    _listView->setColumnText(column, readPixmap(file), columnText(column));
}

void ORVAListViewControl::setColumnText(int column, const QString& text)
{
    _listView->setColumnText(column, text);
}

QString ORVAListViewControl::columnText(int column)
{
    return _listView->columnText(column);
}

void ORVAListViewControl::setSorting(int column, bool ascending)
{
    _listView->setSorting(column, ascending);
}

void ORVAListViewControl::addColumn(const QString& label)
{
    _listView->addColumn(label);
    fitColumns();
}

void ORVAListViewControl::removeColumn(int idx)
{
    _listView->removeColumn(idx);
    updateAutoSizing();
}

void ORVAListViewControl::removeColumns()
{
    setupColumns({});
    updateAutoSizing();
}

void ORVAListViewControl::updateAutoSizing()
{
    _listView->setResizeMode(_resizeMode);
}

void ORVAListViewControl::fitColumns()
{
    updateAutoSizing();
    for (int column = _listView->columns() - 1; column >= 0; --column) {
        _listView->adjustColumn(column);
    }
}

// --- items from scripts ----------------------------------------------------------------------------------------------

void ORVAListViewControl::clearItems()
{
    _checkItems.clear();
    _listView->clear();
}

void ORVAListViewControl::removeItem(ORVAScriptListViewItem* item)
{
    Q3ListViewItem* const removed = own(item);
    if (!removed) {
        return;
    }
    const auto isRemoved = [removed](const Q3ListViewItemPointer& checkItem) { return checkItem.item() == removed; };
    _checkItems.erase(std::remove_if(_checkItems.begin(), _checkItems.end(), isRemoved), _checkItems.end());
    _listView->deregisterItem(removed);
    _listView->deleteItem(removed);
}

Q3ListViewItem* ORVAListViewControl::createInternalItem(Q3ListViewItem* parent, Q3ListViewItem* after, int id)
{
    Q3ListViewItem* const item = _richText ? newListItem<ORVARichListViewItem>(_listView, parent, after)
                                           : newListItem<ORVAScriptListViewItem>(_listView, parent, after);
    _listView->registerItem(item, id);
    for (int column = 0; column < _layout.size(); ++column) {
        item->setRenameEnabled(column, _layout.at(column).contains(QLatin1Char('e')));
    }
    return item;
}

Q3ListViewItem* ORVAListViewControl::createInternalCheckItem(
    Q3ListViewItem* parent, Q3ListViewItem* after, Q3CheckListItem::Type type, int id)
{
    Q3ListViewItem* const item = newListItem<ORVACheckListItem>(_listView, parent, after, type);
    _listView->registerItem(item, id);
    return item;
}

void ORVAListViewControl::internalSetTexts(Q3ListViewItem* item, const QStringList& texts)
{
    for (int column = 0; column < texts.size(); ++column) {
        item->setText(column, texts.at(column));
    }
}

ORVAScriptListViewItem*
ORVAListViewControl::insertItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after, const QStringList& texts)
{
    Q3ListViewItem* const item = createInternalItem(own(parent), own(after), -1);
    internalSetTexts(item, texts);
    return toScriptItem(item);
}

ORVAScriptListViewItem*
ORVAListViewControl::insertRadioItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after)
{
    return toScriptItem(createInternalCheckItem(own(parent), own(after), Q3CheckListItem::RadioButton));
}

ORVAScriptListViewItem*
ORVAListViewControl::insertCheckBoxItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after)
{
    return toScriptItem(createInternalCheckItem(own(parent), own(after), Q3CheckListItem::CheckBox));
}

ORVAScriptListViewItem*
ORVAListViewControl::insertRadioControllerItem(ORVAScriptListViewItem* parent, ORVAScriptListViewItem* after)
{
    return toScriptItem(createInternalCheckItem(own(parent), own(after), Q3CheckListItem::RadioButtonController));
}

// --- the view's signals as scripts get them --------------------------------------------------------------------------

void ORVAListViewControl::slotExpanded(Q3ListViewItem* item)
{
    emit expanded(toScriptItem(item));
}

void ORVAListViewControl::slotCollapsed(Q3ListViewItem* item)
{
    emit collapsed(toScriptItem(item));
}

void ORVAListViewControl::slotCurrentChanged(Q3ListViewItem* item)
{
    emit currentChanged(toScriptItem(item));
}

void ORVAListViewControl::slotDoubleClicked(Q3ListViewItem* item)
{
    if (item) {
        emit doubleClicked(toScriptItem(item));
    }
}

void ORVAListViewControl::slotReturnPressed(Q3ListViewItem* item)
{
    if (item) {
        emit returnPressed(toScriptItem(item));
    }
}

void ORVAListViewControl::slotClicked(Q3ListViewItem* item, const QPoint&, int column)
{
    if (item) {
        emit clicked(toScriptItem(item), column);
    }
}

void ORVAListViewControl::slotMouseButtonClicked(int button, Q3ListViewItem* item, const QPoint& position, int column)
{
    if (item) {
        emit mouseButtonClicked(button, toScriptItem(item), position, column);
    }
}

void ORVAListViewControl::slotItemRenamed(Q3ListViewItem* item, int col, const QString& text)
{
    if (item) {
        const QPointer<ORVAListViewControl> alive(this);
        _isRenaming = true;
        emit itemRenamed(toScriptItem(item), col, text);
        if (alive) {
            _isRenaming = false;
        }
    }
}

void ORVAListViewControl::slotCheckListItemChanged(Q3CheckListItem* item)
{
    emit checkListItemChanged(toScriptItem(item));
}

#include "moc_ORVAListViewControl.cpp"
