/*
 * Renders a widget's background picture to fit each new size and puts the result into the widget's
 * palette. The constructor takes picture and colour from the palette before anything is replaced,
 * and all later renderings start from these originals, so quality is not lost from one resize to
 * the next. A resize event goes through eventFilter to render, which scales the picture, places it
 * on the background colour or composes it from nine parts, and setPixmap installs it.
 */
#include "ORVABackgroundImageHandler.h"

#include "ORVATree.h"

#include <QHash>
#include <QPainter>
#include <QResizeEvent>
#include <QWidget>

ORVABackgroundImageHandler::ORVABackgroundImageHandler(
    QObject* parent, QWidget* widget, ORVATree* tree, QPalette::ColorRole role, int horizontalBorder,
    int verticalBorder)
    : QObject(parent), _widget(widget), _role(role), _horizontalBorder(horizontalBorder),
      _verticalBorder(verticalBorder), _mode(getModeEnum(tree->getValue(), Repeat))
{
    const QBrush brush = widget->palette().brush(QPalette::Active, role);
    // Fills whatever the picture leaves uncovered or shows through its transparent parts.
    _color = brush.color();
    if (role == QPalette::Window) {
        widget->setAutoFillBackground(true);
    }
    const QPixmap pixmap = brush.texture();
    // A texture brush tiles by itself, so for Repeat, or without a picture, the widget keeps its
    // brush and no events are watched. Otherwise the first rendering waits for the next resize
    // event.
    if (!pixmap.isNull() && _mode != Repeat) {
        _pixmap = pixmap;
        // Both forms are kept: the image for scaling and copying parts, the pixmap for drawing
        // unscaled.
        _image = pixmap.toImage();
        widget->installEventFilter(this);
    }
}

ORVABackgroundImageHandler::Mode ORVABackgroundImageHandler::getModeEnum(const QString& name, Mode defaultMode)
{
    static const QHash<QString, Mode> modes = {
        {"repeat", Repeat},
        {"stretch", Stretch},
        {"smoothstretch", SmoothStretch},
        {"stretchx", StretchX},
        {"smoothstretchx", SmoothStretchX},
        {"stretchy", StretchY},
        {"smoothstretchy", SmoothStretchY},
        {"fit", Fit},
        {"smoothfit", SmoothFit},
        {"topleft", TopLeft},
        {"topright", TopRight},
        {"bottomleft", BottomLeft},
        {"bottomright", BottomRight},
        {"center", Center},
        {"resizedbox", ResizedBox}};
    // Case does not matter. The constructor passes Repeat as the default, so an unknown name
    // leaves the background tiled.
    return modes.value(name.toLower(), defaultMode);
}

void ORVABackgroundImageHandler::setPixmap(const QPixmap& pixmap)
{
    QPalette palette = _widget->palette();
    // Without a colour group, this sets the brush for active, inactive and disabled widgets alike.
    // The colour goes along so that it still shows behind transparent pixels.
    palette.setBrush(_role, QBrush(_color, pixmap));
    _widget->setPalette(palette);
}

bool ORVABackgroundImageHandler::eventFilter(QObject*, QEvent* event)
{
    if (event->type() == QEvent::Resize) {
        const QSize size = static_cast<QResizeEvent*>(event)->size();
        // A size without area has nothing to render; the last picture then stays in the palette.
        if (!size.isEmpty()) {
            setPixmap(render(size));
        }
    }
    // The widget must still get the event itself.
    return false;
}

QPixmap ORVABackgroundImageHandler::render(const QSize& size) const
{
    const auto scaled = [this](int width, int height, Qt::TransformationMode quality) {
        return QPixmap::fromImage(_image.scaled(width, height, Qt::IgnoreAspectRatio, quality));
    };
    switch (_mode) {
    case Stretch:
        return scaled(size.width(), size.height(), Qt::FastTransformation);
    case SmoothStretch:
        return scaled(size.width(), size.height(), Qt::SmoothTransformation);
    case StretchX:
        // Only the width follows the widget. A picture of 100 by 20 in a widget of 300 by 50
        // becomes 300 by 20, and the brush repeats it downwards; the modes for Y do the same
        // sideways.
        return scaled(size.width(), _image.height(), Qt::FastTransformation);
    case SmoothStretchX:
        return scaled(size.width(), _image.height(), Qt::SmoothTransformation);
    case StretchY:
        return scaled(_image.width(), size.height(), Qt::FastTransformation);
    case SmoothStretchY:
        return scaled(_image.width(), size.height(), Qt::SmoothTransformation);
    case ResizedBox:
        return resizeBox(size);
    default:
        return place(size);
    }
}

