#pragma once

#include "ORVAAccessibleSizeHint.h"
#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"
#include "ORVAWidgetControlContextInfo.h"

/// The tag "Panel": a panel of another module, or another one of the same module. Its controls work on that module.
class ORVACONTROLS_EXPORT ORVAPanelControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVAPanelControl();
    ~ORVAPanelControl() override;
    void setup(QWidget* parent) override;
    void setupChildren() override;

public slots:
    void setSizeHint(const QSize& size) override;
    /// A control of the embedded panel by its name there.
    ORVAWidgetControl* innerControl(const QString& name);

private:
    void buildContent();
    void rebuildContent();
    ORVATreePtr findPanelTree(bool& isWindow);
    void embed(ORVATree* tree, bool isWindow);

    ORVAAccessibleSizeHintWidget* _container = nullptr;
    QPointer<QWidget> _content;
    ORVATreePtr _panelTree;
    ORVAWidgetControlContextInfo _contentContext;
    QPointer<ORVAModule> _panelModule;
    int _panelWindowID = 0;
};
