#include "ORVATabViewControl.h"

#include "ORVAGlobalResources.h"
#include "ORVAMessage.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAWidgetControlFactory.h"

#include <QHBoxLayout>
#include <QStackedWidget>
#include <QTabBar>
#include <QTabWidget>
#include <QToolBox>

namespace {

/// Qt would rather scroll the tabs than ask for the room that they need.
class TabWidget : public QTabWidget
{
public:
    using QTabWidget::QTabWidget;

    QSize sizeHint() const override { return QTabWidget::sizeHint().expandedTo(tabBar()->sizeHint()); }
};

bool canGrow(QSizePolicy::Policy policy)
{
    return policy != QSizePolicy::Fixed && policy != QSizePolicy::Maximum;
}

/// A menu stays a pop-up.
void changeParent(QObject* object, QWidget* parent)
{
    if (auto* widget = qobject_cast<QWidget*>(object)) {
        widget->setParent(parent, widget->windowFlags());
    } else {
        object->setParent(parent);
    }
}

/// Takes what controls without a widget (listeners, shortcuts, menus) left in a page that waits for its content.
void takeInvisibleControls(QWidget* page, QObjectList& taken)
{
    const QObjectList children = page->children();
    for (QObject* child : children) {
        if (child != page->layout()) {
            changeParent(child, nullptr);
            taken.append(child);
        }
    }
}

} // namespace

ORVATabViewControl::ORVATabViewControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

void ORVATabViewControl::setup(QWidget* parent)
{
    static const QString* const modeTag = ORVATree::constString("mode");
    static const QHash<QString, QTabWidget::TabPosition> positions = {
        {"bottom", QTabWidget::South}, {"left", QTabWidget::West}, {"right", QTabWidget::East}};

    ORVATree* tag = constFindLocal(modeTag);
    const QString mode = tag ? tag->getValue().toLower() : QString();
    if (mode == QLatin1String("invisible")) {
        _stack = new QStackedWidget(parent);
        if (parent && parent->layout()) {
            parent->layout()->addWidget(_stack);
        }
        _widget = _stack;
    } else if (mode == QLatin1String("toolbox")) {
        _toolBox = new QToolBox(parent);
        _widget = _toolBox;
    } else if (ORVAWidgetControlFactory::howManyWidgets(_tree) < 2) {
        _stack = new QStackedWidget(parent);
        _stack->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
        _widget = _stack;
    } else {
        _tabs = new TabWidget(parent);
        _tabs->setTabPosition(positions.value(mode, QTabWidget::North));
        _widget = _tabs;
    }
}

void ORVATabViewControl::setupChildren()
{
    // Not when only a parent is disabled: the tabs would stay so after the parent has woken.
    const bool isDisabled = _tabs && _tabs->testAttribute(Qt::WA_ForceDisabled);
    if (isDisabled) {
        _tabs->setEnabled(true);
    }

    QObjectList invisibleControls;
    QWidget* page = nullptr;
    for (int i = 0; i < _tree->count(); ++i) {
        if (!page) {
            // Pages that change their parent pass its font on to all that they hold.
            page = new QFrame(_tabs ? _tabs->findChild<QStackedWidget*>() : _widget);
            (new QHBoxLayout(page))->setContentsMargins(0, 0, 0, 0);
        }
        ORVAWidgetControl* child = nullptr;
        ORVATree* const tree = _tree->getChild(i);
        if (ORVAWidgetControlFactory::createWidget(this, page, tree, QString(), _module, _contextInfo, &child)) {
            addPage(page, child, tree);
            page = nullptr;
        } else {
            takeInvisibleControls(page, invisibleControls);
        }
    }
    delete page;

    if (_tabs && countTabs() < 2) {
        replaceTabsByStack();
    }
    for (QObject* control : qAsConst(invisibleControls)) {
        changeParent(control, _widget);
    }
    if (_tabs && _initialIndex == 0) {
        // It is there from the start: only leaving it counts.
        _currentPage = _pages.constFirst().widget;
    }
    connectPageChanges();
    if (!_pages.isEmpty()) {
        selectTabAtIndex(_initialIndex);
        if (!_tabs) {
            runTabChangedScripts(_pages[_initialIndex].widget);
        }
    }
    if (isDisabled) {
        _widget->setEnabled(false);
    }
}

void ORVATabViewControl::addPage(QWidget* page, ORVAWidgetControl* child, ORVATree* tree)
{
    static const QString* const titleTag = ORVATree::constString("tabTitle");
    static const QString* const iconTag = ORVATree::constString("tabIcon");
    static const QString* const initialTag = ORVATree::constString("tabInitial");
    static const QString* const tooltipTag = ORVATree::constString("tabTooltip");
    static const QString* const enabledTag = ORVATree::constString("tabEnabled");
    static const QMap<QString, QString> commands = {
        {QStringLiteral("tabSelectedCommand"), QStringLiteral("selected()")},
        {QStringLiteral("tabDeselectedCommand"), QStringLiteral("deselected()")}};

    QWidget* const content = child->widget();
    Qt::Alignment alignment = child->getAlignmentFlags();
    if (!canGrow(content->sizePolicy().horizontalPolicy()) && !(alignment & Qt::AlignHorizontal_Mask)) {
        alignment |= Qt::AlignLeft;
    }
    if (!canGrow(content->sizePolicy().verticalPolicy()) && !(alignment & Qt::AlignVertical_Mask)) {
        alignment |= Qt::AlignTop;
    }
    static_cast<QHBoxLayout*>(page->layout())->addWidget(content, 0, alignment);

    auto* handler = new ORVATabViewItemHandler(page);
    _handlers.insert(page, handler);
    ORVAScriptSignalHandler::setupSignalHandlers(tree, handler, _module, _windowID, commands);

    ORVATree* titleTree = tree->constFindLocal(titleTag);
    const QString title = _module->translate(titleTree ? titleTree : tree);
    QIcon icon;
    if (ORVATree* iconTree = tree->constFindLocal(iconTag)) {
        const QPixmap pixmap = readPixmap(iconTree);
        icon = pixmap.isNull() ? ORVAGlobalResources::pixmap(QStringLiteral("noIcon.png")) : pixmap;
    }

    const int index = countTabs();
    if (_tabs) {
        _tabs->addTab(page, icon, title);
    } else if (_stack) {
        _stack->addWidget(page);
    } else {
        _toolBox->addItem(page, icon, title);
    }
    _pages.append(Page{page, content});

    if (ORVATree* initial = tree->constFindLocal(initialTag); initial && initial->boolValue()) {
        _initialIndex = index;
    }
    if (ORVATree* tooltip = tree->constFindLocal(tooltipTag); tooltip && _tabs) {
        _tabs->setTabToolTip(index, _module->translate(tooltip));
    }
    if (ORVATree* enabled = tree->constFindLocal(enabledTag)) {
        setTabEnabled(index, enabled->boolValue());
    }
}

