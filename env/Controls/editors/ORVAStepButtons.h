#pragma once

#include "ORVAControlsExport.h"

#include <QWidget>

class ORVASecureTimer;

/// One column of two buttons, up above down, that step again and again while they are held.
class ORVACONTROLS_EXPORT ORVAStepButtons : public QWidget
{
    Q_OBJECT
public:
    ORVAStepButtons(bool doubleArrows, QWidget* parent, const QString& name, Qt::WindowFlags flags = {});

signals:
    void stepUpClicked();
    void stepDownClicked();

protected slots:
    void repeat();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void paintHalf(QPainter& painter, const QRect& half, bool up, bool pressed) const;

    bool _doubleArrows;
    bool _upPressed = false;
    bool _downPressed = false;
    QRect _upper;
    QRect _lower;
    ORVASecureTimer* _repeatTimer = nullptr;
};
