#include "ORVALayoutOfNode.h"

#include "ORVAMessage.h"
#include "ORVAWidgetControl.h"
#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWidgetControlFactory.h"

QWidget* orvaCreateLayoutOfNode(
    ORVAWidgetControl* control, bool isLayoutItself, QWidget* parent, ORVAWidgetControlContextInfo* contextInfo,
    QString& layoutName)
{
    static const QString* const layoutTag = ORVATree::constString("layout");
    layoutName = QStringLiteral("Vertical");
    if (ORVATree* layout = control->constFindLocal(layoutTag); layout && !isLayoutItself) {
        if (ORVAWidgetControlFactory::hasWidgetControl(layout->getValue())) {
            layoutName = layout->getValue();
        } else {
            orvaSemanticError(layout) << "layout unknown, using Vertical";
        }
    }
    contextInfo->setSecondRun(true);
    QWidget* widget = ORVAWidgetControlFactory::createWidget(
        control, parent, control->tree(), layoutName, control->module(), contextInfo);
    contextInfo->setSecondRun(false);
    return widget;
}
