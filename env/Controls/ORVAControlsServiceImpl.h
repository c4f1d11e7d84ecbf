#pragma once

#include "ORVAControlsExport.h"
#include "ORVAControlsService.h"

/// What the libraries below ask of the controls.
class ORVACONTROLS_EXPORT ORVAControlsServiceImpl : public ORVAControlsService
{
public:
    static void init();
    /// Menu bars stay where their panel shows them.
    void reparentMenuBar(QWidget* mainWindow) override;
};
