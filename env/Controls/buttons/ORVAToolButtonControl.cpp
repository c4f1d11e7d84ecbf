#include "ORVAToolButtonControl.h"

#include "ORVAToolButton.h"

namespace {
constexpr QSize firstIconSize(32, 32);
}

ORVAToolButtonControl::ORVAToolButtonControl()
{
    _alignsWith = AlignsWith::Lines;
}

void ORVAToolButtonControl::setup(QWidget* parent)
{
    _button = new ORVAToolButton(parent);
    _widget = _button;
    bindField(_button);
}

void ORVAToolButtonControl::setupTypicalTags()
{
    static const QString* const titleTag = ORVATree::constString("title");
    static const QString* const autoScaleTag = ORVATree::constString("autoScale");
    static const QString* const textPositionTag = ORVATree::constString("textPosition");
    static const QString* const imageTag = ORVATree::constString("image");
    static const QString* const autoRaiseTag = ORVATree::constString("autoRaise");
    static const QString* const minWidthTag = ORVATree::constString("mw");
    static const QString* const minHeightTag = ORVATree::constString("mh");
    static const QString* const scaleIconSetTag = ORVATree::constString("scaleIconSetToMinSize");
    static const QString* const popupDelayTag = ORVATree::constString("popupDelay");

    const auto flag = [this](const QString* tag) {
        ORVATree* found = constFindLocal(tag);
        return found && found->boolValue();
    };
    if (ORVATree* title = constFindLocal(titleTag)) {
        setTitle(_module->translate(title));
    }
    _autoScale = flag(autoScaleTag);
    _button->setIconSize(firstIconSize);
    if (ORVATree* position = constFindLocal(textPositionTag)) {
        const bool isRight = position->getValue().compare("right", Qt::CaseInsensitive) == 0;
        _button->setToolButtonStyle(isRight ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonTextUnderIcon);
    }
    if (ORVATree* image = constFindLocal(imageTag)) {
        setPixmap(readPixmap(image));
    }
    setupKeyTags();
    _button->setAutoRaise(flag(autoRaiseTag));
    if (ORVATree* width = constFindLocal(minWidthTag)) {
        setMinWidth(width->scaledIntValue(_scaleFactor));
    }
    if (ORVATree* height = constFindLocal(minHeightTag)) {
        setMinHeight(height->scaledIntValue(_scaleFactor));
    }
    _iconsTakeControlSize = flag(scaleIconSetTag);
    QIcon icon;
    if (createIconSet(icon, _button, _autoScale)) {
        _button->setIcon(icon);
        keepTitleVisible();
    }
    if (QMenu* menu = createPopupMenu()) {
        _button->setMenu(menu);
    }
    if (ORVATree* seconds = constFindLocal(popupDelayTag)) {
        _button->setPopupDelay(int(seconds->doubleValue() * 1000));
    }
    setupCommandTags();
}

void ORVAToolButtonControl::setTitle(const QString& title)
{
    static const QString* const tooltipTag = ORVATree::constString("tooltip");

    _button->setText(title);
    if (!constFindLocal(tooltipTag)) {
        _button->setToolTip(title);
    }
    _button->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
    keepTitleVisible();
}

void ORVAToolButtonControl::setPixmapFile(const QString& filename)
{
    setPixmap(readPixmap(filename));
}

void ORVAToolButtonControl::setPixmap(const QPixmap& pixmap)
{
    const QSize size = _autoScale ? defaultIconSize() : pixmap.size();
    _button->setIcon(pixmap);
    _button->setIconSize(size);
    _button->setMinimumSize(size);
    keepTitleVisible();
}

/// Layouts press a button down to its minimum size, and that of the icon alone leaves no room for a title.
void ORVAToolButtonControl::keepTitleVisible()
{
    if (_button->toolButtonStyle() != Qt::ToolButtonIconOnly && _button->minimumSize() == _button->iconSize()) {
        _button->setMinimumSize(0, 0);
    }
}

#include "moc_ORVAToolButtonControl.cpp"
