#include "closeViewerContext.h"

#include "kxOpenGL.h"

#include <QGLWidget>

void closeViewerContext(QWidget* widget)
{
    if (auto* const glWidget = qobject_cast<QGLWidget*>(widget)) {
        const kx::GLContext outer = kx::GLContext::current();
        glWidget->makeCurrent();
        kx::GLResourceManager::instance().closeContext();
        glWidget->doneCurrent();
        kx::GLContext::activate(outer);
    }
}
