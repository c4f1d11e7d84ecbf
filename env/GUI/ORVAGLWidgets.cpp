#include "ORVAGLWidgets.h"

#include <QVariant>
#include <QWidget>

bool orvaIsGLWidget(const QObject* object)
{
    return object->inherits("QGLWidget") || object->inherits("QOpenGLWidget");
}

bool orvaIsInSceneViewer(const QWidget* widget)
{
    for (; widget; widget = widget->parentWidget()) {
        if (widget->property(orvaSceneViewerProperty).toBool()) {
            return true;
        }
    }
    return false;
}
