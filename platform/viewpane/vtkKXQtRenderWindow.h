#pragma once

#include "viewpaneExport.h"

#include <vtkGenericOpenGLRenderWindow.h>
#include <vtkSmartPointer.h>

class QWidget;
class viewpaneRenderWindowInteractor;

/// A VTK render window that is shown in a widget, with an interactor of its own.
///
/// The widget belongs to its parent and holds a reference to the window. A window that outlives it has no renderers and
/// draws nothing.
class VIEWPANE_EXPORT vtkKXQtRenderWindow : public vtkGenericOpenGLRenderWindow
{
public:
    using PaintCallback = void (*)(void* clientData);

    vtkTypeMacro(vtkKXQtRenderWindow, vtkGenericOpenGLRenderWindow);
    static vtkSmartPointer<vtkKXQtRenderWindow> Create(QWidget* parent);

    /// Null once it is gone.
    QWidget* GetWidget() const;
    bool IsVisible() const;
    viewpaneRenderWindowInteractor* GetQtRenderWindowInteractor();

    /// Runs before each painting of the widget until it is set to null.
    void SetPaintCallback(PaintCallback callback, void* clientData);
    bool HasPaintCallback() const { return _paintCallback; }

    /// A renderer's objects belong to one OpenGL context, so it first leaves the window that it is in.
    void AddRenderer(vtkRenderer* renderer) override;
    void RemoveAllRenderers();

    void MakeCurrent() override;
    bool IsCurrent() override;
    void Frame() override;
    void SetCurrentCursor(int shape) override;

protected:
    vtkKXQtRenderWindow();

private:
    class Widget;

    void release(vtkRenderer* renderer);

    Widget* _widget = nullptr;
    PaintCallback _paintCallback = nullptr;
    void* _paintClientData = nullptr;
};
