#include "ORVARemark.h"

#include <QEvent>
#include <QScreen>
#include <QTimer>
#include <QToolTip>

namespace {
constexpr int readingTime = 8000;
} // namespace

void ORVARemark::show(QWidget* about, const QString& text)
{
    delete about->findChild<ORVARemark*>(QString(), Qt::FindDirectChildrenOnly);
    if (about->isVisible()) {
        auto* const remark = new ORVARemark(about, text);
        remark->place();
        remark->setVisible(true);
    }
}

ORVARemark::ORVARemark(QWidget* about, const QString& text)
    : QLabel(text, about, Qt::ToolTip | Qt::BypassGraphicsProxyWidget)
{
    setTextFormat(Qt::PlainText);
    setFont(QToolTip::font());
    setPalette(QToolTip::palette());
    setForegroundRole(QPalette::ToolTipText);
    setBackgroundRole(QPalette::ToolTipBase);
    setFrameStyle(QFrame::Box);
    setMargin(4);
    setAttribute(Qt::WA_ShowWithoutActivating);
    about->installEventFilter(this);
    QTimer::singleShot(readingTime, this, &QObject::deleteLater);
}

/// To the right of the widget, where it hides no other row; above it at the edge of the screen.
void ORVARemark::place()
{
    adjustSize();
    const QWidget* const about = parentWidget();
    const QRect screen = about->screen()->availableGeometry();
    QPoint position = about->mapToGlobal(QPoint(about->width() + 4, (about->height() - height()) / 2));
    if (position.x() + width() > screen.right()) {
        position = about->mapToGlobal(QPoint(about->width() - width(), -height() - 2));
    }
    move(position);
}

void ORVARemark::mousePressEvent(QMouseEvent*)
{
    deleteLater();
}

bool ORVARemark::eventFilter(QObject* watched, QEvent* event)
{
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::MouseButtonPress:
    case QEvent::Hide:
    case QEvent::WindowDeactivate:
        deleteLater();
        break;
    default:
        break;
    }
    return QLabel::eventFilter(watched, event);
}

#include "moc_ORVARemark.cpp"
