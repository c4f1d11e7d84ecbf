#include "ORVAVTKExtendedRenderWidget.h"
#include "ORVAVTKRenderWidget.h"

extern "C" ORVAVTKRENDERWIDGET_EXPORT void initORVAPlugin()
{
    ORVAWidgetControlAdaptor::addWidgetControlCreator(
        QStringLiteral("vtkRenderWidget"), new ORVAExternalWidgetControlCreator<ORVAVTKRenderWidget>);
    ORVAWidgetControlAdaptor::addWidgetControlCreator(
        QStringLiteral("vtkExtendedRenderWidget"), new ORVAExternalWidgetControlCreator<ORVAVTKExtendedRenderWidget>);
}
