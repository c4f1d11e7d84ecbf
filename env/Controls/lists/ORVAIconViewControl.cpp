/*
 * Makes an icon view usable from panel scripts, which know icons by index and not by pointer. The
 * view's signals are relayed as signals of the control with the item turned into its index, and
 * the command tags are attached to those. In the other direction, methods turn an index into an
 * item, and several do nothing when there is none. setup() creates the view, and
 * setupTypicalTags() then configures it from the tags.
 */
#include "ORVAIconViewControl.h"

#include "ORVAScriptSignalHandler.h"
#include "Q3IconView.h"

namespace {

// Maps each command tag to the signature of a signal of this control. The signatures are plain
// strings that the compiler does not check, so a renamed signal must be changed here as well.
const QMap<QString, QString> iconViewCommands = {
    {"selectionChangedCommand", "selectionChanged()"},
    {"selectedCommand", "selected(int)"},
    {"currentChangedCommand", "currentChanged(int)"},
    {"returnPressedCommand", "returnPressed(int)"},
    {"doubleClickedCommand", "doubleClicked(int)"},
    {"itemRenamedCommand", "itemRenamedIdx(int,QString)"},
    {"clickedCommand", "clicked(int)"},
    {"rightButtonClickedCommand", "rightButtonClicked(int)"},
};

int indexOfIcon(const Q3IconViewItem* item)
{
    // Scripts see -1 where the view reports no item, for example when the current item is null.
    return item ? item->index() : -1;
}

bool tagSays(const ORVATree* tag, const char* word)
{
    return tag->getValue().compare(QLatin1String(word), Qt::CaseInsensitive) == 0;
}

} // namespace

void ORVAIconViewControl::setup(QWidget* parent)
{
    _iconView = new Q3IconView(parent);
    _iconView->setItemsMovable(false);
    _widget = _iconView;
}

void ORVAIconViewControl::setupTypicalTags()
{
    ORVAScriptSignalHandler::setupSignalHandlers(_tree, this, _module, _windowID, iconViewCommands);
    relaySignals();
    _iconView->setSelectionMode(selectionModeOfTag());
    // Read once and applied to each icon as it is inserted.
    if (ORVATree* tag = findLocal(QStringLiteral("allowRenaming"))) {
        _allowRenaming = tag->boolValue();
    }
    readLayoutTags();
    if (setupContextMenu()) {
        connect(_iconView, &Q3IconView::contextMenuRequested, this, &ORVAIconViewControl::contextMenu);
    }
}

void ORVAIconViewControl::relaySignals()
{
    using Self = ORVAIconViewControl;
    // Both parameters are member pointers with exact types, which also picks the right overload
    // where the view has several signals of one name.
    const auto relay = [this](void (Q3IconView::*ofView)(Q3IconViewItem*), void (Self::*ofControl)(int)) {
        connect(_iconView, ofView, this, [this, ofControl](Q3IconViewItem* item) {
            emit(this->*ofControl)(indexOfIcon(item));
        });
    };
    relay(&Q3IconView::currentChanged, &Self::currentChanged);
    relay(&Q3IconView::returnPressed, &Self::returnPressed);
    relay(&Q3IconView::doubleClicked, &Self::doubleClicked);
    // The view has two signals of this name: the one with an item becomes selected(int), and the
    // one without becomes selectionChanged().
    relay(&Q3IconView::selectionChanged, &Self::selected);
    connect(_iconView, qOverload<>(&Q3IconView::selectionChanged), this, &Self::selectionChanged);
    connect(_iconView, &Q3IconView::mouseButtonClicked, this, [this](int button, Q3IconViewItem* item) {
        // Other buttons, such as the middle one, emit nothing.
        if (button == Qt::LeftButton) {
            emit clicked(indexOfIcon(item));
        } else if (button == Qt::RightButton) {
            emit rightButtonClicked(indexOfIcon(item));
        }
    });
    connect(_iconView, &Q3IconView::itemRenamed, this, [this](Q3IconViewItem* item, const QString& name) {
        emit itemRenamedIdx(indexOfIcon(item), name);
    });
}

