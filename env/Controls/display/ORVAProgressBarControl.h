#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVAWidgetControl.h"

class QProgressBar;

/// The tag "ProgressBar": shows a number field from 0 to 1 as a percentage.
class ORVACONTROLS_EXPORT ORVAProgressBarControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAProgressBarControl();

    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

public slots:
    void fieldChanged();

private:
    QProgressBar* _progressBar = nullptr;
    ORVAFieldObserver _observer;
};
