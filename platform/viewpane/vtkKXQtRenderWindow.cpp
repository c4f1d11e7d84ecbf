#include "vtkKXQtRenderWindow.h"

#include "viewpaneRenderWindowInteractor.h"

#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QScopedValueRollback>
#include <QVTKOpenGLNativeWidget.h>
#include <vtkRenderer.h>
#include <vtkRendererCollection.h>

class vtkKXQtRenderWindow::Widget : public QVTKOpenGLNativeWidget
{
public:
    Widget(vtkKXQtRenderWindow* window, QWidget* parent) : QVTKOpenGLNativeWidget(window, parent), _window(window) {}

    ~Widget() override
    {
        // The renderers may go on in another window.
        _window->RemoveAllRenderers();
        _window->SetPaintCallback(nullptr, nullptr);
        _window->_widget = nullptr;
    }

    QSize sizeHint() const override { return {300, 300}; }

protected:
    void paintGL() override
    {
        if (_window->_paintCallback && !_isInCallback) {
            const QScopedValueRollback<bool> inCallback(_isInCallback, true);
            _window->_paintCallback(_window->_paintClientData);
            makeCurrent();
        }
        if (_window->GetRenderers()->GetNumberOfItems() > 0) {
            QVTKOpenGLNativeWidget::paintGL();
            return;
        }
        // Without a renderer VTK would show its last frame.
        QOpenGLFunctions* const gl = context()->functions();
        gl->glClearColor(0, 0, 0, 1);
        gl->glClear(GL_COLOR_BUFFER_BIT);
    }

    void showEvent(QShowEvent* event) override
    {
        QVTKOpenGLNativeWidget::showEvent(event);
        // Nothing is rendered for a hidden widget, so its last frame may be out of date.
        if (std::exchange(_wasShown, true) && _window->GetQtRenderWindowInteractor()) {
            _window->GetQtRenderWindowInteractor()->DelayedRedraw();
        }
    }

private:
    vtkKXQtRenderWindow* _window;
    bool _isInCallback = false;
    bool _wasShown = false;
};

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
    if (_widget) {
        _widget->makeCurrent();
        _widget->update();
    }
    RemoveRenderer(renderer);
}
