#include "ORVATabbedWorkspace.h"

#include "ORVAMessage.h"
#include "ORVATabBar.h"
#include "ORVATabbedWidgetCloseButton.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QMdiSubWindow>
#include <QPainter>
#include <QVariant>

namespace {

constexpr int longestTitle = 14;
const QColor behindTransparency(191, 191, 191);

QString shortened(const QString& title)
{
    return title.length() > longestTitle ? title.left(longestTitle - 3) + QStringLiteral("...") : title;
}

} // namespace

ORVATabbedWorkspace::ORVATabbedWorkspace(QTabBar* tabBar, QWidget* parent)
    : QWidget(parent), _tabBar(tabBar ? tabBar : new ORVATabBar(this)),
      _closeButton(new ORVATabbedWidgetCloseButton(this)), _area(new QMdiArea(this))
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

    _tabBar->hide();
    _tabBar->setExpanding(false);
    _tabBar->setDrawBase(false);
    _tabBar->installEventFilter(this);
    _closeButton->hide();
    connect(_closeButton, &QAbstractButton::clicked, this, &ORVATabbedWorkspace::closeActiveWindow);

    connect(_area, &QMdiArea::subWindowActivated, this, [this](QMdiSubWindow* window) {
        // None while the whole program is inactive: the document stays the same.
        if (!window && activeWindow()) {
            return;
        }
        QWidget* const content = window ? window->widget() : nullptr;
        activateWindow(content);
        emit windowActivated(content);
    });
    connect(_tabBar, &QTabBar::currentChanged, this, &ORVATabbedWorkspace::tabSelected);
    // A tab bar of any class may have these.
    if (_tabBar->metaObject()->indexOfSignal("closeTab(int)") >= 0) {
        connect(_tabBar, SIGNAL(closeTab(int)), this, SLOT(closeTab(int)));
    }
    connect(_tabBar, SIGNAL(tabMoved(int, int)), this, SLOT(tabMoved(int, int)));
}

ORVATabbedWorkspace::~ORVATabbedWorkspace()
{
    // The children outlive the members and must not call any more.
    _tabBar->removeEventFilter(this);
    _tabBar->disconnect(this);
    _area->disconnect(this);
    for (auto window = _ids.keyBegin(); window != _ids.keyEnd(); ++window) {
        (*window)->disconnect(this);
    }
}

// --- windows ---------------------------------------------------------------------------------------------------------

QWidget* ORVATabbedWorkspace::addWindow(QWidget* widget, Qt::WindowFlags flags)
{
    static uint nextId = 0;

    const QString title = widget->windowTitle().isEmpty() ? QStringLiteral("Untitled") : widget->windowTitle();
    const uint id = nextId++;
    _ids.insert(widget, id);
    {
        const QSignalBlocker blocker(_tabBar);
        const int index = _tabBar->addTab(shortened(title));
        _tabBar->setTabData(index, id);
        _tabBar->setTabToolTip(index, title);
    }
    _closeButton->setVisible(isTabBarVisible());
    updateCloseButtonHeight();
    connect(widget, &QObject::destroyed, this, &ORVATabbedWorkspace::widgetDestroyed);

    QMdiSubWindow* const window = _area->addSubWindow(widget, flags);
    window->setAttribute(Qt::WA_DeleteOnClose);
    connect(widget, &QObject::destroyed, window, &QObject::deleteLater);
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
    const QMdiSubWindow* const window = _area->currentSubWindow();
    return window ? window->widget() : nullptr;
}

