#pragma once

#include "ORVAWidgetsExport.h"

#include <QColor>
#include <QPushButton>

#include <optional>

/// Shows a colour and lets the user choose, drag or drop another one.
class ORVAWIDGETS_EXPORT ORVAColorEditButton : public QPushButton
{
    Q_OBJECT
public:
    explicit ORVAColorEditButton(QWidget* parent);

    void setColor(const QColor& color);
    const QColor& color() const { return _color; }
    QSize sizeHint() const override;

signals:
    void colorChanged(const QColor& color);

public slots:
    void showColorDialog();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    QColor _color;
    std::optional<QPoint> _pressedAt;
};
