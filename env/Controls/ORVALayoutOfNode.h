#pragma once

#include <QString>

class ORVATree;
class ORVAWidgetControl;
class ORVAWidgetControlContextInfo;
class QWidget;

/// Builds a control's own node once more as the container that its "layout" tag names ("Vertical" without one), so that
/// the node's children become that container's. The container is registered as NAMELayout.
QWidget* orvaCreateLayoutOfNode(
    ORVAWidgetControl* control, QWidget* parent, ORVAWidgetControlContextInfo* contextInfo, QString& layoutName);
