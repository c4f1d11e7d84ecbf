#include "ORVAScreenFit.h"

#include <QScreen>
#include <QWidget>

namespace {

/// Only the window manager knows what it will put around a window, and tells it after the window was shown.
constexpr QSize frameSize(10, 40);

} // namespace

QSize orvaLargestWindow(const QScreen* screen)
{
    return screen->availableGeometry().size() - frameSize;
}

void orvaFitWindow(QWidget* window, const QScreen* screen)
{
    window->resize(window->size().boundedTo(orvaLargestWindow(screen)));
    const QRect free = screen->availableGeometry();
    const QSize room = free.size() - window->size() - frameSize;
    // A window that its content keeps from shrinking shows at least its title bar.
    const QPoint position(
        qMax(free.left(), qMin(window->x(), free.left() + room.width())),
        qMax(free.top(), qMin(window->y(), free.top() + room.height())));
    if (position != window->pos()) {
        window->move(position);
    }
}
