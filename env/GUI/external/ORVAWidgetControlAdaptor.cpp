/*
 * Gives plug-in controls their view of the panel: the tags of their definition, the module's
 * fields, the style and the message output. Apart from the static helpers, nearly everything goes
 * through _widgetControl, which the constructor of ORVAExternalWidgetControl sets, so an adaptor
 * must not call these methods from its own constructor. Lookups that fail return null, an empty
 * string or the caller's default. The named field accessors that go through field() also report an
 * unknown name, while those for pointers use silentField() and say nothing.
 */
#include "ORVAWidgetControlAdaptor.h"

#include "ORVAExternalWidgetControl.h"
#include "ORVAExternalWidgetFieldListener.h"
#include "ORVAInventorModule.h"
#include "ORVAKXBaseField.h"
#include "ORVAMessage.h"
#include "ORVASoNodeField.h"
#include "ORVAWidgetControlFactory.h"

namespace {

/// Fields of derived classes hold values of a kind that plug-ins don't know.
template <class Field> bool isExactly(const ORVAField* field)
{
    // The comparison demands the very class, where qobject_cast would also accept derived ones. A
    // derived class without Q_OBJECT shares its base's meta object and would still pass.
    return field && field->metaObject() == &Field::staticMetaObject;
}

} // namespace

ORVAWidgetControlAdaptor::ORVAWidgetControlAdaptor() = default;

ORVAWidgetControlAdaptor::~ORVAWidgetControlAdaptor() = default;

// Empty, so that an adaptor whose widget holds no further controls needs no override;
// ORVAExternalWidgetControl::setupChildren calls it.
void ORVAWidgetControlAdaptor::createChildren() {}

void ORVAWidgetControlAdaptor::styleChanged() {}

void ORVAWidgetControlAdaptor::addWidgetControlCreator(const QString& tagName, ORVAWidgetControlCreatorBase* creator)
{
    ORVAWidgetControlFactory::addWidgetControlCreator(tagName, creator);
}

ORVAWidgetControl* ORVAWidgetControlAdaptor::createWidgetControlForAdaptor(ORVAWidgetControlAdaptor* adaptor)
{
    // The new control becomes the adaptor's QObject parent, so deleting the control deletes the
    // adaptor too.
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
    // With three children, indices 0 to 2 give a node; -1, 3 or a null tree give null.
    return tree && index >= 0 && index < tree->count() ? tree->getChild(index) : nullptr;
}

ORVATree* ORVAWidgetControlAdaptor::findTree(ORVATree* tree, const QString& name) const
{
    // The control's own root takes the same path as null, so passing tree() and passing nullptr
    // find the same node.
    return tree && tree != this->tree() ? tree->findLocalNoCase(name) : _widgetControl->findLocalNoCase(name);
}

QString ORVAWidgetControlAdaptor::findValue(const QString& name, const QString& defaultValue) const
{
    ORVATree* found = findTree(nullptr, name);
    // The default stands in for a missing tag only; a tag that is there with an empty value
    // returns that empty value.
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
    // Only a value from the definition is scaled. The default comes back as given: 10 stays 10 at
    // any scale factor.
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
    // A control without a module is not an error of the definition, so the caller gets null
    // without a message.
    if (!found && _widgetControl->module()) {
        printError(QString::fromLatin1(caller) + QStringLiteral(" called on unknown field ") + name.toHtmlEscaped());
    }
    return found;
}

QString ORVAWidgetControlAdaptor::fieldStringValue(const QString& name)
{
    ORVAField* found = field(name, "fieldStringValue");
    // An empty string can mean an empty field or an unknown one; only the message tells them
    // apart.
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
        asUser(found)->setStringValue(value);
    }
}

void ORVAWidgetControlAdaptor::addFieldListener(const QString& name, const char* slot)
{
    if (ORVAField* found = field(name, "addFieldListener")) {
        // The adaptor is both parent and receiver, so the listener lives as long as the adaptor
        // does. Each call adds another listener: naming the same field and slot twice runs the
        // slot twice per change.
        new ORVAExternalWidgetFieldListener(this, found, this, slot);
    }
}

void* ORVAWidgetControlAdaptor::kxModulePtr(const QString& name)
{
    ORVAModule* module = _widgetControl->module();
    // qobject_cast passes null through, so a missing module, an unknown name and a module of
    // another type all end in null.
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
    ORVAField* found = silentField(name);
    // The static_cast relies on isExactly, which has also ruled out null by then.
    return isExactly<ORVAKXBaseField>(found) ? static_cast<ORVAKXBaseField*>(found)->value() : nullptr;
}

SoNode* ORVAWidgetControlAdaptor::fieldSoNodeValue(const QString& name)
{
    ORVAField* found = silentField(name);
    return isExactly<ORVASoNodeField>(found) ? static_cast<ORVASoNodeField*>(found)->value() : nullptr;
}

// --- style -----------------------------------------------------------------------------------------------------------

/// The control gets its style only after its widget was made.
ORVAStyle* ORVAWidgetControlAdaptor::style() const
{
    ORVAStyle* own = _widgetControl->style();
    return own ? own : ORVAStyle::top();
}

QPalette ORVAWidgetControlAdaptor::defaultPalette() const
{
    // The style is looked up on each call and not kept, so a call during createWidget may answer
    // from the top style and a later one from the control's own.
    return style()->defaultPalette();
}

QPalette ORVAWidgetControlAdaptor::boxPalette() const
{
    return style()->boxPalette();
}

QPalette ORVAWidgetControlAdaptor::tabPalette() const
{
    return style()->tabPalette();
}

QFont ORVAWidgetControlAdaptor::titleFont() const
{
    // The scale factor is read from the control at each call, so a font fetched earlier does not
    // follow a later change of it.
    return style()->titleFont(_widgetControl->scaleFactor());
}

QFont ORVAWidgetControlAdaptor::editFont(float) const
{
    return style()->editFont(_widgetControl->scaleFactor());
}

QFont ORVAWidgetControlAdaptor::tabFont(float) const
{
    return style()->tabFont(_widgetControl->scaleFactor());
}

QFont ORVAWidgetControlAdaptor::boxFont(float) const
{
    return style()->boxFont(_widgetControl->scaleFactor());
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
    // The message is attached to a node of the definition; without one the text is dropped.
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
