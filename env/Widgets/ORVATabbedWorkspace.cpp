/*
 * Keeps a tab bar and a QMdiArea in step, so that a document is both a child window and a tab. A
 * number ties the two together: _ids holds it for the widget and the tab carries it as data.
 * Choosing a tab activates its window through tabSelected, and activating a window selects its tab
 * through activateWindow, which blocks the signals of the tab bar so that the two do not call each
 * other in a circle. Closing a window deletes its content, whose destroyed signal makes
 * widgetDestroyed remove the tab and the number.
 */
#include "ORVATabbedWorkspace.h"

#include "ORVAMessage.h"
#include "ORVATabBar.h"

#include <QHBoxLayout>
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPainter>
#include <QStyle>
#include <QToolButton>
#include <QVariant>

namespace {

constexpr int longestTitle = 14;
const QColor behindTransparency(191, 191, 191);

QString shortened(const QString& title)
{
    // A title of 14 characters stays whole. One of 15 keeps its first 11 and gets three dots, so
    // the result has 14 again.
    return title.length() > longestTitle ? title.left(longestTitle - 3) + QStringLiteral("...") : title;
}

} // namespace

ORVATabbedWorkspace::ORVATabbedWorkspace(QTabBar* tabBar, QWidget* parent) :
    QWidget(parent), _tabBar(tabBar ? tabBar : new ORVATabBar(this)), _closeButton(new QToolButton(this)),
    _area(new QMdiArea(this))
{
    auto* const bar = new QHBoxLayout;
    bar->setContentsMargins(0, 0, 0, 0);
    bar->setSpacing(0);
    bar->addWidget(_tabBar);
    bar->addStretch();
    bar->addWidget(_closeButton, 0, Qt::AlignTop);
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->setSpacing(0);
    layout->addLayout(bar);
    layout->addWidget(_area, 1);

    // An explicit hide also holds when the workspace itself is shown later; it takes
    // setTabBarVisible(true) to bring the bar up.
    _tabBar->hide();
    _tabBar->setExpanding(false);
    _tabBar->setDrawBase(false);
    _closeButton->hide();
    _closeButton->setAutoRaise(true);
    _closeButton->setFocusPolicy(Qt::NoFocus);
    _closeButton->setIcon(style()->standardIcon(QStyle::SP_TitleBarCloseButton));
    _closeButton->setToolTip(tr("Close"));
    connect(_closeButton, &QToolButton::clicked, this, &ORVATabbedWorkspace::closeActiveWindow);

    connect(_area, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* window) {
        // None while the whole program is inactive: the document stays the same.
        if (!window && activeWindow()) {
            return;
        }
        // With no current window left the content is null: activateWindow ignores that, but the
        // listeners are still told.
        QWidget* const content = window ? window->widget() : nullptr;
        activateWindow(content);
        emit windowActivated(content);
    });
    connect(_tabBar, &QTabBar::currentChanged, this, &ORVATabbedWorkspace::tabSelected);
    // A tab bar of another class has no such signals, so it can select windows but neither close
    // them nor report moved tabs.
    if (auto* own = qobject_cast<ORVATabBar*>(_tabBar)) {
        connect(own, &ORVATabBar::closeTab, this, &ORVATabbedWorkspace::closeTab);
        connect(own, &ORVATabBar::tabMoved, this, &ORVATabbedWorkspace::tabMoved);
    }
}

// --- windows ---------------------------------------------------------------------------------------------------------

