#include "ORVAScreenFit.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

namespace {

/// Only the window manager knows what it will put around a window, and tells it after the window was shown.
constexpr QSize frameSize(10, 40);
constexpr int titleHeight = 35;

} // namespace

const QScreen* orvaScreenAt(const QRect& area)
{
    const QScreen* found = nullptr;
    int largest = 0;
    const auto screens = QGuiApplication::screens();
    for (const QScreen* screen : screens) {
        const QRect common = screen->geometry() & area;
        const int size = common.width() * common.height();
        if (size > largest) {
            largest = size;
            found = screen;
        }
    }
    return found;
}

const QScreen* orvaScreenOf(const QWidget* window)
{
    const QScreen* const screen = orvaScreenAt(window->geometry());
    return screen ? screen : window->screen();
}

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
    QPoint position(
        qMax(free.left(), qMin(window->x(), free.left() + room.width())),
        qMax(free.top(), qMin(window->y(), free.top() + room.height())));
    if (position != window->pos()) {
        // Until the frame of a shown window is known, this moves what is within it.
        if (window->isVisible() && window->frameGeometry() == window->geometry()) {
            position.ry() += titleHeight;
        }
        window->move(position);
    }
}
