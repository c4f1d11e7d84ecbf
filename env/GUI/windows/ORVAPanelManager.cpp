#include "ORVAPanelManager.h"

#include "ORVABasics.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAWindowControl.h"

#include <QApplication>
#include <QPointer>
#include <QWindow>

ORVAPanelManager* ORVAPanelManager::_self = nullptr;

namespace {
enum class Show { Yes, No, AsItIs };
}

void ORVAPanelManager::init()
{
    if (!_self) {
        _self = new ORVAPanelManager(orvaGlobalParent());
    }
}

void ORVAPanelManager::cleanup()
{
    delete _self;
    _self = nullptr;
}

ORVAPanelManager::ORVAPanelManager(QObject* parent) : QObject(parent), _mode(ORVAModule::WindowHasParent) {}

void ORVAPanelManager::setCurrentGlobalWindowMode(int mode)
{
    _mode = mode;
    const bool isMainWindow = (mode & ORVAModule::WindowIsMainWindow) && !(mode & ORVAModule::WindowHasParent);
    orvaPrefs->setRegistryValue(
        QStringLiteral("GlobalWindowMode"),
        isMainWindow ? QStringLiteral("MainWindow") : QStringLiteral("ChildWindow"));
}

/// Scripts that run while panels are shown, hidden, rebuilt or saved may close others.
template <class Use> void ORVAPanelManager::forEachPanel(Use use)
{
    const QList<QPointer<ORVAWindowControl>> panels(_panels.begin(), _panels.end());
    for (const auto& panel : panels) {
        if (panel) {
            use(panel.data());
        }
    }
}

void ORVAPanelManager::applyWindowMode(int mode)
{
    forEachPanel([mode](ORVAWindowControl* panel) { panel->applyWindowMode(mode); });
}

void ORVAPanelManager::applyTyped(const ORVANetwork* network)
{
    forEachPanel([network](ORVAWindowControl* panel) {
        ORVAModule* const module = panel->module();
        // The module that stands for a document is in no network.
        if (module && (module->owner() ? module->owner() : module->network()) == network) {
            panel->applyTyped();
        }
    });
}

void ORVAPanelManager::add(ORVAWindowControl* panel)
{
    _panels.append(panel);
    emit panelAdded(panel);
    emit panelsChanged();
}

void ORVAPanelManager::remove(ORVAWindowControl* panel)
{
    _panels.removeOne(panel);
    emit panelRemoved(panel);
    emit panelsChanged();
}

void ORVAPanelManager::setupFromPrefs()
{
    const QString mode = orvaPrefs->variable(QStringLiteral("GlobalWindowMode"));
    if (mode == QLatin1String("ChildWindow")) {
        _mode = ORVAModule::WindowHasParent;
    } else if (mode == QLatin1String("MainWindow")) {
        _mode = ORVAModule::WindowIsMainWindow;
    }
}

void ORVAPanelManager::setLeavesKeys(QWidget* panel, bool leaves)
{
    if (!panel) {
        return;
    }
    panel->setAttribute(Qt::WA_ShowWithoutActivating, leaves);
    // Qt reads the attribute only when it makes the window.
    if (QWindow* window = panel->windowHandle()) {
        window->setProperty("_q_showWithoutActivating", leaves);
    }
}

template <class Decision> void ORVAPanelManager::showOrHide(Decision decision)
{
    const QPointer<QWidget> active = QApplication::activeWindow();
    forEachPanel([&decision](ORVAWindowControl* panel) {
        const Show show = decision(panel);
        if (show == Show::Yes && !panel->isVisible()) {
            const QPointer<QWidget> widget = panel->widget();
            setLeavesKeys(widget, true);
            panel->showNormal();
            setLeavesKeys(widget, false);
        } else if (show == Show::No && panel->isVisible()) {
            panel->widget()->hide();
        }
    });
    if (active && active->isVisible()) {
        active->activateWindow();
    }
}

void ORVAPanelManager::showAllOpenPanelsForVisibleNetworks()
{
    showOrHide([](const ORVAWindowControl* panel) {
        ORVANetwork* network = panel->module() ? panel->module()->owner() : nullptr;
        if (!network) {
            return Show::AsItIs;
        }
        return network->isVisibleToUserHint() ? Show::Yes : Show::No;
    });
}

void ORVAPanelManager::showOpenPanelsForNetwork(ORVANetwork* network)
{
    showOrHide([network](const ORVAWindowControl* panel) {
        return panel->module() && panel->module()->owner() == network ? Show::Yes : Show::No;
    });
}

void ORVAPanelManager::showAllOpenPanels()
{
    showOrHide([](const ORVAWindowControl*) { return Show::Yes; });
}

#include "moc_ORVAPanelManager.cpp"
