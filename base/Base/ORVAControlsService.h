#pragma once

#include "ORVABaseExport.h"

class QWidget;

/// What the libraries below the controls ask of them; reached through ORVACoreServices::Controls().
class ORVABASE_EXPORT ORVAControlsService
{
public:
    virtual ~ORVAControlsService();

    /// Moves a panel's menu bar into this main window.
    virtual void reparentMenuBar(QWidget* mainWindow) = 0;
};

/// Stands in while no controls are installed: does nothing.
class ORVABASE_EXPORT ORVAControlsServiceDefault : public ORVAControlsService
{
public:
    void reparentMenuBar(QWidget* mainWindow) override;
};
