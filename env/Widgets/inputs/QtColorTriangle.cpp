#include "QtColorTriangle.h"

#include <QMouseEvent>
#include <QPainter>
#include <QtMath>

#include <limits>

namespace {
constexpr double third = 1.0 / 3;
constexpr double ringShare = 0.2; // of the radius
} // namespace

QtColorTriangle::QtColorTriangle(QWidget* parent) : QWidget(parent)
{
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Preferred);
}

void QtColorTriangle::setColor(const QColor& color)
{
    if (!color.isValid() || color.rgb() == _color.rgb()) {
        return;
    }
    _color = color.toRgb();
    _value = color.valueF();
    if (_value > 0) {
        _saturation = color.hsvSaturationF();
    }
    if (color.hsvHueF() >= 0) {
        _hue = color.hsvHueF();
    }
    update();
}

// --- geometry --------------------------------------------------------------------------------------------------------

double QtColorTriangle::outerRadius() const
{
    return qMin(width(), height()) / 2.0 - 1;
}

double QtColorTriangle::innerRadius() const
{
    return outerRadius() * (1 - ringShare);
}

QPointF QtColorTriangle::corner(double turn) const
{
    const double angle = 2 * M_PI * (_hue + turn);
    return QPointF(width() / 2.0, height() / 2.0) + innerRadius() * QPointF(std::cos(angle), -std::sin(angle));
}

QtColorTriangle::Shares QtColorTriangle::sharesAt(const QPointF& place) const
{
    const QPointF black = corner(-third);
    const QPointF toFull = corner(0) - black;
    const QPointF toWhite = corner(third) - black;
    const QPointF offset = place - black;
    const double area = toFull.x() * toWhite.y() - toFull.y() * toWhite.x();
    const double full = (offset.x() * toWhite.y() - offset.y() * toWhite.x()) / area;
    const double white = (toFull.x() * offset.y() - toFull.y() * offset.x()) / area;
    return {full, white, 1 - full - white};
}

bool QtColorTriangle::isInTriangle(const QPointF& place) const
{
    const Shares shares = sharesAt(place);
    return shares.full >= 0 && shares.white >= 0 && shares.black >= 0;
}

QPointF QtColorTriangle::nearestOnEdge(const QPointF& place) const
{
    QPointF nearest;
    double smallest = std::numeric_limits<double>::max();
    for (const double turn : {0.0, third, 2 * third}) {
        const QPointF start = corner(turn);
        const QPointF edge = corner(turn + third) - start;
        const double part = QPointF::dotProduct(place - start, edge) / QPointF::dotProduct(edge, edge);
        const QPointF candidate = start + qBound(0.0, part, 1.0) * edge;
        const QPointF offset = place - candidate;
        const double distance = QPointF::dotProduct(offset, offset);
        if (distance < smallest) {
            smallest = distance;
            nearest = candidate;
        }
    }
    return nearest;
}

// --- painting --------------------------------------------------------------------------------------------------------

QImage QtColorTriangle::shades() const
{
    QImage image(size(), QImage::Format_RGB32);
    const QColor full = QColor::fromHsvF(_hue, 1, 1);
    for (int y = 0; y < image.height(); ++y) {
        auto* const line = reinterpret_cast<QRgb*>(image.scanLine(y));
        for (int x = 0; x < image.width(); ++x) {
            const Shares shares = sharesAt(QPointF(x + 0.5, y + 0.5));
            const auto channel = [&shares](double part) {
                return qBound(0, int(255 * (shares.full * part + shares.white) + 0.5), 255);
            };
            line[x] = qRgb(channel(full.redF()), channel(full.greenF()), channel(full.blueF()));
        }
    }
    return image;
}

void QtColorTriangle::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setOpacity(isEnabled() ? 1 : 0.4);
    const QPointF centre(width() / 2.0, height() / 2.0);

    QConicalGradient hues(centre, 0);
    for (int i = 0; i <= 6; ++i) {
        hues.setColorAt(i / 6.0, QColor::fromHsv(i * 60 % 360, 255, 255));
    }
    const double ringWidth = outerRadius() - innerRadius();
    const double ringRadius = innerRadius() + ringWidth / 2;
    painter.setPen(QPen(hues, ringWidth - 2));
    painter.drawEllipse(centre, ringRadius, ringRadius);

    painter.setPen(Qt::NoPen);
    painter.setBrush(shades());
    const QPointF corners[] = {corner(0), corner(third), corner(-third)};
    painter.drawPolygon(corners, 3);

    painter.setBrush(Qt::NoBrush);
    const QPointF shade =
        _saturation * _value * corners[0] + (1 - _saturation) * _value * corners[1] + (1 - _value) * corners[2];
    const QPointF hue = centre + (corners[0] - centre) * (ringRadius / innerRadius());
    const double markRadius = ringWidth / 3;
    for (const auto& [place, isDark] : {std::pair(shade, _value < 0.6), std::pair(hue, false)}) {
        painter.setPen(QPen(isDark ? Qt::white : Qt::black, 1.5));
        painter.drawEllipse(place, markRadius, markRadius);
    }
}

// --- picking ---------------------------------------------------------------------------------------------------------

void QtColorTriangle::mousePressEvent(QMouseEvent* event)
{
    if (event->button() != Qt::LeftButton) {
        return;
    }
    const QPointF offset = event->localPos() - QPointF(width() / 2.0, height() / 2.0);
    const double distance = std::hypot(offset.x(), offset.y());
    if (distance > innerRadius()) {
        _dragged = distance <= outerRadius() ? Ring : Nothing;
    } else {
        _dragged = isInTriangle(event->localPos()) ? Triangle : Nothing;
    }
    pick(event->localPos());
}

void QtColorTriangle::mouseMoveEvent(QMouseEvent* event)
{
    pick(event->localPos());
}

void QtColorTriangle::mouseReleaseEvent(QMouseEvent*)
{
    _dragged = Nothing;
}

void QtColorTriangle::pick(const QPointF& place)
{
    if (_dragged == Ring) {
        const QPointF offset = place - QPointF(width() / 2.0, height() / 2.0);
        const double turn = std::atan2(-offset.y(), offset.x()) / (2 * M_PI);
        _hue = turn < 0 ? turn + 1 : turn;
    } else if (_dragged == Triangle) {
        const Shares shares = sharesAt(isInTriangle(place) ? place : nearestOnEdge(place));
        _value = qBound(0.0, 1 - shares.black, 1.0);
        if (_value > 0) {
            _saturation = qBound(0.0, shares.full / _value, 1.0);
        }
    } else {
        return;
    }
    _color = QColor::fromHsvF(_hue, _saturation, _value).toRgb();
    update();
    emit colorChanged(_color);
}

#include "moc_QtColorTriangle.cpp"
