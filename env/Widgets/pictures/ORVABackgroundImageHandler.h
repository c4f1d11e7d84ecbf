#pragma once

#include "ORVAWidgetsExport.h"

#include <QColor>
#include <QImage>
#include <QObject>
#include <QPalette>
#include <QPixmap>

class ORVATree;

/// Shows a widget's background image in another way than tiled: it follows the widget's size.
///
/// The image is the brush that the widget's palette has when the handler is made. The widget is not owned.
class ORVAWIDGETS_EXPORT ORVABackgroundImageHandler : public QObject
{
    Q_OBJECT
public:
    enum Mode {
        Repeat,
        Stretch,
        SmoothStretch,
        StretchX,
        SmoothStretchX,
        StretchY,
        SmoothStretchY,
        Fit,
        SmoothFit,
        TopLeft,
        TopRight,
        BottomLeft,
        BottomRight,
        Center,
        /// The borders keep their size, what lies between them stretches.
        ResizedBox
    };

    /// The node's value names the mode.
    ORVABackgroundImageHandler(
        QObject* parent, QWidget* widget, ORVATree* tree, QPalette::ColorRole role, int horizontalBorder,
        int verticalBorder);

    static Mode getModeEnum(const QString& name, Mode defaultMode);
    void setPixmap(const QPixmap& pixmap);
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QPixmap render(const QSize& size) const;
    QPixmap place(const QSize& size) const;
    QPixmap resizeBox(const QSize& size) const;

    QImage _image;
    QPixmap _pixmap;
    QWidget* _widget;
    QPalette::ColorRole _role;
    QColor _color;
    int _horizontalBorder;
    int _verticalBorder;
    Mode _mode;
};