QWidget* ORVATabbedWorkspace::addWindow(QWidget* widget, Qt::WindowFlags flags)
{
    // Shared by all workspaces and counted on, so that the number of a closed document does not go
    // to the next one.
    static uint nextId = 0;

    const QString title = widget->windowTitle().isEmpty() ? QStringLiteral("Untitled") : widget->windowTitle();
    const uint id = nextId++;
    _ids.insert(widget, id);
    {
        // The first tab of an empty bar becomes current at once. Its currentChanged would come
        // before the tab has its number and before the child window exists.
        const QSignalBlocker blocker(_tabBar);
        const int index = _tabBar->addTab(shortened(title));
        _tabBar->setTabData(index, id);
        _tabBar->setTabToolTip(index, title);
    }
    _closeButton->setVisible(isTabBarVisible());
    connect(widget, &QObject::destroyed, this, &ORVATabbedWorkspace::widgetDestroyed);

    // The number and the tab have to exist by now, because activateWindow looks for them as soon
    // as the child window becomes active.
    QMdiSubWindow* const window = _area->addSubWindow(widget, flags);
    // Without this attribute close() would only hide the window, and its tab would stay.
    window->setAttribute(Qt::WA_DeleteOnClose);
    return window;
}

QMdiSubWindow* ORVATabbedWorkspace::subWindow(const QWidget* widget) const
{
    const auto windows = _area->subWindowList();
    for (QMdiSubWindow* window : windows) {
        if (window->widget() == widget) {
            return window;
        }
    }
    return nullptr;
}

QWidget* ORVATabbedWorkspace::activeWindow() const
{
    // QMdiArea keeps its current window while the program is inactive, when activeSubWindow()
    // would give null.
    const QMdiSubWindow* const window = _area->currentSubWindow();
    return window ? window->widget() : nullptr;
}

QList<QWidget*> ORVATabbedWorkspace::windowList() const
{
    QList<QWidget*> result;
    const auto windows = _area->subWindowList();
    for (const QMdiSubWindow* window : windows) {
        if (window->widget()) {
            result += window->widget();
        }
    }
    return result;
}

void ORVATabbedWorkspace::setActiveWindow(QWidget* w)
{
    if (QMdiSubWindow* window = subWindow(w)) {
        _area->setActiveSubWindow(window);
    }
}

void ORVATabbedWorkspace::activateNextWindow()
{
    _area->activateNextSubWindow();
}

void ORVATabbedWorkspace::activatePreviousWindow()
{
    _area->activatePreviousSubWindow();
}

void ORVATabbedWorkspace::arrangeIcons() {}

void ORVATabbedWorkspace::cascade()
{
    _area->cascadeSubWindows();
}

void ORVATabbedWorkspace::tile()
{
    _area->tileSubWindows();
}

void ORVATabbedWorkspace::closeActiveWindow()
{
    if (QMdiSubWindow* window = _area->currentSubWindow()) {
        window->close();
    }
}

void ORVATabbedWorkspace::closeAllWindows()
{
    _area->closeAllSubWindows();
}

// --- tabs ------------------------------------------------------------------------------------------------------------

int ORVATabbedWorkspace::tabOfWindow(const QObject* widget) const
{
    // The cast only fits the key type of the hash. The pointer is compared and not followed, so
    // the search also works for an object that is being destroyed.
    const auto id = _ids.constFind(const_cast<QObject*>(widget));
    for (int i = 0; id != _ids.constEnd() && i < _tabBar->count(); ++i) {
        // A tab without data would read as 0, which is also the first number given out, hence the
        // test with isValid.
        if (_tabBar->tabData(i).isValid() && _tabBar->tabData(i).toUInt() == *id) {
            return i;
        }
    }
    return -1;
}

QWidget* ORVATabbedWorkspace::getTabWidget(int index) const
{
    // An index outside the bar, such as the -1 of an empty one, gives an invalid variant and so a
    // null widget.
    const QVariant id = _tabBar->tabData(index);
    return id.isValid() ? static_cast<QWidget*>(_ids.key(id.toUInt(), nullptr)) : nullptr;
}

void ORVATabbedWorkspace::activateWindow(QWidget* w)
{
    if (!w) {
        return;
    }
    const int index = tabOfWindow(w);
    if (index < 0) {
        orvaWarning(metaObject()->className())
            << "Widget " << QString::number(reinterpret_cast<quintptr>(w), 16) << " is not in this workspace";
        return;
    }
    const QSignalBlocker blocker(_tabBar);
    _tabBar->setCurrentIndex(index);
}

