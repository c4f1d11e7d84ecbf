#pragma once

#include "ORVASimpleWidgetControl.h"

class ORVAWidgetControlAdaptor;

/// The control around a plug-in's adaptor, which it owns.
class ORVAGUICORE_EXPORT ORVAExternalWidgetControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    explicit ORVAExternalWidgetControl(ORVAWidgetControlAdaptor* adaptor);
    void setup(QWidget* parent) override;
    void setupChildren() override;

private:
    ORVAWidgetControlAdaptor* _adaptor;
};
