#include "ORVAPanelControl.h"

#include "ORVAMacroModule.h"
#include "ORVAMessage.h"
#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWidgetControlFactory.h"
#include "ORVAWindowControl.h"

#include <QVBoxLayout>

namespace {

/// The panels being built at this moment, the innermost last: a panel inside itself would never end.
QVector<QPair<const ORVAModule*, const ORVATree*>>& panelsBeingBuilt()
{
    static QVector<QPair<const ORVAModule*, const ORVATree*>> panels;
    return panels;
}

template <class Predicate> ORVATree* findNode(ORVATree* tree, Predicate predicate)
{
    if (predicate(tree)) {
        return tree;
    }
    for (ORVATree* child : tree->children()) {
        if (ORVATree* found = findNode(child, predicate)) {
            return found;
        }
    }
    return nullptr;
}

bool isAncestorOrSelf(const ORVATree* ancestor, const ORVATree* tree)
{
    return ancestor == tree || ancestor->findParentOfTree(tree);
}

} // namespace

ORVAPanelControl::ORVAPanelControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

ORVAPanelControl::~ORVAPanelControl()
{
    if (_panelModule && _panelWindowID != 0) {
        _panelModule->deleteWindowID(_panelWindowID);
    }
}

void ORVAPanelControl::setup(QWidget* parent)
{
    _container = new ORVAAccessibleSizeHintWidget(parent);
    (new QVBoxLayout(_container))->setContentsMargins(0, 0, 0, 0);
    _widget = _container;
}

void ORVAPanelControl::setupChildren()
{
    _contentContext = *_contextInfo;
    buildContent();
}

/// A module that was read anew has another panel, and other modules inside.
void ORVAPanelControl::rebuildContent()
{
    // Scripts that run on what was typed may read the module once more, or take this panel away.
    const QPointer<ORVAPanelControl> alive(this);
    ORVAWindowControl::applyTyped(_container);
    // What is built on the screen would be shown, also where its visibleOn says no.
    const bool wasHidden = alive && _container->isHidden();
    if (alive) {
        ORVAWindowControl::hideForGood(_container);
    }
    if (!alive || !_module || _module->isRemoved()) {
        return;
    }
    if (_panelModule) {
        _panelModule->deleteWindowID(_panelWindowID);
    }
    _panelWindowID = 0;
    if (_panelModule && _panelModule->isRemoved()) {
        // A macro around it was read anew, and has made another.
        _panelModule.clear();
    }
    if (QWidget* earlier = std::exchange(_content, nullptr)) {
        _container->layout()->removeWidget(earlier);
        earlier->hide();
        // The button that led to this may be in it.
        earlier->deleteLater();
    }
    ORVAStyle::push(_style);
    buildContent();
    ORVAStyle::pop();
    _container->setHidden(wasHidden);
    _container->updateGeometry();
}

void ORVAPanelControl::buildContent()
{
    bool isWindow = false;
    _panelTree = findPanelTree(isWindow);
    if (!_panelTree) {
        return;
    }
    // The window around this panel counts, too: its own node is being built.
    const ORVAModule* const module = _panelModule;
    const bool isInside = _panelModule == _module && isAncestorOrSelf(_panelTree, _tree);
    const bool isBeingBuilt = panelsBeingBuilt().contains({module, _panelTree.get()});
    if (isInside || isBeingBuilt) {
        orvaSemanticError(_tree) << "A panel cannot contain itself";
        return;
    }
    panelsBeingBuilt().append({module, _panelTree.get()});
    embed(_panelTree, isWindow);
    panelsBeingBuilt().removeLast();
}

ORVATreePtr ORVAPanelControl::findPanelTree(bool& isWindow)
{
    static const QString* const moduleTag = ORVATree::constString("module");
    static const QString* const panelTag = ORVATree::constString("panel");
    static const QString* const groupTitleTag = ORVATree::constString("panelByGroupTitle");
    static const QString* const windowTag = ORVATree::constString("window");
    static const QString* const panelNameTag = ORVATree::constString("panelName");

    // It stays with its module, which may have got another name meanwhile.
    if (!_panelModule) {
        ORVATree* const module = constFindLocal(moduleTag);
        _panelModule = module ? _module->module(module->getValue()) : _module.data();
        if (!_panelModule) {
            (orvaSemanticError(module) << "Module not found: ").escaped(module->getValue());
            return nullptr;
        }
        for (ORVAModule* read = _panelModule; read && read != _module; read = read->parent()) {
            connect(read, &ORVAModule::moduleReloaded, this, &ORVAPanelControl::rebuildContent, Qt::UniqueConnection);
        }
    }

    ORVATree* const definition = _panelModule->odlTree();
    const auto report = [](ORVATree* tag) { (orvaSemanticError(tag) << "Panel not found: ").escaped(tag->getValue()); };
    if (ORVATree* panel = constFindLocal(panelTag)) {
        ORVATree* found = definition ? findNode(
                                           definition,
                                           [&](const ORVATree* tree) {
                                               const ORVATree* name = tree->constFindLocal(panelNameTag);
                                               return name && name->getValue() == panel->getValue();
                                           })
                                     : nullptr;
        if (!found) {
            report(panel);
        }
        return found;
    }
    if (ORVATree* title = constFindLocal(groupTitleTag)) {
        // Only what makes a control: this very tag and titles of controls hold the same text.
        ORVATree* found = definition ? findNode(
                                           definition,
                                           [&](const ORVATree* tree) {
                                               return tree->getValue() == title->getValue() &&
                                                      ORVAWidgetControlFactory::hasWidgetControl(tree->getName());
                                           })
                                     : nullptr;
        if (!found) {
            report(title);
        }
        return found;
    }

    ORVATree* const window = constFindLocal(windowTag);
    if (!window && _panelModule == _module) {
        return nullptr;
    }
    isWindow = true;
    const QString name = window ? window->getValue() : QStringLiteral("_default");
    const ORVATreePtr found = _panelModule->findWindowTreeWithName(name);
    if (!found) {
        (orvaSemanticError(window ? window : _tree.get()) << "Window not found: ").escaped(name);
    }
    return found;
}

void ORVAPanelControl::embed(ORVATree* tree, bool isWindow)
{
    ORVAWidgetControlContextInfo contextInfo(_contentContext);
    _panelWindowID = _panelModule->newWindowID();
    contextInfo.setWindowID(_panelWindowID);
    if (ORVAWidgetControl* window = _module->controlForWindowID(QStringLiteral("_window"), _windowID)) {
        _panelModule->registerControl(QStringLiteral("_window"), window, _panelWindowID);
    }
    _panelModule->registerControl(QStringLiteral("_panel"), this, _panelWindowID);

    _content = ORVAWidgetControlFactory::createSubPanel(
        this, _container, tree, isWindow ? QStringLiteral("TabView") : QString(), _panelModule, &contextInfo);
    if (_content) {
        _container->layout()->addWidget(_content);
    }
}

void ORVAPanelControl::setSizeHint(const QSize& size)
{
    if (_container) {
        _container->setSizeHint(size);
        _container->updateGeometry();
    }
}

ORVAWidgetControl* ORVAPanelControl::innerControl(const QString& name)
{
    return _panelModule && _panelWindowID != 0 ? _panelModule->controlForWindowID(name, _panelWindowID) : nullptr;
}

#include "moc_ORVAPanelControl.cpp"
