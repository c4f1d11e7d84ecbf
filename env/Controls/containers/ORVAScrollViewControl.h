#pragma once

#include "ORVAFrameControl.h"

class QScrollArea;

/// The tag "ScrollView": the layout of its children in a scroll area. Scripts see ORVAFrameControl.
class ORVACONTROLS_EXPORT ORVAScrollViewControl : public ORVAFrameControl
{
public:
    ORVAScrollViewControl();
    void setup(QWidget* parent) override;
    void setupChildren() override;
    void postLayoutCall() override;

private:
    QScrollArea* _scrollArea = nullptr;
};
