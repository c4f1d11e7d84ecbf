#include "ORVAColorEditButton.h"

#include <QApplication>
#include <QColorDialog>
#include <QDrag>
#include <qdrawutil.h>
#include <QDropEvent>
#include <QMimeData>
#include <QPainter>
#include <QPointer>

ORVAColorEditButton::ORVAColorEditButton(QWidget* parent) : QPushButton(parent)
{
    setAcceptDrops(true);
    connect(this, &QPushButton::clicked, this, &ORVAColorEditButton::showColorDialog);
}

void ORVAColorEditButton::setColor(const QColor& color)
{
    _color = color;
    update();
    emit colorChanged(_color);
}

void ORVAColorEditButton::showColorDialog()
{
    const QPointer<ORVAColorEditButton> alive(this);
    // The desktop's own dialog would go behind the panel, since beside a viewer this may be a native window.
    const QColor chosen = QColorDialog::getColor(_color.isValid() ? _color : QColor(Qt::white), window());
    if (alive && chosen.isValid()) {
        setColor(chosen);
    }
}

QSize ORVAColorEditButton::sizeHint() const
{
    const QFontMetrics metrics = fontMetrics();
    return {7 * metrics.horizontalAdvance(QLatin1Char('X')) + 4, metrics.lineSpacing() + 4};
}

void ORVAColorEditButton::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QBrush fill = _color.isValid() ? QBrush(_color) : QBrush(palette().mid().color(), Qt::BDiagPattern);
    qDrawWinButton(&painter, rect(), palette(), isDown(), &fill);
}

void ORVAColorEditButton::mousePressEvent(QMouseEvent* event)
{
    QPushButton::mousePressEvent(event);
    _pressedAt = event->pos();
}

void ORVAColorEditButton::mouseMoveEvent(QMouseEvent* event)
{
    QPushButton::mouseMoveEvent(event);
    // The hand moves a little during a click.
    if (!_pressedAt || event->buttons() != Qt::LeftButton ||
        (event->pos() - *_pressedAt).manhattanLength() < QApplication::startDragDistance()) {
        return;
    }
    _pressedAt.reset();
    auto* content = new QMimeData;
    content->setColorData(_color);
    auto* drag = new QDrag(this);
    drag->setMimeData(content);
    setDown(false);
    drag->exec(Qt::CopyAction);
}

void ORVAColorEditButton::dragEnterEvent(QDragEnterEvent* event)
{
    if (event->mimeData()->hasColor()) {
        event->acceptProposedAction();
    }
}

void ORVAColorEditButton::dropEvent(QDropEvent* event)
{
    const auto color = qvariant_cast<QColor>(event->mimeData()->colorData());
    if (color.isValid()) {
        event->acceptProposedAction();
        setColor(color);
    }
}

#include "moc_ORVAColorEditButton.cpp"
