#pragma once

#include <QString>

class ORVATree;
class ORVAWidgetControl;
class ORVAWidgetControlContextInfo;
class QWidget;

/// Builds a control's own node once more as the container that its "layout" tag names ("Vertical" without one), so that
/// the node's children become that container's. The container is registered as NAMELayout.
///
/// A control that is such a container itself gets "Vertical": the tag would name it again, without end.
QWidget* orvaCreateLayoutOfNode(
    ORVAWidgetControl* control, bool isLayoutItself, QWidget* parent, ORVAWidgetControlContextInfo* contextInfo,
    QString& layoutName);
