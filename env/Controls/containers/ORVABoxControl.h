#pragma once

#include "ORVAFrameControl.h"

class QGroupBox;

/// The tag "Box": a titled group box around a layout that is built from the same node.
class ORVACONTROLS_EXPORT ORVABoxControl : public ORVAFrameControl
{
    Q_OBJECT
public:
    ORVABoxControl();
    void setup(QWidget* parent) override;
    void setupChildren() override;
    void setSpacing(int spacing) override { _spacing = spacing; }
    int spacing() override { return _spacing; }
    void setMargin(int margin) override { _margin = margin; }
    int margin() override { return _margin; }

public slots:
    void setBoxCheckedFieldChecked(bool checked);
    bool isBoxCheckedFieldChecked();
    void setBoxCheckedFieldCheckable(bool checkable);
    bool isBoxCheckedFieldCheckable();
    void setTitle(const QString& title) override;
    void applyStyle() override;

private:
    QGroupBox* _groupBox = nullptr;
    int _spacing = 0;
    int _margin = 0;
};
