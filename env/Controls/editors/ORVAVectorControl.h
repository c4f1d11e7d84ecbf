#pragma once

#include "ORVAControlsExport.h"
#include "ORVAWidgetControl.h"

class ORVAVectorWidget;

/// The tag "VectorEdit": the components of the vector field that the tag's value names.
class ORVACONTROLS_EXPORT ORVAVectorControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAVectorControl();
    void setup(QWidget* parent) override;
    int colSizeHint(int column) override;
    bool setColSize(int column, int size) override;
    void setSpacing(int spacing) override;
    int spacing() override { return _spacing; }
    void setMargin(int margin) override;
    int margin() override { return _margin; }
    void applyStyle() override { applyEditStyle(); }

private:
    ORVAVectorWidget* _vector = nullptr;
    int _spacing = 0;
    int _margin = 0;
};
