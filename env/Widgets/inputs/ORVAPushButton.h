#pragma once

#include "ORVAWidgetsExport.h"

#include <QPushButton>

/// Push button of panels. During a kernel computation a click on it asks the computation to stop.
class ORVAWIDGETS_EXPORT ORVAPushButton : public QPushButton
{
    Q_OBJECT
public:
    ORVAPushButton(float factor, QWidget* parent, const QString& name = QString());
    ORVAPushButton(float factor, const QString& text, QWidget* parent, const QString& name = QString());
    ORVAPushButton(
        float factor, const QIcon& icon, const QString& text, QWidget* parent, const QString& name = QString());

    float factor() const { return _factor; }

    /// Whatever the owner attaches; the computation that this button stops learns of it.
    void setRepresentedObject(void* object) { _representedObject = object; }
    void* representedObject() const { return _representedObject; }

private:
    void init(const QString& name);

    float _factor;
    void* _representedObject = nullptr;
};
