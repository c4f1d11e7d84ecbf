#pragma once

#include <QObject>

class ORVAWidgetControl;

/// Turns drops on a control's widget into signals. A child of the control.
class ORVAWidgetControlDropHandler : public QObject
{
    Q_OBJECT
public:
    ORVAWidgetControlDropHandler(ORVAWidgetControl* control, QWidget* widget);
    bool eventFilter(QObject* watched, QEvent* event) override;

signals:
    void fileDropped(const QString& file);
    void objectDropped(QObject* object);
};
