#include "ORVAVTKRenderWidget.h"

#include "viewpaneRenderWindowInteractor.h"

#include <vtkRenderer.h>
#include <vtkRendererCollection.h>

namespace {
const QString rendererField = QStringLiteral("outputRenderer");
}

QWidget* ORVAVTKRenderWidget::createWidget(QWidget* parent)
{
    if (_window) {
        return nullptr;
    }
    _window = vtkKXQtRenderWindow::Create(parent).Get();
    _window->SetPaintCallback(manualPaintFunc, this);
    _window->GetInteractor()->SetInteractorStyle(_interactorStyle);
    _window->AddRenderer(vtkNew<vtkRenderer>());
    addFieldListener(rendererField, SLOT(fieldChanged(QString, QString)));
    fieldChanged(rendererField, {});
    return _window->GetWidget();
}

void ORVAVTKRenderWidget::fieldChanged(const QString&, const QString&)
{
    const vtkSmartPointer<vtkRenderer> renderer =
        followsFields() ? objectIn<vtkRenderer>(rendererField, "vtkRenderer") : nullptr;
    if (!renderer) {
        return;
    }
    if (_window->GetRenderers()->GetFirstRenderer() != renderer) {
        _window->RemoveAllRenderers();
        _window->AddRenderer(renderer);
    }
    _window->SetPaintCallback(nullptr, nullptr);
    _window->GetQtRenderWindowInteractor()->DelayedRedraw();
}

void ORVAVTKRenderWidget::manualPaintFunc(void* control)
{
    static_cast<ORVAVTKRenderWidget*>(control)->fieldChanged(rendererField, {});
}

#include "moc_ORVAVTKRenderWidget.cpp"
