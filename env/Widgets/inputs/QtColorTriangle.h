#pragma once

#include "ORVAWidgetsExport.h"

#include <QImage>
#include <QWidget>

/// Picks a colour: a ring holds the hues, the triangle in it the shades of one hue between white and black.
class ORVAWIDGETS_EXPORT QtColorTriangle : public QWidget
{
    Q_OBJECT
public:
    explicit QtColorTriangle(QWidget* parent);

    QColor color() const { return _color; }
    QSize sizeHint() const override { return {100, 100}; }
    QSize minimumSizeHint() const override { return {60, 60}; }

public slots:
    void setColor(const QColor& color);

signals:
    /// The user chose a colour; setColor() is silent.
    void colorChanged(const QColor& color);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    enum Part { Nothing, Ring, Triangle };

    double outerRadius() const;
    double innerRadius() const;
    /// The triangle's corner that lies `turn` turns after that of the full colour.
    QPointF corner(double turn) const;
    /// How much of the full colour, white and black a place holds; the shares add up to 1.
    struct Shares
    {
        double full;
        double white;
        double black;
    };
    Shares sharesAt(const QPointF& place) const;
    bool isInTriangle(const QPointF& place) const;
    QPointF nearestOnEdge(const QPointF& place) const;
    QImage shades() const;
    void pick(const QPointF& place);

    QColor _color = Qt::black;
    // Greys have no hue, black no saturation: both stay where the user left them.
    double _hue = 0;
    double _saturation = 0;
    double _value = 0;
    Part _dragged = Nothing;
};
