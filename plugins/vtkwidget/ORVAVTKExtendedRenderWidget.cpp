#include "ORVAVTKExtendedRenderWidget.h"

#include "viewpaneRenderWindowInteractor.h"

#include <QScopedValueRollback>
#include <vtkRendererCollection.h>

#include <iostream>

namespace {
const QString windowField = QStringLiteral("outputvtkKXQtRenderWindow");
const QString parentField = QStringLiteral("outputvtkKXQtParent");
} // namespace

ORVAVTKExtendedRenderWidget::~ORVAVTKExtendedRenderWidget()
{
    if (_parentWrapper && _parentWrapper->parentWidget == _parent) {
        offerParent(nullptr);
    }
}

QWidget* ORVAVTKExtendedRenderWidget::createWidget(QWidget* parent)
{
    _parent = parent;
    addFieldListener(windowField, SLOT(fieldChanged(QString, QString)));
    addFieldListener(parentField, SLOT(structChanged(QString, QString)));
    structChanged(parentField, {});
    offerParent(parent);
    _updateWindowAndInteractor();
    if (!_window) {
        std::cerr << "ORVAVTKExtendedRenderWidget::createWidget: Could not create render widget: RenderWindow or "
                     "parent wrapper could not be retrieved from module."
                  << std::endl;
        return nullptr;
    }
    _window->SetPaintCallback(manualPaintFunc, this);
    fieldChanged(windowField, {});
    return _window->GetWidget();
}

void ORVAVTKExtendedRenderWidget::offerParent(QWidget* parent)
{
    if (_parentWrapper) {
        const auto language = ScriptWatch::holdLanguage(); // the module may let its former window go
        const QScopedValueRollback<bool> updating(_updating, true);
        _parentWrapper->parentWidget = parent;
        _parentWrapper->notify();
    }
}

void ORVAVTKExtendedRenderWidget::_updateWindowAndInteractor()
{
    auto* const window = objectIn<vtkKXQtRenderWindow>(windowField, "vtkKXQtRenderWindow");
    // A window that was made for another panel is that one's business.
    if (window && window != _window && window->GetWidget() &&
        (!_window || _parent->isAncestorOf(window->GetWidget()))) {
        _window = window;
        _window->GetInteractor()->SetInteractorStyle(_interactorStyle);
    }
}

/// To a later panel that has been closed since, or to a plain control that took the renderer.
bool ORVAVTKExtendedRenderWidget::hasLostItsPicture() const
{
    if (!_parentWrapper || _window->HasPaintCallback()) {
        return false;
    }
    const bool isEmpty = _window->GetRenderers()->GetNumberOfItems() == 0;
    return !_parentWrapper->parentWidget || (_parentWrapper->parentWidget == _parent && isEmpty);
}

void ORVAVTKExtendedRenderWidget::fieldChanged(const QString&, const QString&)
{
    if (_updating) {
        return;
    }
    if (followsFields() && hasLostItsPicture()) {
        offerParent(_parent);
    }
    _updateWindowAndInteractor();
    if (followsFields()) {
        _window->SetPaintCallback(nullptr, nullptr);
        _window->GetQtRenderWindowInteractor()->DelayedRedraw();
    }
}

void ORVAVTKExtendedRenderWidget::structChanged(const QString&, const QString&)
{
    if (!_updating) {
        _parentWrapper = wrapperIn<kx::KXVTKParentWrapper>(parentField);
    }
}

void ORVAVTKExtendedRenderWidget::manualPaintFunc(void* control)
{
    static_cast<ORVAVTKExtendedRenderWidget*>(control)->fieldChanged(windowField, {});
}

#include "moc_ORVAVTKExtendedRenderWidget.cpp"
