#pragma once

#include "kxBase.h"
#include "KXVTKSupportExport.h"

#include <QPointer>
#include <QWidget>
#include <vtkObject.h>
#include <vtkSmartPointer.h>

#include <functional>

namespace kx {

/// Carries a VTK object through a base field, and holds a reference to it.
class KXVTKSUPPORT_EXPORT vtkObjectTypeWrapper : public Base
{
    KX_CLASS(vtkObjectTypeWrapper, Base)
public:
    void setWrappedOutputObject(vtkObject* object) { _object = object; }
    vtkObject* getWrappedOutputObject() const { return _object; }

private:
    vtkSmartPointer<vtkObject> _object;
};

/// Through it a panel tells a module which widget to make its render window in. The module owns it; it is a QObject so
/// that the panel can tell when it is gone.
class KXVTKSUPPORT_EXPORT KXVTKParentWrapper : public Base, public QObject
{
    KX_CLASS(KXVTKParentWrapper, Base)
public:
    /// Null while no panel shows the window.
    QPointer<QWidget> parentWidget;

    /// Tells the module that parentWidget has changed.
    void notify() const;
    void setListener(std::function<void()> listener) { _listener = std::move(listener); }

private:
    std::function<void()> _listener;
};

/// The object when it is of that VTK class, else null.
KXVTKSUPPORT_EXPORT vtkObject* checkPointer(const char* className, vtkObject* object);

} // namespace kx