void ORVAIconViewControl::readLayoutTags()
{
    // A missing tag leaves the view's own setting alone. A tag with an unknown word picks the
    // second choice, so "arrangement = foo" gives TopToBottom; case is ignored.
    if (ORVATree* tag = findLocal(QStringLiteral("arrangement"))) {
        _iconView->setArrangement(tagSays(tag, "lefttoright") ? Q3IconView::LeftToRight : Q3IconView::TopToBottom);
    }
    if (ORVATree* tag = findLocal(QStringLiteral("resizeMode"))) {
        _iconView->setResizeMode(tagSays(tag, "fixed") ? Q3IconView::Fixed : Q3IconView::Adjust);
    }
    if (ORVATree* tag = findLocal(QStringLiteral("itemTextPos"))) {
        _iconView->setItemTextPos(tagSays(tag, "right") ? Q3IconView::Right : Q3IconView::Bottom);
    }
    if (ORVATree* tag = findLocal(QStringLiteral("autoArrange"))) {
        _iconView->setAutoArrange(tag->boolValue());
    }
    if (ORVATree* tag = findLocal(QStringLiteral("spacing"))) {
        _iconView->setSpacing(tag->scaledIntValue(_scaleFactor));
    }
    if (ORVATree* tag = findLocal(QStringLiteral("wordWrap"))) {
        _iconView->setWordWrapIconText(tag->boolValue());
    }
    if (ORVATree* tag = findLocal(QStringLiteral("maxTextLength"))) {
        _iconView->setMaxItemTextLength(tag->intValue());
    }
    if (ORVATree* tag = findLocal(QStringLiteral("maxItemWidth"))) {
        _iconView->setMaxItemWidth(tag->intValue());
    }
}

Q3IconViewItem* ORVAIconViewControl::itemAt(int idx) const
{
    // The callers that test for null rely on getting it for an index outside the list.
    return static_cast<Q3IconViewItem*>(_iconView->item(idx));
}

int ORVAIconViewControl::countItems()
{
    return _iconView->count();
}

int ORVAIconViewControl::currentItem()
{
    return indexOfIcon(_iconView->currentItem());
}

int ORVAIconViewControl::selectedItem()
{
    // With several icons selected the lowest index wins: 2 and 5 give 2.
    for (int idx = 0; idx < countItems(); ++idx) {
        if (isItemSelected(idx)) {
            return idx;
        }
    }
    return -1;
}

void ORVAIconViewControl::setCurrentItem(int idx)
{
    if (Q3IconViewItem* item = itemAt(idx)) {
        _iconView->setCurrentItem(item);
    }
}

void ORVAIconViewControl::selectItem(int idx, bool selected)
{
    _iconView->setSelected(itemAt(idx), selected);
}

bool ORVAIconViewControl::isItemSelected(int idx)
{
    return itemAt(idx) && itemAt(idx)->isSelected();
}

QString ORVAIconViewControl::itemText(int idx)
{
    return itemAt(idx) ? itemAt(idx)->text() : QString();
}

void ORVAIconViewControl::clearItems()
{
    _iconView->clear();
}

void ORVAIconViewControl::removeItem(int idx)
{
    _iconView->deleteItem(itemAt(idx));
}

void ORVAIconViewControl::insertItems(const QStringList& pixmaps, const QStringList& texts, int after)
{
    Q3IconViewItem* const preceding = itemAt(after);
    // The pixmaps set the number of icons. Three pixmaps with one text give two icons without
    // text, since value() returns an empty string past the end, and surplus texts are ignored.
    for (int i = 0; i < pixmaps.size(); ++i) {
        auto* const item = new Q3IconViewItem(_iconView, preceding, texts.value(i), readPixmap(pixmaps.at(i)));
        item->setRenameEnabled(_allowRenaming);
    }
}

void ORVAIconViewControl::insertItem(const QString& pixmap, const QString& text, int after)
{
    insertItems({pixmap}, {text}, after);
}

void ORVAIconViewControl::changeItemText(int idx, const QString& text)
{
    if (Q3IconViewItem* item = itemAt(idx)) {
        item->setText(text);
    }
}

void ORVAIconViewControl::changeItemPixmap(int idx, const QString& pixmapFile)
{
    if (Q3IconViewItem* item = itemAt(idx)) {
        item->setPixmap(readPixmap(pixmapFile));
    }
}

void ORVAIconViewControl::changeItem(int idx, const QString& pixmapFile, const QString& text)
{
    // Both calls look the index up themselves, so an index without an icon changes nothing.
    changeItemText(idx, text);
    changeItemPixmap(idx, pixmapFile);
}

void ORVAIconViewControl::sort(bool ascending)
{
    _iconView->sort(ascending);
}

void ORVAIconViewControl::contextMenu(Q3IconViewItem*, const QPoint& pos)
{
    // The menu does not depend on the icon under the mouse, only on whether the view holds any.
    showContextMenu(pos, countItems() == 0);
}

#include "moc_ORVAIconViewControl.cpp"
