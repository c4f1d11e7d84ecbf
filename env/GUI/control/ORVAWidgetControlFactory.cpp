#include "ORVAWidgetControlFactory.h"

#include "ORVAAutoLayout.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleWindowControllerImpl.h"
#include "ORVAPrefs.h"
#include "ORVAScriptSignalHandler.h"
#include "ORVAStyle.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControl.h"
#include "ORVAWidgetControlContextInfo.h"
#include "ORVAWindowControl.h"

#include <map>
#include <QWidget>

ORVAWidgetControlCreatorBase::~ORVAWidgetControlCreatorBase() = default;

bool ORVAWidgetControlCreatorBase::isStatic() const
{
    return false;
}

void ORVAWidgetControlCreatorBase::execute(QWidget*, ORVATree*, ORVAModule*, ORVAWidgetControlContextInfo*) {}

namespace {

std::map<QString, std::unique_ptr<ORVAWidgetControlCreatorBase>>& creators()
{
    static std::map<QString, std::unique_ptr<ORVAWidgetControlCreatorBase>> table; // keyed in lower case
    return table;
}

/// What another control type of the style's own is built by.
ORVATree* parentOfPrototype(ORVATree* prototype)
{
    static const QString* const parentTag = ORVATree::constString("parent");
    return prototype ? prototype->constFindLocal(parentTag) : nullptr;
}

/// A tag that acts while the panel is built.
class StaticCreator : public ORVAWidgetControlCreatorBase
{
    ORVAWidgetControl* createControl() override { return nullptr; }
    bool isStatic() const override { return true; }
};

class ORVAWidgetControlExecute : public StaticCreator
{
    void execute(QWidget*, ORVATree* tree, ORVAModule* module, ORVAWidgetControlContextInfo* contextInfo) override
    {
        ORVAScriptSignalHandler::callScript(tree, nullptr, module, contextInfo->windowID());
    }
};

class ORVAWidgetControlColors : public StaticCreator
{
    void execute(QWidget*, ORVATree* tree, ORVAModule*, ORVAWidgetControlContextInfo*) override
    {
        orvaPrefs->addColorsToMap(tree);
    }
};

class ORVAWidgetControlDefineStyle : public StaticCreator
{
    void execute(QWidget*, ORVATree* tree, ORVAModule*, ORVAWidgetControlContextInfo* contextInfo) override
    {
        ORVAStyle::addStyle(tree, contextInfo->stylePrefix(), contextInfo->styleFallbackPrefix());
    }
};

/// Stands in for a plug-in's creator until the plug-in is loaded.
class ORVAWidgetControlCreatorProxy : public ORVAWidgetControlCreatorBase
{
public:
    ORVAWidgetControlCreatorProxy(const QString& tagName, const QString& library) : _tagName(tagName), _library(library)
    {
    }

    ORVAWidgetControl* createControl() override
    {
        // Loading replaces this proxy in the factory, which deletes it while this function runs.
        const QString tagName = _tagName;
        const QString library = _library;
        const ORVAWidgetControlCreatorBase* const self = this;

        if (!orvaPrefs->isLibraryLoaded(library) && !orvaPrefs->loadLibrary(library)) {
            (orvaError("ORVAWidgetControlCreatorProxy") << "Failed to load ").escaped(library);
        }
        ORVAWidgetControlCreatorBase* creator = ORVAWidgetControlFactory::getWidgetControlCreator(tagName);
        if (creator && creator != self) {
            return creator->createControl();
        }
        orvaError("ORVAWidgetControlCreatorProxy")
            .escaped(QStringLiteral("loaded dll %1 did not resolve %2").arg(library, tagName));
        return nullptr;
    }

private:
    QString _tagName;
    QString _library;
};

} // namespace

void ORVAWidgetControlFactory::init()
{
    static bool initialized = false;
    if (initialized) {
        return;
    }
    initialized = true;

    qRegisterMetaType<ORVAWidgetControl*>();
    qRegisterMetaType<ORVAWindowControl*>();
    qRegisterMetaType<ORVAStyle*>("ORVAStyle*");
    ORVAModule::setModuleCreateWindowControllerCB(createWindowControllerCB, nullptr);
    addWidgetControlCreator(QStringLiteral("Execute"), new ORVAWidgetControlExecute);
    addWidgetControlCreator(QStringLiteral("Colors"), new ORVAWidgetControlColors);
    addWidgetControlCreator(QStringLiteral("DefineStyle"), new ORVAWidgetControlDefineStyle);
    addWidgetControlCreator(QStringLiteral("Window"), new ORVAWidgetControlCreator<ORVAWindowControl>);
    addWidgetControlsFromGlobalTree();
}

void ORVAWidgetControlFactory::cleanup()
{
    creators().clear();
}

ORVAModuleWindowController* ORVAWidgetControlFactory::createWindowControllerCB(void*, ORVAModule* module)
{
    return new ORVAModuleWindowControllerImpl(module);
}

void ORVAWidgetControlFactory::addWidgetControlsFromGlobalTree()
{
    if (ORVATree* globalTree = orvaPrefs ? orvaPrefs->globalTree() : nullptr) {
        addWidgetControls(globalTree);
    }
}

