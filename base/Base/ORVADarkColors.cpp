#include "ORVADarkColors.h"

#include <algorithm>
#include <QGuiApplication>
#include <QIcon>
#include <QPalette>

namespace {

constexpr int halfGray = 128;

int grayOf(QPalette::ColorRole role)
{
    return qGray(QGuiApplication::palette().color(role).rgb());
}

QColor withLightness(const QColor& color, qreal lightness)
{
    return QColor::fromHslF(std::max(color.hslHueF(), 0.0), color.hslSaturationF(), lightness, color.alphaF());
}

bool isDark(const QImage& image)
{
    qint64 gray = 0;
    qint64 opacity = 0;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QRgb pixel = image.pixel(x, y);
            gray += qint64(qGray(pixel)) * qAlpha(pixel);
            opacity += qAlpha(pixel);
        }
    }
    return gray < opacity * halfGray;
}

} // namespace

QColor orvaTextColor(const QColor& color)
{
    constexpr int readable = 100;
    const int base = grayOf(QPalette::Base);
    return base >= halfGray || qGray(color.rgb()) - base >= readable ? color : withLightness(color, 0.78);
}

QColor orvaBackColor(const QColor& color)
{
    const int base = grayOf(QPalette::Base);
    return base >= halfGray ? color
                            : withLightness(color, std::min(1.0, base / 255.0 + 1.5 * (1 - color.lightnessF())));
}

QIcon orvaIcon(const QPixmap& picture)
{
    QImage image = picture.toImage().convertToFormat(QImage::Format_ARGB32);
    if (grayOf(QPalette::Window) >= halfGray || !isDark(image)) {
        return picture;
    }
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QColor color = image.pixelColor(x, y);
            image.setPixelColor(x, y, withLightness(color, 1 - color.lightnessF()));
        }
    }
    QPixmap result = QPixmap::fromImage(image);
    result.setDevicePixelRatio(picture.devicePixelRatio());
    return result;
}