QPixmap ORVABackgroundImageHandler::place(const QSize& size) const
{
    QPixmap shown = _pixmap;
    if (_mode == Fit || _mode == SmoothFit) {
        const auto quality = _mode == Fit ? Qt::FastTransformation : Qt::SmoothTransformation;
        // Keeping the proportions, a picture of 100 by 50 in a widget of 300 by 300 becomes 300 by
        // 150 and is then centred at (0, 75).
        shown = QPixmap::fromImage(_image.scaled(size, Qt::KeepAspectRatio, quality));
    }
    // These are negative when the picture is larger than the widget. One 200 wide in a widget 100
    // wide starts at -100 for the right corners and at -50 when centred, so the matching part
    // stays visible.
    const int right = size.width() - shown.width();
    const int bottom = size.height() - shown.height();
    QPoint corner(right / 2, bottom / 2);
    switch (_mode) {
    case TopLeft:
        corner = QPoint(0, 0);
        break;
    case TopRight:
        corner = QPoint(right, 0);
        break;
    case BottomLeft:
        corner = QPoint(0, bottom);
        break;
    case BottomRight:
        corner = QPoint(right, bottom);
        break;
    default:
        break;
    }
    // The result has the widget's full size, so the brush has nothing to repeat.
    QPixmap result(size);
    result.fill(_color);
    QPainter(&result).drawPixmap(corner, shown);
    return result;
}

// Cuts the picture by its borders into nine parts: the middle stretches both ways, the edges along
// their length, and the corners keep their size. With borders of 10, a picture of 30 by 30 and a
// widget of 100 by 60, the middle of 10 by 10 is stretched to 81 by 41 and drawn at (10, 10).
QPixmap ORVABackgroundImageHandler::resizeBox(const QSize& size) const
{
    const int bx = _horizontalBorder;
    const int by = _verticalBorder;
    const QSize inner(_image.width() - 2 * bx, _image.height() - 2 * by);
    // One pixel longer than the space between the borders, so that no gap shows.
    const QSize target(size.width() - 2 * bx + 1, size.height() - 2 * by + 1);
    QPixmap result(size);
    result.fill(_color);
    // Borders that use up the picture or the widget leave no middle to stretch, so just the plain
    // colour is shown.
    if (inner.isEmpty() || target.isEmpty()) {
        return result;
    }

    QPainter painter(&result);
    const auto drawScaled = [&](const QPoint& to, const QSize& toSize, const QRect& from) {
        painter.drawImage(to, _image.copy(from).scaled(toSize, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    };
    const int fromRight = _image.width() - bx;
    const int fromBottom = _image.height() - by;
    const int toRight = size.width() - bx;
    const int toBottom = size.height() - by;
    // The order matters: the edges cover the extra pixel of the middle, and the corners, drawn
    // last, cover that of the edges.
    drawScaled({bx, by}, target, QRect(QPoint(bx, by), inner));
    drawScaled({bx, 0}, {target.width(), by}, {bx, 0, inner.width(), by});
    drawScaled({bx, toBottom}, {target.width(), by}, {bx, fromBottom, inner.width(), by});
    drawScaled({0, by}, {bx, target.height()}, {0, by, bx, inner.height()});
    drawScaled({toRight, by}, {bx, target.height()}, {fromRight, by, bx, inner.height()});
    painter.drawPixmap(0, 0, _pixmap, 0, 0, bx, by);
    painter.drawPixmap(toRight, 0, _pixmap, fromRight, 0, bx, by);
    painter.drawPixmap(0, toBottom, _pixmap, 0, fromBottom, bx, by);
    painter.drawPixmap(toRight, toBottom, _pixmap, fromRight, fromBottom, bx, by);
    return result;
}

#include "moc_ORVABackgroundImageHandler.cpp"