void ORVAWidgetControlFactory::addWidgetControls(ORVATree* tree)
{
    ORVATreeVector entries;
    tree->findAllLocal(entries, QStringLiteral("WidgetControl"));
    for (ORVATree* entry : entries) {
        if (ORVATree* library = entry->findLocalNoCase(QStringLiteral("DLL"))) {
            addWidgetControlCreator(
                entry->getValue(), new ORVAWidgetControlCreatorProxy(entry->getValue(), library->getValue()));
        } else {
            orvaSemanticError(entry) << "missing DLL tag";
        }
    }
}

void ORVAWidgetControlFactory::addWidgetControlCreator(const QString& name, ORVAWidgetControlCreatorBase* creator)
{
    creators()[name.toLower()].reset(creator);
}

ORVAWidgetControlCreatorBase* ORVAWidgetControlFactory::getWidgetControlCreator(const QString& name)
{
    const auto found = creators().find(name.toLower());
    return found == creators().end() ? nullptr : found->second.get();
}

QStringList ORVAWidgetControlFactory::widgetControlNames()
{
    QStringList names;
    for (const auto& [name, creator] : creators()) {
        names += name;
    }
    return names;
}

bool ORVAWidgetControlFactory::hasWidgetControl(const QString& name)
{
    return getWidgetControlCreator(name) || ORVAStyle::top()->lookupPrototype(name);
}

ORVAWidgetControl* ORVAWidgetControlFactory::createControl(
    const QString& tagName, const QString& name, QWidget* parent, ORVATree* tree, ORVAModule* module,
    ORVAWidgetControlContextInfo* contextInfo)
{
    ORVAWidgetControlCreatorBase* creator = getWidgetControlCreator(name.isEmpty() ? tagName : name);
    if (!creator) {
        return nullptr;
    }
    if (creator->isStatic()) {
        creator->execute(parent, tree, module, contextInfo);
        return nullptr;
    }
    return creator->createControl();
}

QWidget* ORVAWidgetControlFactory::createWidget(
    ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, const QString& name, ORVAModule* module,
    ORVAWidgetControlContextInfo* contextInfo, ORVAWidgetControl** control)
{
    if (control) {
        *control = nullptr;
    }
    ORVAWidgetControl* made = createControl(tree->getName(), name, parent, tree, module, contextInfo);
    ORVATree* prototype = ORVAStyle::top()->lookupPrototype(name.isEmpty() ? tree->getName() : name);
    if (!made) {
        if (ORVATree* base = parentOfPrototype(prototype)) {
            made = createControl(base->getValue(), QString(), parent, tree, module, contextInfo);
        }
        if (!made) {
            return nullptr;
        }
    }
    if (prototype) {
        made->setPrototype(prototype);
    }
    QWidget* widget = made->createWidget(parentControl, parent, tree, module, contextInfo);
    if (!widget && !made->parent()) {
        // It found no field, for instance. It stays in the layout's lists and goes with the panel.
        made->setParent(parent);
    }
    made->setLayoutXDepth(contextInfo->childAlignGroupsX.size());
    made->setLayoutYDepth(contextInfo->childAlignGroupsY.size());
    contextInfo->layout()->addControl(made);
    if (control) {
        *control = made;
    }
    return widget;
}

QWidget* ORVAWidgetControlFactory::createSubPanel(
    ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, const QString& name, ORVAModule* module,
    ORVAWidgetControlContextInfo* contextInfo)
{
    ORVAAutoLayout* layout = contextInfo->layout();
    layout->clear();
    QWidget* widget = createWidget(parentControl, parent, tree, name, module, contextInfo);
    if (widget) {
        layout->doLayout();
        layout->postLayout(widget);
        ORVAUtils::invalidateLayouts(widget);
    }
    return widget;
}

QWidget* ORVAWidgetControlFactory::createWindow(
    ORVAWidgetControl* parentControl, QWidget* parent, ORVATree* tree, const QString& name, ORVAModule* module,
    ORVAWidgetControlContextInfo* contextInfo)
{
    contextInfo->setWindowID(module->newWindowID());
    const int stackSize = ORVAStyle::stackSize();
    ORVAStyle::pushDefault(contextInfo->stylePrefix(), contextInfo->styleFallbackPrefix());

    QWidget* widget = createSubPanel(parentControl, parent, tree, name, module, contextInfo);
    if (ORVAWidgetControl* control = ORVAWidgetControl::findControlForWidget(widget)) {
        control->postWakeupCommand();
    }

    while (ORVAStyle::stackSize() > stackSize) {
        ORVAStyle::pop();
    }
    return widget;
}

bool ORVAWidgetControlFactory::couldCreateWidget(ORVATree* tree)
{
    ORVAWidgetControlCreatorBase* creator = getWidgetControlCreator(tree->getName());
    if (!creator) {
        ORVATree* base = parentOfPrototype(ORVAStyle::top()->lookupPrototype(tree->getName()));
        creator = base ? getWidgetControlCreator(base->getValue()) : nullptr;
    }
    return creator && !creator->isStatic();
}

int ORVAWidgetControlFactory::howManyWidgets(ORVATree* tree, ORVATree** first)
{
    if (first) {
        *first = nullptr;
    }
    int count = 0;
    for (ORVATree* child : tree->children()) {
        if (couldCreateWidget(child)) {
            if (first && count == 0) {
                *first = child;
            }
            ++count;
        }
    }
    return count;
}

#include "moc_ORVAWidgetControlFactory.cpp"
