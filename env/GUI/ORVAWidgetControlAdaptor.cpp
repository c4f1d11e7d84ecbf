#include "ORVAWidgetControlAdaptor.h"

#include "ORVAExternalWidgetControl.h"
#include "ORVAExternalWidgetFieldListener.h"
#include "ORVAInventorModule.h"
#include "ORVAKXBaseField.h"
#include "ORVAMessage.h"
#include "ORVASoNodeField.h"
#include "ORVAWidgetControlFactory.h"

ORVAWidgetControlAdaptor::ORVAWidgetControlAdaptor() = default;

ORVAWidgetControlAdaptor::~ORVAWidgetControlAdaptor() = default;

void ORVAWidgetControlAdaptor::createChildren() {}

void ORVAWidgetControlAdaptor::styleChanged() {}

void ORVAWidgetControlAdaptor::addWidgetControlCreator(const QString& tagName, ORVAWidgetControlCreatorBase* creator)
{
    ORVAWidgetControlFactory::addWidgetControlCreator(tagName, creator);
}

ORVAWidgetControl* ORVAWidgetControlAdaptor::createWidgetControlForAdaptor(ORVAWidgetControlAdaptor* adaptor)
{
    return new ORVAExternalWidgetControl(adaptor);
}

// --- definition ------------------------------------------------------------------------------------------------------

ORVATree* ORVAWidgetControlAdaptor::tree() const
{
    return _widgetControl->tree();
}

QString ORVAWidgetControlAdaptor::treeValue() const
{
    return treeValue(tree());
}

QString ORVAWidgetControlAdaptor::treeName(ORVATree* tree)
{
    return tree ? tree->getName() : QString();
}

QString ORVAWidgetControlAdaptor::treeValue(ORVATree* tree)
{
    return tree ? tree->getValue() : QString();
}

int ORVAWidgetControlAdaptor::treeCount(ORVATree* tree)
{
    return tree ? tree->count() : 0;
}

ORVATree* ORVAWidgetControlAdaptor::treeChild(ORVATree* tree, int index)
{
    return tree && index >= 0 && index < tree->count() ? tree->getChild(index) : nullptr;
}

ORVATree* ORVAWidgetControlAdaptor::findTree(ORVATree* tree, const QString& name) const
{
    return tree && tree != this->tree() ? tree->findLocalNoCase(name) : _widgetControl->findLocalNoCase(name);
}

QString ORVAWidgetControlAdaptor::findValue(const QString& name, const QString& defaultValue) const
{
    ORVATree* found = findTree(nullptr, name);
    return found ? found->getValue() : defaultValue;
}

int ORVAWidgetControlAdaptor::findIntValue(const QString& name, int defaultValue) const
{
    ORVATree* found = findTree(nullptr, name);
    return found ? found->intValue() : defaultValue;
}

int ORVAWidgetControlAdaptor::findScaledIntValue(const QString& name, int defaultValue) const
{
    ORVATree* found = findTree(nullptr, name);
    return found ? found->scaledIntValue(_widgetControl->scaleFactor()) : defaultValue;
}

float ORVAWidgetControlAdaptor::findFloatValue(const QString& name, float defaultValue) const
{
    ORVATree* found = findTree(nullptr, name);
    return found ? found->floatValue() : defaultValue;
}

// --- module and fields -----------------------------------------------------------------------------------------------

ORVAField* ORVAWidgetControlAdaptor::silentField(const QString& name)
{
    ORVAModule* module = _widgetControl->module();
    return module ? module->lookupField(name) : nullptr;
}

ORVAField* ORVAWidgetControlAdaptor::field(const QString& name, const char* caller)
{
    ORVAField* found = silentField(name);
    if (!found && _widgetControl->module()) {
        printError(QString::fromLatin1(caller) + QStringLiteral(" called on unknown field ") + name);
    }
    return found;
}

