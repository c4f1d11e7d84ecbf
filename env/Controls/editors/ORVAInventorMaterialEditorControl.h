#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

/// The tag "MaterialEditor": the colours, shininess and transparency of the SoMaterial whose panel it is in.
class ORVACONTROLS_EXPORT ORVAInventorMaterialEditorControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAInventorMaterialEditorControl();
    void setup(QWidget* parent) override;
};
