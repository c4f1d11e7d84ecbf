#include "ORVAGLWidgets.h"

#include <algorithm>
#include <QVariant>
#include <QWidget>

bool orvaIsGLWidget(const QObject* object)
{
    return object->inherits("QGLWidget") || object->inherits("QOpenGLWidget");
}

QWidget* orvaFindGLWidget(const QWidget* widget)
{
    const auto descendants = widget->findChildren<QWidget*>();
    const auto found = std::find_if(descendants.begin(), descendants.end(), orvaIsGLWidget);
    return found == descendants.end() ? nullptr : *found;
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
