#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"

#include <QSlider>

/// A slider from 0 to 1 for a field that holds its number as text. Of several numbers it shows the first.
class ORVACONTROLS_EXPORT ORVAFloatFieldSlider : public QSlider
{
    Q_OBJECT
public:
    explicit ORVAFloatFieldSlider(QWidget* parent);

    /// The field may be null and is not owned.
    void setField(ORVAField* field);

public slots:
    void fieldChanged();
    void sliderChanged();

private:
    QPointer<ORVAField> _field;
    bool _updating = false;
    ORVAFieldObserver _observer;
};
