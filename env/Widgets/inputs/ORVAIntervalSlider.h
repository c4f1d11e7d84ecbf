#pragma once

#include "ORVAWidgetsExport.h"

#include <QWidget>

/// Selects an interval inside a range with two knobs and the bar between them.
///
/// A drag with Shift widens or narrows the interval on both sides; a double click selects the whole range. The setters
/// don't repaint.
class ORVAWIDGETS_EXPORT ORVAIntervalSlider : public QWidget
{
    Q_OBJECT
public:
    explicit ORVAIntervalSlider(QWidget* parent);

    Qt::Orientation orientation() const { return _orientation; }
    void setOrientation(Qt::Orientation orientation);
    /// Without tracking, changes are only reported at the end of a drag.
    void setTracking(bool on) { _tracking = on; }
    bool tracking() const { return _tracking; }
    void setIntegral(bool on) { _integral = on; }
    bool integral() const { return _integral; }
    /// The raster of the values, which begins at the minimum; 0 for none.
    void setSnap(double snap) { _snap = snap; }
    double snap() const { return _snap; }
    /// Drags widen the interval on both sides unless Shift is held.
    void setInvertShiftMode(bool on) { _invertShiftMode = on; }
    bool invertShiftMode() const { return _invertShiftMode; }
    /// Off: the interval may reach out of the range as long as its centre lies inside.
    void setEnforceMinMax(bool on) { _enforceMinMax = on; }
    bool enforceMinMax() const { return _enforceMinMax; }

    QSize sizeHint() const override;

signals:
    void intervalChanged(double lower, double upper);
    void lowerChanged(double lower);
    void upperChanged(double upper);
    /// The mouse takes and leaves the slider.
    void activated();
    void deactivated();

public slots:
    void setMinMax(double min, double max);
    void setMin(double min) { _range.lower = min; }
    void setMax(double max) { _range.upper = max; }
    double minValue() const { return _range.lower; }
    double maxValue() const { return _range.upper; }
    /// Reports nothing.
    void setInterval(double lower, double upper);
    void interval(double& lower, double& upper) const;
    void setLower(double v);
    void setUpper(double v);
    void setStep(double step) { _step = step; }
    double step() const { return _step; }

protected:
    virtual QString tooltipString() const;
    void reset();

    /// In pixels along the slider.
    double usedSize() const;
    int knobPos(double value) const;
    int leftKnob() const { return knobPos(_interval.lower); }
    int rightKnob() const;
    double mapPixelToInterval(int pixel) const;
    /// Pixels for one unit of the range.
    double zoomFactor() const { return usedSize() / (_range.upper - _range.lower); }
    /// From the middle of one knob to that of the other.
    QRect sliderRect() const { return stretch(leftKnob(), rightKnob(), 0); }

    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    bool event(QEvent* event) override;

private:
    enum class Part { None, LowerKnob, Bar, UpperKnob, BeforeLower, AfterUpper };

    struct Interval
    {
        double lower = 0;
        double upper = 0;
    };

    int along(const QPoint& position) const;
    /// The stretch of the widget between two pixels along it, over its full breadth but for the margin.
    QRect stretch(int from, int to, int margin) const;

    double snapValue(double value) const;
    /// An interval never gets empty: this is the least distance of its bounds.
    double leastLength() const;
    void dragLowerKnob(int position, bool symmetric);
    void dragUpperKnob(int position, bool symmetric);
    void dragBar(int distance);
    void keepCentreInRange();
    void reportChangesSince(const Interval& before);

    Interval _interval;
    Interval _range;
    double _step = 0;
    double _snap = 0;
    bool _tracking = true;
    bool _integral = true;
    bool _invertShiftMode = false;
    bool _enforceMinMax = true;
    Qt::Orientation _orientation = Qt::Horizontal;
    Part _dragged = Part::None;
    int _lastPosition = 0;
    /// The bar's bounds before they are put on the raster.
    Interval _running;
    Interval _atPress;
};
