#include "ORVASharedGLWidget.h"

#include "ORVAGLText.h"
#include "ORVASharedTextures.h"

#include <cstring>

// GLX's own header would bring all of Xlib's macros along.
extern "C" {
void* glXGetCurrentDisplay();
unsigned long glXGetCurrentDrawable();
}

ORVASharedGLWidget* ORVASharedGLWidget::_globalSharedView = nullptr;
QGLWidget* ORVASharedGLWidget::_globalSharedDummy = nullptr;
QList<ORVASharedGLWidget*> ORVASharedGLWidget::_instances;

bool ORVASharedGLWidget::_initialized = false;

// Qt gives the native window a size before it puts it into the parent's. A slow window manager would carry that out
// only after the layout has set another.
ORVASharedGLWidget::ORVASharedGLWidget(QWidget* parent)
    : QGLWidget(parent, shareRoot(), parent ? Qt::BypassWindowManagerHint : Qt::Widget)
{
    addSharedGLWidget(this);
}

ORVASharedGLWidget::~ORVASharedGLWidget()
{
    removeSharedGLWidget(this);
}

void ORVASharedGLWidget::init()
{
    _initialized = true;
}

ORVASharedGLWidget* ORVASharedGLWidget::shareRoot()
{
    if (_initialized && !_globalSharedView) {
        _initialized = false; // the hidden instance asks here too
        _globalSharedDummy = new QGLWidget;
        _globalSharedView = new ORVASharedGLWidget(nullptr);
        _globalSharedDummy->makeCurrent();
        _initialized = true;
    }
    return getSharedGLWidget();
}

void ORVASharedGLWidget::cleanup()
{
    _initialized = false;
    ORVAGLText::deleteFonts();
    if (_globalSharedView) {
        _globalSharedView->makeCurrent();
        ORVASharedTextures::freeTextures();
        delete _globalSharedView;
        _globalSharedView = nullptr;
        delete _globalSharedDummy;
        _globalSharedDummy = nullptr;
    }
}

ORVASharedGLWidget* ORVASharedGLWidget::getSharedGLWidget()
{
    return _instances.isEmpty() ? nullptr : _instances.first();
}

void ORVASharedGLWidget::initializeGL()
{
    ORVAGLText::initFonts();
    const auto* const renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    const bool isSoftware = renderer && std::strstr(renderer, "llvmpipe") && glXGetCurrentDisplay();
    _copySubBuffer = isSoftware ? context()->getProcAddress(QStringLiteral("glXCopySubBufferMESA")) : nullptr;
}

void ORVASharedGLWidget::showFrame(const QRect& part)
{
    const QSize pixels = size() * devicePixelRatioF();
    if (part.size() == pixels) {
        swapBuffers();
    } else if (!part.isEmpty()) {
        using CopySubBuffer = void (*)(void* display, unsigned long drawable, int x, int y, int width, int height);
        reinterpret_cast<CopySubBuffer>(_copySubBuffer)(
            glXGetCurrentDisplay(), glXGetCurrentDrawable(), part.x(), pixels.height() - 1 - part.bottom(),
            part.width(), part.height());
    }
}

void ORVASharedGLWidget::glDraw()
{
    QGLWidget::glDraw();
    if (_globalSharedDummy) {
        _globalSharedDummy->makeCurrent();
    }
}

void ORVASharedGLWidget::addSharedGLWidget(ORVASharedGLWidget* widget)
{
    _instances.append(widget);
}

void ORVASharedGLWidget::removeSharedGLWidget(ORVASharedGLWidget* widget)
{
    _instances.removeAll(widget);
    if (_instances.isEmpty()) {
        widget->makeCurrent();
        ORVASharedTextures::freeTextures();
    }
}

#include "moc_ORVASharedGLWidget.cpp"
