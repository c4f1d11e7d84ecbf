#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"

#include <QPointer>
#include <QSlider>

class ORVAField;
class ORVANumberField;

/// A slider over the range of a number field; its tool tip shows the value.
///
/// The positions 0 to 10007 stand for the range between the field's limits. Without limits the slider is disabled.
class ORVACONTROLS_EXPORT ORVASliderWidget : public QSlider
{
    Q_OBJECT
public:
    /// The field may be null and is not owned. The format is that of ORVANumberField::formattedStringValue.
    ORVASliderWidget(
        ORVANumberField* field, Qt::Orientation orientation, const QString& format, QWidget* parent,
        const QString& name = QString());

    /// In units of the field.
    void dsetPageStep(double step);
    void dsetAutoPageStep(double percentOfRange);
    /// In place of setEnabled(), since a slider without a range stays disabled.
    void setUsable(bool on);
    void setAutoTickInterval() { setTickInterval(pageStep()); }
    /// Written values lie on a grid that begins at the minimum; the maximum can be reached in any case. 0: no grid.
    void setSnapValue(double snap);
    double snapValue() const { return _snapValue; }
    /// Lets the grid follow the field's range.
    void setAutomaticSnapValue(bool on);
    void setMinValue(double minimum) { _minimum = minimum; }
    void setMaxValue(double maximum) { _maximum = maximum; }
    double dminValue() const { return _minimum; }
    double dmaxValue() const { return _maximum; }
    double dvalue() const;

public slots:
    void updateField();
    void fieldChanged();
    void stepUp();
    void stepDown();
    void minMaxChanged();

protected slots:
    void snapOn();
    void snapOff();

protected:
    bool event(QEvent* event) override;

private:
    void init();
    void step(double distance);
    void updateSingleStep();
    double range() const { return qAbs(_maximum - _minimum); }
    double valueOfPosition(int position) const;
    int positionOfValue(double value) const;
    double snapped(double value) const;

    QPointer<ORVANumberField> _field;
    QString _format;
    double _pageStepValue = 0;
    double _pageStepPercent = 0; ///< 0 for a step in units of the field.
    double _snapValue = 0;
    double _minimum = 0;
    double _maximum = 0;
    bool _isUsable = true;
    bool _automaticSnap = false;
    /// The user holds a handle that moves in steps: notifications must not pull at it.
    bool _snapping = false;
    bool _displaying = false;
    ORVAFieldObserver _observer;
};