void ORVATabbedWorkspace::tabSelected(int index)
{
    if (QWidget* widget = getTabWidget(index)) {
        setActiveWindow(widget);
        widget->setFocus(Qt::OtherFocusReason);
    }
}

void ORVATabbedWorkspace::tabMoved(int, int newIndex)
{
    // The number travels with the tab, so the new index alone is enough to find the window.
    tabSelected(newIndex);
}

void ORVATabbedWorkspace::closeTab(int index)
{
    if (QMdiSubWindow* window = subWindow(getTabWidget(index))) {
        window->close();
    }
}

// addWindow does not follow later changes of the title, so whoever changes it has to call this.
// The short title goes onto the tab as it is, without being cut to 14 characters.
void ORVATabbedWorkspace::windowTitleChanged(QWidget* w, const QString& shortTitle, const QString& fullTitle)
{
    const int index = tabOfWindow(w);
    if (index < 0) {
        orvaWarning(metaObject()->className())
            << "Widget " << QString::number(reinterpret_cast<quintptr>(w), 16) << " is not in this workspace";
        return;
    }
    _tabBar->setTabText(index, shortTitle);
    _tabBar->setTabToolTip(index, fullTitle);
    if (_showIcons) {
        _tabBar->setTabIcon(index, w->windowIcon());
    }
}

void ORVATabbedWorkspace::widgetDestroyed(QObject* object)
{
    // Only the QObject part of the widget is left here, so the pointer serves as a key and nothing
    // else. The tab has to be found before the number is removed, since tabOfWindow reads it from
    // _ids.
    const int index = tabOfWindow(object);
    _ids.remove(object);
    if (index >= 0) {
        // Removing the current tab makes the bar select a neighbour. With its signals blocked this
        // activates no window, and the choice of the next one stays with the QMdiArea.
        const QSignalBlocker blocker(_tabBar);
        _tabBar->removeTab(index);
    }
    if (_ids.isEmpty()) {
        _closeButton->hide();
        emit windowActivated(nullptr);
    }
}

void ORVATabbedWorkspace::setTabBarVisible(bool visible)
{
    _tabBar->setVisible(visible);
    // An empty workspace has nothing to close, so the button waits for the first window, where
    // addWindow shows it.
    _closeButton->setVisible(visible && !_ids.isEmpty());
}

bool ORVATabbedWorkspace::isTabBarVisible() const
{
    // Unlike isVisible(), this is already true when the bar has been switched on but the workspace
    // is not on the screen yet.
    return !_tabBar->isHidden();
}

// --- background ------------------------------------------------------------------------------------------------------

QBrush ORVATabbedWorkspace::background() const
{
    return _area->background();
}

void ORVATabbedWorkspace::setBackground(const QBrush& brush)
{
    _area->setBackground(brush);
}

void ORVATabbedWorkspace::setScrollBarsEnabled(bool on)
{
    const auto policy = on ? Qt::ScrollBarAsNeeded : Qt::ScrollBarAlwaysOff;
    _area->setHorizontalScrollBarPolicy(policy);
    _area->setVerticalScrollBarPolicy(policy);
}

void ORVATabbedWorkspace::setPaletteBackgroundPixmap(const QPixmap& pixmap)
{
    QPixmap opaque = pixmap;
    if (pixmap.hasAlphaChannel()) {
        // The copy is filled with grey and the original is painted over it, so a fully transparent
        // pixel ends up as 191, 191, 191. The caller's pixmap is not changed.
        opaque.fill(behindTransparency);
        QPainter(&opaque).drawPixmap(0, 0, pixmap);
    }
    QBrush brush = background();
    brush.setTexture(opaque);
    setBackground(brush);
}

void ORVATabbedWorkspace::hideBackgroundPixmap()
{
    QBrush brush = background();
    brush.setStyle(Qt::SolidPattern);
    setBackground(brush);
}

void ORVATabbedWorkspace::showBackgroundPixmap()
{
    QBrush brush = background();
    brush.setStyle(Qt::TexturePattern);
    setBackground(brush);
}

#include "moc_ORVATabbedWorkspace.cpp"