QList<QWidget*> ORVATabbedWorkspace::windowList(QMdiArea::WindowOrder order) const
{
    QList<QWidget*> result;
    const auto windows = _area->subWindowList(order);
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

void ORVATabbedWorkspace::arrangeIcons()
{
    const QRect area = _area->viewport()->rect();
    QPoint corner = area.bottomLeft();
    const auto windows = _area->subWindowList();
    for (QMdiSubWindow* window : windows) {
        if (!window->isMinimized()) {
            continue;
        }
        if (corner.x() > 0 && corner.x() + window->width() > area.width()) {
            corner = QPoint(0, corner.y() - window->height());
        }
        window->move(corner.x(), corner.y() + 1 - window->height());
        corner.rx() += window->width();
    }
}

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
    const auto id = _ids.constFind(const_cast<QObject*>(widget));
    for (int i = 0; id != _ids.constEnd() && i < _tabBar->count(); ++i) {
        if (_tabBar->tabData(i).isValid() && _tabBar->tabData(i).toUInt() == *id) {
            return i;
        }
    }
    return -1;
}

int ORVATabbedWorkspace::tabOfOwnWindow(const QWidget* widget) const
{
    const int index = tabOfWindow(widget);
    if (index < 0) {
        orvaWarning(metaObject()->className())
            << "Widget 0x" << QString::number(reinterpret_cast<quintptr>(widget), 16) << " is not in this workspace";
    }
    return index;
}

QWidget* ORVATabbedWorkspace::getTabWidget(int index) const
{
    const QVariant id = _tabBar->tabData(index);
    return id.isValid() ? static_cast<QWidget*>(_ids.key(id.toUInt(), nullptr)) : nullptr;
}

void ORVATabbedWorkspace::activateWindow(QWidget* w)
{
    if (const int index = w ? tabOfOwnWindow(w) : -1; index >= 0) {
        const QSignalBlocker blocker(_tabBar);
        _tabBar->setCurrentIndex(index);
    }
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
    tabSelected(newIndex);
}

void ORVATabbedWorkspace::closeTab(int index)
{
    const QWidget* const widget = getTabWidget(index);
    if (QMdiSubWindow* window = widget ? subWindow(widget) : nullptr) {
        window->close();
    }
}

void ORVATabbedWorkspace::windowTitleChanged(QWidget* w, const QString& shortTitle, const QString& fullTitle)
{
    const int index = tabOfOwnWindow(w);
    if (index < 0) {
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
    const int index = tabOfWindow(object);
    _ids.remove(object);
    if (index >= 0) {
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
}

bool ORVATabbedWorkspace::isTabBarVisible() const
{
    return !_tabBar->isHidden();
}

void ORVATabbedWorkspace::updateCloseButtonHeight()
{
    if (!_closeButtonHeightIsKnown && _tabBar->count() > 0 && _tabBar->isVisible()) {
        _closeButton->setHeight(_tabBar->tabRect(0).height());
        _closeButtonHeightIsKnown = true;
    }
}

bool ORVATabbedWorkspace::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != _tabBar) {
        return false;
    }
    if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent) {
        _closeButton->setVisible(isTabBarVisible());
    } else if (event->type() == QEvent::Show || event->type() == QEvent::Resize) {
        updateCloseButtonHeight();
    }
    return false;
}

// --- background ------------------------------------------------------------------------------------------------------

QBrush ORVATabbedWorkspace::background() const
{
    return _area->background();
}

void ORVATabbedWorkspace::setBackground(const QBrush& brush)
{
    _backgroundPixmap = brush.texture();
    _area->setBackground(brush);
}

void ORVATabbedWorkspace::setPaletteBackgroundColor(const QColor& color)
{
    setBackground(color);
}

bool ORVATabbedWorkspace::scrollBarsEnabled() const
{
    return _area->verticalScrollBarPolicy() != Qt::ScrollBarAlwaysOff;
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
        opaque.fill(behindTransparency);
        QPainter(&opaque).drawPixmap(0, 0, pixmap);
    }
    setBackground(QBrush(background().color(), opaque));
}

void ORVATabbedWorkspace::hideBackgroundPixmap()
{
    _area->setBackground(background().color());
}

void ORVATabbedWorkspace::showBackgroundPixmap()
{
    if (!_backgroundPixmap.isNull()) {
        _area->setBackground(QBrush(background().color(), _backgroundPixmap));
    }
}

#include "moc_ORVATabbedWorkspace.cpp"
