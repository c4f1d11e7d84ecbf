#pragma once

#include "kxRuntimeType.h"
#include "kxVTKWrappers.h"
#include "ORVAVTKRenderWidgetExport.h"
#include "ORVAWidgetControlAdaptor.h"
#include "ScriptWatch.h"
#include "vtkKXQtRenderWindow.h"

#include <vtkInteractorStyleSwitch.h>
#include <vtkWeakPointer.h>

/// What both VTK controls have: a render window that the mouse turns like a trackball, and fields that hold wrappers.
class ORVAVTKRENDERWIDGET_EXPORT ORVAVTKAdaptor : public ORVAWidgetControlAdaptor
{
protected:
    ORVAVTKAdaptor() { _interactorStyle->SetCurrentStyleToTrackballCamera(); }
    ~ORVAVTKAdaptor() override { _language = ScriptWatch::holdLanguage(); }

    /// Null when the field holds no object of that kernel class.
    template <class Wrapper> Wrapper* wrapperIn(const QString& fieldName)
    {
        auto* const object = static_cast<kx::Base*>(fieldKXBaseValue(fieldName));
        const kx::RuntimeType* const type = object ? object->getTypeId() : nullptr;
        return type && type->isDerivedFrom(Wrapper::getClassTypeId()) ? static_cast<Wrapper*>(object) : nullptr;
    }

    /// Null when the field holds no wrapped object of that VTK class.
    template <class Object> Object* objectIn(const QString& fieldName, const char* className)
    {
        const auto* const wrapper = wrapperIn<kx::vtkObjectTypeWrapper>(fieldName);
        return wrapper ? static_cast<Object*>(kx::checkPointer(className, wrapper->getWrappedOutputObject())) : nullptr;
    }

    /// The window is on the screen, or still waits for its first picture.
    bool followsFields() const { return _window && (_window->IsVisible() || _window->HasPaintCallback()); }

    /// Until the style is gone: VTK's objects drop scripts' functions.
    std::shared_ptr<void> _language;
    vtkNew<vtkInteractorStyleSwitch> _interactorStyle;
    /// Its widget keeps it alive.
    vtkWeakPointer<vtkKXQtRenderWindow> _window;
};