QString ORVAWidgetControlAdaptor::fieldStringValue(const QString& name)
{
    ORVAField* found = field(name, "fieldStringValue");
    return found ? found->stringValue() : QString();
}

QString ORVAWidgetControlAdaptor::fieldType(const QString& name)
{
    ORVAField* found = field(name, "fieldType");
    return found ? found->shortClassName() : QString();
}

void ORVAWidgetControlAdaptor::setFieldStringValue(const QString& name, const QString& value)
{
    if (ORVAField* found = field(name, "setFieldStringValue")) {
        found->setChangedFromGUI();
        found->setStringValue(value);
    }
}

void ORVAWidgetControlAdaptor::addFieldListener(const QString& name, const char* slot)
{
    if (ORVAField* found = field(name, "addFieldListener")) {
        new ORVAExternalWidgetFieldListener(this, found, this, slot);
    }
}

void* ORVAWidgetControlAdaptor::kxModulePtr(const QString& name)
{
    ORVAModule* module = _widgetControl->module();
    auto* found = qobject_cast<ORVAKXModule*>(module ? module->module(name) : nullptr);
    return found ? found->kernelModule() : nullptr;
}

void* ORVAWidgetControlAdaptor::inventorModulePtr(const QString& name)
{
    ORVAModule* module = _widgetControl->module();
    auto* found = qobject_cast<ORVAInventorModule*>(module ? module->module(name) : nullptr);
    return found ? found->internalModule() : nullptr;
}

void* ORVAWidgetControlAdaptor::fieldKXBaseValue(const QString& name)
{
    auto* found = qobject_cast<ORVAKXBaseField*>(silentField(name));
    return found ? found->value() : nullptr;
}

SoNode* ORVAWidgetControlAdaptor::fieldSoNodeValue(const QString& name)
{
    auto* found = qobject_cast<ORVASoNodeField*>(silentField(name));
    return found ? found->value() : nullptr;
}

// --- style -----------------------------------------------------------------------------------------------------------

QPalette ORVAWidgetControlAdaptor::defaultPalette() const
{
    return _widgetControl->style()->defaultPalette();
}

QPalette ORVAWidgetControlAdaptor::boxPalette() const
{
    return _widgetControl->style()->boxPalette();
}

QPalette ORVAWidgetControlAdaptor::tabPalette() const
{
    return _widgetControl->style()->tabPalette();
}

QFont ORVAWidgetControlAdaptor::titleFont() const
{
    return _widgetControl->style()->titleFont(_widgetControl->scaleFactor());
}

QFont ORVAWidgetControlAdaptor::editFont(float) const
{
    return _widgetControl->style()->editFont(_widgetControl->scaleFactor());
}

QFont ORVAWidgetControlAdaptor::tabFont(float) const
{
    return _widgetControl->style()->tabFont(_widgetControl->scaleFactor());
}

QFont ORVAWidgetControlAdaptor::boxFont(float) const
{
    return _widgetControl->style()->boxFont(_widgetControl->scaleFactor());
}

// --- messages --------------------------------------------------------------------------------------------------------

void ORVAWidgetControlAdaptor::printError(const QString& text) const
{
    printError(text, tree());
}

void ORVAWidgetControlAdaptor::printError(const QString& text, const QString&) const
{
    printError(text, tree());
}

void ORVAWidgetControlAdaptor::printError(const QString& text, ORVATree* tree)
{
    if (tree) {
        orvaSemanticError(tree) << text;
    }
}

void ORVAWidgetControlAdaptor::printWarning(const QString& text) const
{
    printWarning(text, tree());
}

void ORVAWidgetControlAdaptor::printWarning(const QString& text, const QString&) const
{
    printWarning(text, tree());
}

void ORVAWidgetControlAdaptor::printWarning(const QString& text, ORVATree* tree)
{
    if (tree) {
        orvaSemanticWarning(tree) << text;
    }
}

#include "moc_ORVAWidgetControlAdaptor.cpp"
