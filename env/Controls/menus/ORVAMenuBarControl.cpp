/*
 * Creates a QMenuBar in setup(), which must run before setupChildren() fills it from the tag's sub
 * menus and applyStyle() gives it font and palette.
 */
#include "ORVAMenuBarControl.h"

#include "ORVAMenuCreator.h"

#include <QMenuBar>

ORVAMenuBarControl::ORVAMenuBarControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

void ORVAMenuBarControl::setup(QWidget* parent)
{
    _menuBar = new QMenuBar(parent);
    // Keeps the bar in the panel on platforms with a global one.
    _menuBar->setNativeMenuBar(false);
    _widget = _menuBar;
}

void ORVAMenuBarControl::setupChildren()
{
    ORVAMenuCreator::createMenuBar(_menuBar, _tree, _menuBar, this, nullptr, nullptr, nullptr, _module, _windowID);
}

void ORVAMenuBarControl::applyStyle()
{
    _menuBar->setFont(_style->titleFont(_scaleFactor));
    _menuBar->setPalette(_style->defaultPalette());
}

#include "moc_ORVAMenuBarControl.cpp"
