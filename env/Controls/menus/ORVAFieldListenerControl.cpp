/*
 * Gives the tag's tree, module and window id to a new field listener in setup(), and turns off
 * post-layout calls and automatic layout, as no widget is created.
 */
#include "ORVAFieldListenerControl.h"

#include "ORVAFieldListener.h"
#include "ORVAMessage.h"

#include <QWidget>

ORVAFieldListenerControl::ORVAFieldListenerControl()
{
    _needsPostLayout = false;
    _ignoreAutoLayout = true;
}

void ORVAFieldListenerControl::setup(QWidget* parent)
{
    if (!parent) {
        orvaError(metaObject()->className()) << "ORVAFieldListenerControl called with parent == NULL";
        return;
    }
    setParent(parent);
    _listener = new ORVAFieldListener(this);
    _listener->setup(_tree, _module, _windowID);
}

#include "moc_ORVAFieldListenerControl.cpp"
