/*
 * Offers one VTK renderer through output fields and places it in a render window on demand. A
 * panel sets the widget in the parent wrapper and notifies it; the listener then finds or makes
 * the window in that widget, adds the renderer and publishes the window. A null widget publishes a
 * null window.
 */
#include "kxBaseOp.h"
#include "kxModuleLibrary.h"
#include "kxVTKWrappers.h"
#include "vtkKXQtRenderWindow.h"

#include <vtkRenderer.h>
#include <vtkWeakPointer.h>

#include <algorithm>
#include <cinttypes>

namespace kx {

/// A VTK renderer that scripts fill and panels show: in a window of the panel's, or in one that the module makes.
class VTKRenderer : public Engine
{
    KX_CLASS(VTKRenderer, Engine)
public:
    VTKRenderer();
    ~VTKRenderer() override;

private:
    void parentChanged();
    vtkSmartPointer<vtkKXQtRenderWindow> windowIn(QWidget* parent);

    vtkNew<vtkRenderer> _renderer;
    /// One for each open panel; their widgets keep them alive.
    std::vector<vtkWeakPointer<vtkKXQtRenderWindow>> _windows;
    vtkObjectTypeWrapper _rendererWrapper;
    vtkObjectTypeWrapper _windowWrapper;
    KXVTKParentWrapper _parentWrapper;
    BaseField* _outputRenderer;
    BaseField* _outputWindow;
    BaseField* _outputParent;
};

KX_CLASS_SOURCE(VTKRenderer)

VTKRenderer::VTKRenderer()
{
    FieldContainer& fields = getFieldContainer();
    _outputRenderer = fields.addBase("outputRenderer");
    _outputWindow = fields.addBase("outputvtkKXQtRenderWindow");
    _outputParent = fields.addBase("outputvtkKXQtParent");

    _rendererWrapper.setWrappedOutputObject(_renderer);
    _parentWrapper.setListener([this] { parentChanged(); });
    _outputRenderer->setBaseValue(&_rendererWrapper);
    _outputWindow->setBaseValue(&_windowWrapper);
    _outputParent->setBaseValue(&_parentWrapper);

    // As VTK's Python classes take it.
    char address[40];
    // A renderer at 0x55d0 gives "_00000000000055d0_p_vtkRenderer" on a 64-bit platform. That is
    // 31 characters and the final null, so 40 are enough.
    std::snprintf(
        address, sizeof address, "_%016" PRIxPTR "_p_vtkRenderer", reinterpret_cast<uintptr_t>(_renderer.Get()));
    fields.addString("address")->setStringValue(address);
}

VTKRenderer::~VTKRenderer()
{
    // The wrappers are members and end after this body, so the fields must let go of them first.
    for (BaseField* output : {_outputRenderer, _outputWindow, _outputParent}) {
        output->setBaseValue(nullptr);
    }
}

void VTKRenderer::parentChanged()
{
    const auto window = _parentWrapper.parentWidget ? windowIn(_parentWrapper.parentWidget) : nullptr;
    if (window) {
        window->AddRenderer(_renderer);
    }
    _windowWrapper.setWrappedOutputObject(window);
    // The field still points to the same wrapper, whose content alone has changed, so the change
    // has to be announced by hand.
    _outputWindow->touch();
}

vtkSmartPointer<vtkKXQtRenderWindow> VTKRenderer::windowIn(QWidget* parent)
{
    const auto isClosed = [](const auto& window) { return !window || !window->GetWidget(); };
    // Closed windows go first, because the loop below uses each window and its widget without a
    // check.
    _windows.erase(std::remove_if(_windows.begin(), _windows.end(), isClosed), _windows.end());
    for (const auto& window : _windows) {
        if (window->GetWidget()->parentWidget() == parent) {
            return window.Get();
        }
    }
    // The list holds weak pointers only, so this smart pointer keeps the new window alive until
    // the caller has it.
    const vtkSmartPointer<vtkKXQtRenderWindow> window = vtkKXQtRenderWindow::Create(parent);
    _windows.emplace_back(window.Get());
    return window;
}

} // namespace kx

KX_MODULE_LIBRARY(KXVTKSupport)
{
    kx::vtkObjectTypeWrapper::initClass();
    kx::KXVTKParentWrapper::initClass();
    kx::VTKRenderer::initClass();
}
