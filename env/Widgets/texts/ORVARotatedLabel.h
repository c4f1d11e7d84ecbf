#pragma once

#include "ORVAWidgetsExport.h"

#include <QLabel>

/// A label whose text may stand on its side.
class ORVAWIDGETS_EXPORT ORVARotatedLabel : public QLabel
{
    Q_OBJECT
public:
    enum Rotation { BottomToTop = -1, Horizontal = 0, TopToBottom = 1 };
    Q_ENUM(Rotation)

    explicit ORVARotatedLabel(QWidget* parent, const QString& name = QString(), Qt::WindowFlags flags = {});

    using QLabel::setAlignment;
    QSize sizeHint() const override;
    QSize minimumSizeHint() const override;
    /// The text is one line, also where word wrap is on.
    bool hasHeightForWidth() const override { return false; }

public slots:
    void setRotation(Rotation rotation);
    void setAlignment(int alignment) { QLabel::setAlignment(Qt::Alignment(alignment)); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    Rotation _rotation = Horizontal;
};
