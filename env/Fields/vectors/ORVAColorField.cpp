/*
 * Converts between stored components from 0 to 1 and colours with channels from 0 to 255; alpha is
 * dropped.
 */
#include "ORVAColorField.h"

#include <algorithm>
#include <cmath>

namespace {

int toChannel(double component)
{
    // Rounds to the nearest channel value: 0.5 gives 127.5 + 0.5, so 128.
    return static_cast<int>(std::floor(component * 255 + 0.5));
}

} // namespace

ORVAColorField::ORVAColorField(QObject* parent) : ORVAVector3fField(parent) {}

void ORVAColorField::setColorValue(const QColor& color)
{
    setValue(color.red() / 255.0, color.green() / 255.0, color.blue() / 255.0);
}

QColor ORVAColorField::colorValue()
{
    const ORVAVec3f color = vec3Value();
    return QColor(toChannel(color[0]), toChannel(color[1]), toChannel(color[2]));
}

QString ORVAColorField::hexValue()
{
    const ORVAVec3f color = vec3Value();
    // Clamped because a component of 1.5 would give 383, which takes three hex digits instead of
    // two.
    const auto channel = [&](int i) { return toChannel(std::clamp(color[i], 0.0, 1.0)); };
    return QString::asprintf("#%02x%02x%02x", channel(0), channel(1), channel(2));
}

void ORVAColorField::setHexValue(const QString& value)
{
    setColorValue(QColor::isValidColor(value) ? QColor(value) : QColor(Qt::black));
}

#include "moc_ORVAColorField.cpp"
