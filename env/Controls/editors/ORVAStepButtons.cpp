#include "ORVAStepButtons.h"

#include "ORVASecureTimer.h"

#include <qdrawutil.h>
#include <QMouseEvent>
#include <QPainter>

namespace {
constexpr int repeatInterval = 300;
constexpr qreal arrowDistance = 3.5;
} // namespace

ORVAStepButtons::ORVAStepButtons(bool doubleArrows, QWidget* parent, const QString& name, Qt::WindowFlags flags)
    : QWidget(parent, flags), _doubleArrows(doubleArrows)
{
    setObjectName(name);
    setFocusPolicy(Qt::StrongFocus);
}

void ORVAStepButtons::resizeEvent(QResizeEvent*)
{
    _upper = QRect(0, 0, width(), height() / 2);
    _lower = QRect(0, height() - height() / 2, width(), height() / 2);
}

void ORVAStepButtons::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    paintHalf(painter, _upper, true, _upPressed);
    paintHalf(painter, _lower, false, _downPressed);
}

void ORVAStepButtons::paintHalf(QPainter& painter, const QRect& half, bool up, bool pressed) const
{
    qDrawWinButton(&painter, half, palette(), pressed, &palette().brush(QPalette::Button));

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(
        palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::ButtonText), 1.2, Qt::SolidLine,
        Qt::RoundCap, Qt::RoundJoin));
    painter.translate(QRectF(half).center() + QPointF(0, pressed ? 0.5 : 0));
    painter.scale(1, up ? 1 : -1);
    const int arrows = _doubleArrows ? 2 : 1;
    for (int i = 0; i < arrows; ++i) {
        const qreal y = arrowDistance * (i - (arrows - 1) / 2.0);
        const QPointF arrow[] = {{-2.5, y + 1.25}, {0, y - 1.25}, {2.5, y + 1.25}};
        painter.drawPolyline(arrow, 3);
    }
    painter.restore();
}

void ORVAStepButtons::mousePressEvent(QMouseEvent* event)
{
    _upPressed = _upper.contains(event->pos());
    _downPressed = _lower.contains(event->pos());
    update();
    if (!_upPressed && !_downPressed) {
        return;
    }
    if (!_repeatTimer) {
        _repeatTimer = new ORVASecureTimer(this, "stepButtonTimer");
        connect(_repeatTimer, &QTimer::timeout, this, &ORVAStepButtons::repeat);
    }
    _repeatTimer->start(repeatInterval);
    repeat();
}

void ORVAStepButtons::repeat()
{
    // Whoever listens may delete this object: nothing may follow.
    if (_upPressed) {
        emit stepUpClicked();
    } else if (_downPressed) {
        emit stepDownClicked();
    }
}

void ORVAStepButtons::mouseReleaseEvent(QMouseEvent*)
{
    _upPressed = false;
    _downPressed = false;
    if (_repeatTimer) {
        _repeatTimer->stop();
    }
    update();
}

#include "moc_ORVAStepButtons.cpp"
