#include "ORVACustomControl.h"

#include "ORVAMessage.h"
#include "ORVAPrefs.h"

#include <QLabel>
#include <QLibrary>

ORVACustomControl::ORVACustomControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

void ORVACustomControl::setup(QWidget* parent)
{
    _widget = createCustomWidget(parent);
    if (!_widget) {
        _widget = new QLabel(tr("Custom Widget could not be created"), parent);
    }
}

QWidget* ORVACustomControl::createCustomWidget(QWidget* parent)
{
    static const QString* const moduleTag = ORVATree::constString("module");
    static const QString* const widgetTag = ORVATree::constString("widget");
    using CreateFunction = QWidget* (*)(void* module, const char* widgetName, QWidget* parent);

    ORVAModule* module = _module;
    if (ORVATree* name = constFindLocal(moduleTag)) {
        module = _module->module(name->getValue());
        if (!module) {
            orvaSemanticError(name) << "module not found";
        }
    }
    ORVATree* const widgetName = constFindLocal(widgetTag);
    if (!module || !widgetName || widgetName->getValue().isEmpty()) {
        return nullptr;
    }
    const QString libraryName = module->libraryName();
    if (libraryName.isEmpty()) {
        orvaSemanticError(_tree) << "module is not in a C++ library";
        return nullptr;
    }
    QLibrary library(orvaPrefs->findLibrary(libraryName));
    if (!library.load()) {
        (orvaSemanticError(_tree) << "library could not be loaded: ").escaped(libraryName);
        return nullptr;
    }
    const auto create = reinterpret_cast<CreateFunction>(library.resolve("createCustomWidget"));
    if (!create) {
        orvaSemanticError(_tree) << "could not resolve symbol: createCustomWidget";
        return nullptr;
    }
    return create(module->internalModule(), widgetName->getValue().toLatin1().constData(), parent);
}

#include "moc_ORVACustomControl.cpp"