void ORVATabViewControl::replaceTabsByStack()
{
    _stack = new QStackedWidget(_tabs->parentWidget());
    _stack->setSizePolicy(_tabs->sizePolicy());
    _stack->setFont(_tabs->font());
    _stack->setToolTip(_tabs->toolTip());
    _stack->setWhatsThis(_tabs->whatsThis());
    if (_tabs->isHidden() && _tabs->testAttribute(Qt::WA_WState_ExplicitShowHide)) {
        _stack->hide();
    }
    for (const Page& page : qAsConst(_pages)) {
        _stack->addWidget(page.widget);
    }
    setParent(_stack);
    _widget = _stack;
    delete _tabs;
    _tabs = nullptr;
    if (_style) {
        applyStyle();
    }
}

void ORVATabViewControl::connectPageChanges()
{
    if (_tabs) {
        connect(_tabs, &QTabWidget::currentChanged, this, [this](int index) {
            runTabChangedScripts(_tabs->widget(index));
        });
    } else if (_stack) {
        connect(_stack, SIGNAL(currentChanged(int)), this, SLOT(runTabChangedScripts(int)));
    } else {
        connect(_toolBox, SIGNAL(currentChanged(int)), this, SLOT(runTabChangedScripts(int)));
    }
}

void ORVATabViewControl::runTabChangedScripts(QWidget* qw)
{
    if (qw == _currentPage) {
        return;
    }
    ORVATabViewItemHandler* const left = _handlers.value(_currentPage);
    _currentPage = qw;
    const QPointer<ORVATabViewControl> alive(this);
    if (left) {
        emit left->deselected();
    }
    if (!alive) {
        return;
    }
    if (ORVATabViewItemHandler* entered = _handlers.value(qw)) {
        emit entered->selected();
    }
}

void ORVATabViewControl::runTabChangedScripts(int index)
{
    if (_toolBox) {
        runTabChangedScripts(_toolBox->widget(index));
    } else if (_stack) {
        runTabChangedScripts(_stack->widget(index));
    }
}

void ORVATabViewControl::selectTabAtIndex(int index)
{
    if (_tabs) {
        _tabs->setCurrentIndex(index);
    } else if (_stack) {
        _stack->setCurrentIndex(index);
    } else if (_toolBox) {
        _toolBox->setCurrentIndex(index);
    }
}

void ORVATabViewControl::selectTab(ORVAWidgetControl* control)
{
    if (!control) {
        orvaWarning(metaObject()->className()) << "TabView selectTab called with NULL control";
        return;
    }
    for (int i = 0; i < _pages.size(); ++i) {
        if (_pages[i].content == control->widget()) {
            selectTabAtIndex(i);
            return;
        }
    }
    orvaWarning(metaObject()->className())
        .escaped(QStringLiteral("TabView %1: Cannot select tab %2").arg(objectName(), control->objectName()));
}

int ORVATabViewControl::currentTab() const
{
    if (_tabs) {
        return _tabs->currentIndex();
    }
    return qMax(0, _toolBox ? _toolBox->currentIndex() : _stack->currentIndex());
}

ORVAWidgetControl* ORVATabViewControl::controlForTab(int idx)
{
    if (idx < 0 || idx >= countTabs()) {
        orvaError(metaObject()->className()) << "no control found at index " << idx;
        return nullptr;
    }
    return findControlForWidget(_pages[idx].content);
}

void ORVATabViewControl::setTabEnabled(int idx, bool flag)
{
    if (_tabs) {
        _tabs->setTabEnabled(idx, flag);
    } else if (_toolBox) {
        _toolBox->setItemEnabled(idx, flag);
    }
}

bool ORVATabViewControl::isTabEnabled(int idx, bool)
{
    return isTabEnabled(idx);
}

bool ORVATabViewControl::isTabEnabled(int idx)
{
    if (_tabs) {
        return _tabs->isTabEnabled(idx);
    }
    return !_toolBox || _toolBox->isItemEnabled(idx);
}

void ORVATabViewControl::postLayoutCall()
{
    if (_widget) {
        ORVAWidgetControl::postLayoutCall();
    }
}

void ORVATabViewControl::applyStyle()
{
    applyPalette(_widget, _style->tabPalette());
    if (_tabs) {
        _tabs->setFont(_style->tabFont(_scaleFactor));
    }
    for (const Page& page : qAsConst(_pages)) {
        applyPalette(page.widget, _style->defaultPalette());
    }
}

#include "moc_ORVATabViewControl.cpp"
