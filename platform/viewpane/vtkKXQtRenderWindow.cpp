#include "vtkKXQtRenderWindow.h"

#include "ScriptWatch.h"
#include "viewpaneRenderWindowInteractor.h"

#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QOpenGLWidget>
#include <QScopedValueRollback>
#include <vtkOpenGLState.h>
#include <vtkRenderer.h>
#include <vtkRendererCollection.h>

#include <map>
#include <utility>

class vtkKXQtRenderWindow::Widget : public QOpenGLWidget
{
public:
    Widget(vtkKXQtRenderWindow* window, QWidget* parent) : QOpenGLWidget(parent), _window(window)
    {
        setFocusPolicy(Qt::StrongFocus);
        setMouseTracking(true);
    }

    ~Widget() override
    {
        _language = ScriptWatch::holdLanguage();
        // The renderers may go on in another window.
        _window->RemoveAllRenderers();
        _window->SetPaintCallback(nullptr, nullptr);
        releaseContext();
        _window->_widget = nullptr;
    }

    QSize sizeHint() const override { return {300, 300}; }

    QSurface* surface() const { return _surface; }
    /// VTK's last frame is no picture for the screen.
    void outdate() { _isOutdated = true; }

protected:
    void initializeGL() override
    {
        const auto language = ScriptWatch::holdLanguage();
        _surface = context()->surface();
        // What VTK draws later at the same depth is in front.
        context()->functions()->glDepthFunc(GL_LEQUAL);
        _window->OpenGLInitContext();
        if (context()->format().version() < qMakePair(3, 1)) {
            return; // VTK has just said that it is too old
        }
        connect(context(), &QOpenGLContext::aboutToBeDestroyed, this, &Widget::releaseContext);
        _window->SetReadyForRendering(true);
        outdate();
        fitWindow();
    }

    /// VTK runs filters of scripts and drops their functions without taking the language itself.
    void paintGL() override
    {
        const auto language = ScriptWatch::holdLanguage();
        if (_window->_paintCallback && !_isInCallback) {
            const QScopedValueRollback<bool> inCallback(_isInCallback, true);
            _window->_paintCallback(_window->_paintClientData);
            makeCurrent();
        }
        fitWindow();
        QOpenGLFunctions* const gl = context()->functions();
        gl->glClearColor(0, 0, 0, 1);
        // Without a renderer VTK would show its last frame.
        if (!_window->GetReadyForRendering() || _window->GetRenderers()->GetNumberOfItems() == 0) {
            gl->glClear(GL_COLOR_BUFFER_BIT);
            return;
        }
        if (std::exchange(_isOutdated, false)) {
            _window->Render();
            makeCurrent();
        }
        _window->GetState()->Reset();
        _window->BlitDisplayFramebuffer();
        // VTK's background is transparent.
        gl->glColorMask(false, false, false, true);
        gl->glClear(GL_COLOR_BUFFER_BIT);
        gl->glColorMask(true, true, true, true);
    }

    void showEvent(QShowEvent* event) override
    {
        QOpenGLWidget::showEvent(event);
        // Nothing is rendered for a hidden widget, so its last frame may be out of date.
        if (std::exchange(_wasShown, true) && _window->GetQtRenderWindowInteractor()) {
            _window->GetQtRenderWindowInteractor()->DelayedRedraw();
        }
    }

    bool event(QEvent* event) override
    {
        if (auto* const interactor = _window->GetQtRenderWindowInteractor()) {
            interactor->TakeEvent(event, devicePixelRatioF());
        }
        return QOpenGLWidget::event(event);
    }

private:
    /// Resizing, another screen or a script may have changed either size.
    void fitWindow()
    {
        const double ratio = devicePixelRatioF();
        const QSize pixels = size() * ratio;
        const int* const rendered = _window->GetActualSize();
        if (pixels != QSize(rendered[0], rendered[1])) {
            _window->SetDPI(qRound(72 * ratio));
            _window->SetSize(pixels.width(), pixels.height());
            _window->GetInteractor()->UpdateSize(pixels.width(), pixels.height());
            outdate();
        }
    }

    void releaseContext()
    {
        if (_window->GetReadyForRendering()) {
            const auto language = ScriptWatch::holdLanguage();
            makeCurrent();
            _window->Finalize();
            _window->SetReadyForRendering(false);
            disconnect(context(), &QOpenGLContext::aboutToBeDestroyed, this, &Widget::releaseContext);
        }
    }

