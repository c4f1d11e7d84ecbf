#pragma once

#include "ORVAWidgetsExport.h"

#include <QAbstractSlider>

/// A ribbed wheel, half sunk into the panel, that the mouse turns. Once around covers the range.
class ORVAWIDGETS_EXPORT QtThumbWheel : public QAbstractSlider
{
    Q_OBJECT
public:
    explicit QtThumbWheel(QWidget* parent);

    /// Turning past one end goes on at the other.
    void setWrapsAround(bool on) { _wrapsAround = on; }
    bool wrapsAround() const { return _wrapsAround; }
    /// How often one turn of the wheel covers the range; 1 at first.
    virtual void setTransmissionRatio(double ratio);
    double transmissionRatio() const { return _ratio; }

    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void sliderChange(SliderChange change) override;

private:
    /// Mouse positions along the wheel, growing with the value.
    int along(const QPoint& position) const;
    int wheelLength() const { return orientation() == Qt::Horizontal ? width() : height(); }
    double positions() const { return double(maximum()) - minimum(); }
    void turnTo(double position);
    void turnBySteps(double steps);

    bool _wrapsAround = false;
    double _ratio = 1;
    int _pressedAt = 0;
    double _valueAtPress = 0;
};
