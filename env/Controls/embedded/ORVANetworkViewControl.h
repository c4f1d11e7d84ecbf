#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

class ORVANetworkView;

/// The tag "NetworkView": the inner network of the panel's module, or of the one that the tag "module" names.
class ORVACONTROLS_EXPORT ORVANetworkViewControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    void setup(QWidget* parent) override;

public slots:
    void viewAll();
    void viewSelection();
    void deselectAll();
    void selectAll();
    /// Selects it alone; null selects nothing.
    void selectModule(ORVAModule* m);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    ORVANetworkView* _view = nullptr;
};