    /// Until the window is gone: VTK's objects drop scripts' functions.
    std::shared_ptr<void> _language;
    const vtkSmartPointer<vtkKXQtRenderWindow> _window;
    QSurface* _surface = nullptr;
    bool _isOutdated = true;
    bool _isInCallback = false;
    bool _wasShown = false;
};

vtkKXQtRenderWindow::vtkKXQtRenderWindow()
{
    SetReadyForRendering(false);
    SetOwnContext(false);
    SetFrameBlitModeToNoBlit();
    // Drivers draw wider lines differently, or not at all.
    SetForceMaximumHardwareLineWidth(1);
}

vtkSmartPointer<vtkKXQtRenderWindow> vtkKXQtRenderWindow::Create(QWidget* parent)
{
    const auto window = vtkSmartPointer<vtkKXQtRenderWindow>::Take(new vtkKXQtRenderWindow);
    window->InitializeObjectBase();
    const vtkNew<viewpaneRenderWindowInteractor> interactor;
    window->SetInteractor(interactor);
    interactor->Initialize();
    window->_widget = new Widget(window, parent);
    return window;
}

QWidget* vtkKXQtRenderWindow::GetWidget() const
{
    return _widget;
}

bool vtkKXQtRenderWindow::IsVisible() const
{
    return _widget && _widget->isVisible();
}

viewpaneRenderWindowInteractor* vtkKXQtRenderWindow::GetQtRenderWindowInteractor()
{
    return viewpaneRenderWindowInteractor::SafeDownCast(GetInteractor());
}

void vtkKXQtRenderWindow::SetPaintCallback(PaintCallback callback, void* clientData)
{
    _paintCallback = callback;
    _paintClientData = clientData;
}

void vtkKXQtRenderWindow::AddRenderer(vtkRenderer* renderer)
{
    const vtkSmartPointer<vtkRenderer> kept = renderer;
    auto* const former = SafeDownCast(renderer->GetRenderWindow());
    if (former && former != this) {
        former->release(renderer);
    }
    Superclass::AddRenderer(renderer);
}

void vtkKXQtRenderWindow::RemoveAllRenderers()
{
    while (vtkRenderer* renderer = GetRenderers()->GetFirstRenderer()) {
        release(renderer);
    }
}

void vtkKXQtRenderWindow::release(vtkRenderer* renderer)
{
    const auto language = ScriptWatch::holdLanguage();
    if (_widget) {
        _widget->makeCurrent();
        _widget->update();
    }
    RemoveRenderer(renderer);
}

void vtkKXQtRenderWindow::MakeCurrent()
{
    // The widget's makeCurrent() would bind its own framebuffer in the midst of VTK's work.
    if (_widget && _widget->context() && !IsCurrent()) {
        _widget->context()->makeCurrent(_widget->surface());
    }
}

bool vtkKXQtRenderWindow::IsCurrent()
{
    return _widget && _widget->context() && _widget->context() == QOpenGLContext::currentContext();
}

void vtkKXQtRenderWindow::Frame()
{
    Superclass::Frame();
    if (!_widget) {
        return;
    }
    // VTK draws without a swap to find out what is below the mouse.
    if (GetSwapBuffers()) {
        _widget->update();
    } else {
        _widget->outdate();
    }
}

void vtkKXQtRenderWindow::SetCurrentCursor(int shape)
{
    Superclass::SetCurrentCursor(shape);
    static const std::map<int, Qt::CursorShape> shapes = {
        {VTK_CURSOR_SIZENE, Qt::SizeBDiagCursor}, {VTK_CURSOR_SIZESW, Qt::SizeBDiagCursor},
        {VTK_CURSOR_SIZENW, Qt::SizeFDiagCursor}, {VTK_CURSOR_SIZESE, Qt::SizeFDiagCursor},
        {VTK_CURSOR_SIZENS, Qt::SizeVerCursor},   {VTK_CURSOR_SIZEWE, Qt::SizeHorCursor},
        {VTK_CURSOR_SIZEALL, Qt::SizeAllCursor},  {VTK_CURSOR_HAND, Qt::PointingHandCursor},
        {VTK_CURSOR_CROSSHAIR, Qt::CrossCursor},
    };
    const auto found = shapes.find(shape);
    if (_widget) {
        _widget->setCursor(found == shapes.end() ? Qt::ArrowCursor : found->second);
    }
}
