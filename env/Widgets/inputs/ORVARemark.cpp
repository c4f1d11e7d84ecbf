#include "ORVARemark.h"

#include <QApplication>
#include <QMouseEvent>
#include <QScreen>
#include <QTimer>
#include <QToolTip>
#include <QWindow>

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
        // Clicks and taps go to what lies below. Set earlier, it may be lost: Qt makes some windows anew to show them.
        remark->windowHandle()->setFlag(Qt::WindowTransparentForInput);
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
    qApp->installEventFilter(this);
    QTimer::singleShot(readingTime, this, &QObject::deleteLater);
}

/// To the right of the widget, where it hides no other row; above it at the edge of the screen, and where the user has
/// gone on to what lies there.
void ORVARemark::place()
{
    adjustSize();
    const QWidget* const about = parentWidget();
    const QRect screen = about->screen()->availableGeometry();
    QPoint position = about->mapToGlobal(QPoint(about->width() + 4, (about->height() - height()) / 2));
    const QWidget* const next = QApplication::focusWidget();
    const bool hidesNext =
        next && !next->isAncestorOf(about) && QRect(position, size()).intersects({next->mapToGlobal({}), next->size()});
    if (hidesNext || position.x() + width() > screen.right()) {
        position = about->mapToGlobal(QPoint(about->width() - width(), -height() - 2));
    }
    move(qMax(position.x(), screen.left()), qMax(position.y(), screen.top()));
}

bool ORVARemark::eventFilter(QObject* watched, QEvent* event)
{
    // Somebody wants to use what lies below.
    if (event->type() == QEvent::MouseMove && geometry().contains(static_cast<QMouseEvent*>(event)->globalPos())) {
        deleteLater();
    }
    if (watched != parent()) {
        return false;
    }
    switch (event->type()) {
    case QEvent::KeyPress:
    case QEvent::MouseButtonPress:
    case QEvent::FocusOut:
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
