#pragma once

#include "ORVAWidgetsExport.h"

#include <QFrame>
#include <QImage>
#include <QPixmap>

/// Shows an image as large as it fits.
class ORVAWIDGETS_EXPORT ORVAImageView : public QFrame
{
    Q_OBJECT
public:
    explicit ORVAImageView(QWidget* parent);

    void setImage(const QImage& image);
    QImage image() const { return _image; }
    void setSizeHint(const QSize& size);
    QSize sizeHint() const override { return _sizeHint; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QSize _sizeHint{64, 64};
    QImage _image;
    /// The scaled image; null until it is painted at the present size.
    QPixmap _pixmap;
};
