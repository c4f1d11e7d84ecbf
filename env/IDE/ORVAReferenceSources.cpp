/*
 * Supplies the help pages with content through functions that orvaInstallReferenceSources() hands
 * over. One creates a module in a temporary network and describes its fields, section by section.
 * The other walks the Qt meta objects of the scriptable classes and writes a page of HTML for
 * each, plus a tree of them. The map of classes is built first and passed down to the helpers,
 * since it decides which type names become links and which classes count as subclasses.
 */
#include "ORVAReferenceSources.h"

#include "ORVAEnumField.h"
#include "ORVAExternalWidgetControl.h"
#include "ORVAFieldFactory.h"
#include "ORVAGlobalScriptPrivate.h"
#include "ORVAHelpHtml.h"
#include "ORVAInventorModule.h"
#include "ORVAMinMaxValidator.h"
#include "ORVAModule.h"
#include "ORVAModuleDescription.h"
#include "ORVAModuleGroup.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVAScriptContextFactory.h"
#include "ORVAScriptListViewItemWrapper.h"
#include "ORVAScriptMenu.h"
#include "ORVATriggerField.h"
#include "ORVAUndoManager.h"
#include "ScriptClass.h"

#include <QMetaEnum>

namespace {

// --- modules ---------------------------------------------------------------------------------------------------------

using Section = ORVAModuleDescription::Section;

/// Of the fields that scene nodes have from the environment or from SoSeparator.
QString commentOfNodeField(const QString& name)
{
    static const QMap<QString, const char*> comments{
        {QStringLiteral("self"), "The node itself, for a group or a viewer."},
        {QStringLiteral("child"), "A node below this one. With each connection another such input appears."},
        {QStringLiteral("renderCaching"), "Whether OpenGL's commands for what is below are kept and repeated."},
        {QStringLiteral("boundingBoxCaching"), "Whether the box around what is below is kept."},
        {QStringLiteral("renderCulling"), "Whether drawing is skipped while that box is out of sight."},
        {QStringLiteral("pickCulling"), "Whether picking is skipped when the ray misses that box."}};
    // For an unknown name the map gives a null pointer, which becomes an empty text.
    return QLatin1String(comments.value(name));
}

ORVAModuleDescription::Field describe(ORVAField* field, Section section)
{
    ORVAModuleDescription::Field result;
    result.name = field->getName();
    result.section = section;
    result.type = field->getType();
    result.comment = field->comment();
    // A comment from the module's own definition goes first; the general ones fill the gaps of
    // scene nodes.
    if (result.comment.isEmpty() && qobject_cast<ORVAInventorModule*>(field->owner())) {
        result.comment = commentOfNodeField(result.name);
    }
    // Inputs and outputs get no value, nor do parameters that are not stored, are secret or are
    // triggers. They are still listed with type and comment. As the module is new, the value is
    // the one it starts with.
    if (section == Section::Parameters && field->needsToBeStored() && !field->isSecret() &&
        !qobject_cast<ORVATriggerField*>(field)) {
        result.value = field->stringValue();
    }
    if (auto* enumeration = qobject_cast<ORVAEnumField*>(field)) {
        for (const QString& item : enumeration->items()) {
            result.items.emplace_back(item, QString());
        }
    }
    return result;
}

ORVAModuleDescription::Fields fieldsOfNewModule(const QString& type)
{
    // The network ends with this function, so the result takes over texts and no pointers to
    // fields.
    ORVANetwork network;
    ORVAModule* const module = network.createModule(type);
    // A type that cannot be created gives an empty list.
    if (!module || !module->isValid()) {
        return {};
    }
    // The order here is the order of the fields in the result.
    const std::pair<Section, const ORVAFieldList&> sections[] = {
        {Section::Inputs, module->inputFields()},
        {Section::Outputs, module->outputFields()},
        {Section::Parameters, module->parameterFields()}};
    ORVAModuleDescription::Fields result;
    for (const auto& [section, fields] : sections) {
        for (ORVAField* field : fields) {
            // The instance name belongs to the single instance and tells nothing about the type.
            if (field != module->instanceNameField()) {
                result.push_back(describe(field, section));
            }
        }
    }
    return result;
}

// --- classes ---------------------------------------------------------------------------------------------------------

/// By the names that scripts' authors know.
using Classes = QMap<QString, const QMetaObject*>;

// Both the keys of Classes and the names looked up in it must go through this function, or links
// and subclasses are not found.
QString shownName(const char* className)
{
    return orvaPrefs->getFakedScriptClassName(QLatin1String(className));
}

// Ends the walks up the base classes: "ORVAField" passes, "QObject" and a null pointer do not.
bool isOurs(const QMetaObject* type)
{
    return type && qstrncmp(type->className(), "ORVA", 4) == 0;
}

Classes scriptableClasses()
{
    // Scripts get these from the slots of others.
    const QList<const QMetaObject*> reached{
        &ORVAExternalWidgetControl::staticMetaObject,
        &ORVAGlobalScriptPrivate::staticMetaObject,
        &ORVAMinMaxValidator::staticMetaObject,
        &ORVAModuleGroup::staticMetaObject,
        &ORVAScriptMenu::staticMetaObject,
        &ORVAScriptListViewItemWrapper::staticMetaObject,
        &ORVAUndoManager::staticMetaObject};
    Classes classes;
    for (const QMetaObject* type : ORVAScriptContextFactory::scriptableMetaObjects() + reached) {
        // Adds the class and its bases up to the first foreign one. A base shared by several
        // classes comes by more than once and then replaces its own entry.
        for (; isOurs(type); type = type->superClass()) {
            classes.insert(shownName(type->className()), type);
        }
    }
    return classes;
}

QString linkTo(const QString& name)
{
    return orvaHtmlLink(ORVAReference::classFile(name), name);
}

/// A C++ type in the words of scripts.
QString typeText(const QByteArray& type, const Classes& classes)
{
    static const QHash<QByteArray, const char*> words{
        {"void", ""},
        {"QString", "string"},
        {"QByteArray", "bytes"},
        {"double", "number"},
        {"float", "number"},
        {"uint", "int"},
        {"qlonglong", "int"},
        {"qulonglong", "int"},
        {"QVariant", "any"},
        {"QStringList", "list of string"},
        {"QVariantList", "list"},
        {"QVariantMap", "map"},
        {"QMap<QString,QVariant>", "map"},
        {"QObject*", "object"},
        {"ORVAModuleList", "list of modules"}};
    // The pointer is tested, not the text: "void" has an empty word that must be returned, while
    // an unknown type gives null and goes on below.
    if (const char* word = words.value(type)) {
        return QLatin1String(word);
    }
    if (type.startsWith("QList<")) {
        // Takes off "QList<" and the closing bracket, then translates the rest:
        // "QList<QList<double> >" becomes "list of list of number". The trimming removes the blank
        // between the two brackets, without which the inner type would not end in one.
        return QLatin1String("list of ") + typeText(type.mid(6).chopped(1).trimmed(), classes);
    }
    const QByteArray className = type.endsWith('*') ? type.chopped(1) : type;
    // Items of list views are shown under the name of their wrapper, the class that has a page.
    const QString name = className == ORVAScriptListViewItemWrapper::itemClass
                             ? shownName(ORVAScriptListViewItemWrapper::staticMetaObject.className())
                             : shownName(className.constData());
    // Names without a page are escaped, since those of templates contain angle brackets.
    return classes.contains(name) ? linkTo(name) : name.toHtmlEscaped();
}

// A method is listed when it is public and its parameter types are known. The result must be known
// too, unless there is none. A void* is turned down in either place.
bool isCallable(const QMetaMethod& method)
{
    const ScriptMethod types(method);
    const auto isPassable = [](const ScriptType& type) { return type.isKnown() && type.name() != "void*"; };
    return method.access() == QMetaMethod::Public &&
           std::all_of(types.parameters.begin(), types.parameters.end(), isPassable) &&
           (types.result.isVoid() || isPassable(types.result));
}

QString callText(const QMetaMethod& method, const Classes& classes)
{
    QStringList parameters;
    for (int i = 0; i < method.parameterCount(); ++i) {
        const QString name = QString::fromLatin1(method.parameterNames()[i]);
        const QString type = orvaHtmlNote(typeText(method.parameterTypes()[i], classes));
        // A parameter declared without a name has an empty one in the meta object; then its type
        // stands alone.
        parameters += name.isEmpty() ? type : name + QLatin1String(": ") + type;
    }
    return QStringLiteral("%1(%2)").arg(
        orvaHtmlName(QString::fromLatin1(method.name())), parameters.join(QLatin1String(", ")));
}

QString methodTables(const QMetaObject* type, const Classes& classes)
{
    std::vector<QMetaMethod> methods;
    // Starting at the offset leaves out inherited methods; the page links to the bases instead.
    for (int i = type->methodOffset(); i < type->methodCount(); ++i) {
        if (isCallable(type->method(i))) {
            methods.push_back(type->method(i));
        }
    }
    // Qt lists a method with default arguments once for each number of arguments it can be called
    // with. Sorting by name and then by count puts these together, the shortest call first, and
    // equal ones keep the order of their declaration.
    std::stable_sort(methods.begin(), methods.end(), [](const QMetaMethod& left, const QMetaMethod& right) {
        return std::pair(left.name().toLower(), left.parameterCount()) <
               std::pair(right.name().toLower(), right.parameterCount());
    });
    ORVAHelpTable calls{{"Call", 72}, {"Result", 28}};
    ORVAHelpTable events{{"Signal", 100}};
    for (const QMetaMethod& method : methods) {
        if (method.methodType() == QMetaMethod::Signal) {
            events.addRow({callText(method, classes)});
        } else {
            calls.addRow({callText(method, classes), typeText(method.typeName(), classes)});
        }
    }
    return calls.toHtml(QStringLiteral("Methods")) + events.toHtml(QStringLiteral("Signals"));
}

// Finds direct subclasses only, in the order of their shown names, as the map is sorted by them.
QStringList subclassesOf(const QMetaObject* type, const Classes& classes)
{
    QStringList names;
    for (auto other = classes.begin(); other != classes.end(); ++other) {
        if ((*other)->superClass() == type) {
            names += other.key();
        }
    }
    return names;
}

QString classPage(const QMetaObject* type, const Classes& classes)
{
    QStringList bases;
    // Declared outside the loop because its last value is needed: the first class that is not
    // ours, whose help is linked as the last base. A type passed here must therefore have such an
    // ancestor, as those derived from QObject do.
    const QMetaObject* base = type->superClass();
    for (; isOurs(base); base = base->superClass()) {
        bases += linkTo(shownName(base->className()));
    }
    const QString toolkitClass = QLatin1String(base->className());
    bases += orvaHtmlLink(orvaPrefs->getScriptingHelpURL(toolkitClass), toolkitClass);
    QStringList subclasses = subclassesOf(type, classes);
    std::transform(subclasses.begin(), subclasses.end(), subclasses.begin(), linkTo);

    ORVAHelpTable properties{{"Name", 36}, {"Type", 36}, {"Access", 28}};
    for (int i = type->propertyOffset(); i < type->propertyCount(); ++i) {
        const QMetaProperty property = type->property(i);
        properties.addRow(
            {orvaHtmlName(QLatin1String(property.name())), typeText(property.typeName(), classes),
             property.isWritable() ? QStringLiteral("read and write") : QStringLiteral("read")});
    }
    ORVAHelpTable constants{{"Name", 36}, {"Type", 36}, {"Value", 28}};
    for (int i = type->enumeratorOffset(); i < type->enumeratorCount(); ++i) {
        const QMetaEnum keys = type->enumerator(i);
        // One row for each key, with the enumeration's name as its type.
        for (int k = 0; k < keys.keyCount(); ++k) {
            constants.addRow(
                {orvaHtmlName(QLatin1String(keys.key(k))), QLatin1String(keys.name()), QString::number(keys.value(k))});
        }
    }
    return orvaHtmlListing("Has also all members of", bases) + orvaHtmlListing("Special kinds", subclasses) +
           properties.toHtml(QStringLiteral("Properties")) + methodTables(type, classes) +
           constants.toHtml(QStringLiteral("Constants"));
}

/// The classes with those derived from them.
QString classTree(const QStringList& names, const Classes& classes)
{
    QString html;
    for (const QString& name : names) {
        // Calls itself for the subclasses and ends at a class without any. Both texts go into one
        // arg() call, so a percent sign in the first is not taken for a place to fill. The names
        // must be keys of the map.
        html += QStringLiteral("<li>%1%2</li>\n")
                    .arg(linkTo(name), classTree(subclassesOf(classes[name], classes), classes));
    }
    // Without this test a class without subclasses would get an empty list below it.
    return html.isEmpty() ? html : QStringLiteral("<ul>\n%1</ul>").arg(html);
}

ORVAReference::ClassPages classPages()
{
    const Classes classes = scriptableClasses();
    ORVAReference::ClassPages pages;
    QStringList roots;
    for (auto type = classes.begin(); type != classes.end(); ++type) {
        pages.insert(type.key(), classPage(*type, classes));
        // A class is a root when its direct base is foreign. scriptableClasses() adds our bases
        // too, so any other class has its base in the map and is reached from there.
        if (!isOurs((*type)->superClass())) {
            roots += type.key();
        }
    }
    // The empty name stands for the page with the tree.
    pages.insert(QString(), classTree(roots, classes));
    return pages;
}

} // namespace

// The two functions are handed over to be called by their receivers, while the names of the field
// types are asked for right here.
void orvaInstallReferenceSources()
{
    ORVAModuleDescription::setProbe(fieldsOfNewModule);
    ORVAReference::setClassPageSource(classPages);
    ORVAReference::setFieldTypes(ORVAFieldFactory::typeNames());
}
