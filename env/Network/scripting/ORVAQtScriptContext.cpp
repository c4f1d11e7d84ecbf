/*
 * Runs the functions of a module as slots of C++ objects instead of interpreting text.
 * createCommandHandler() gets such an object from the factory, sets its properties and adds it to
 * `_handlers`. Calls, signal connections and variables then all go through findNamedObject(),
 * which splits a dotted path into an object and the name of its slot or property. clear() empties
 * the list, after which no path leads to an object until new handlers are created.
 */
#include "ORVAQtScriptContext.h"

#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAQtCommandHandler.h"
#include "ORVAQtCommandHandlerFactory.h"
#include "ORVAScriptContext.h"
#include "ScriptClass.h"

#include <QMetaMethod>
#include <QMetaProperty>

namespace {

const char* const qtContextClass = "ORVAQtScriptContext";

/// The first slot whose signature begins with the name; a complete signature is found exactly.
QMetaMethod findSlot(const QObject* object, const QString& name)
{
    // Normalizing removes needless blanks, so "select( int )" finds "select(int)". A bare "select"
    // takes the first match, which may be an overload or a longer name such as "selectAll()".
    // Methods of base classes come first.
    const QByteArray begin = QMetaObject::normalizedSignature(name.toLatin1().constData());
    const QMetaObject* const meta = object->metaObject();
    for (int i = 0; i < meta->methodCount(); ++i) {
        const QMetaMethod method = meta->method(i);
        if (method.methodType() == QMetaMethod::Slot && method.methodSignature().startsWith(begin)) {
            return method;
        }
    }
    return {};
}

// Applies `list` to the object and then to its named descendants, extending the path: "panel" and
// its child "list" give "panel.x" and "panel.list.x". An unnamed child is skipped with all below
// it, since no path could reach it.
template <class List> void walkHandler(const QObject* object, const QString& prefix, QStringList& result, List list)
{
    list(object, prefix, result);
    for (const QObject* child : object->children()) {
        if (!child->objectName().isEmpty()) {
            const QString name =
                prefix.isEmpty() ? child->objectName() : prefix + QLatin1Char('.') + child->objectName();
            walkHandler(child, name, result, list);
        }
    }
}

void listSlots(const QObject* object, const QString& prefix, QStringList& result)
{
    const QMetaObject* const meta = object->metaObject();
    for (int i = 0; i < meta->methodCount(); ++i) {
        if (meta->method(i).methodType() == QMetaMethod::Slot) {
            result += prefix + QLatin1Char('.') + QString::fromLatin1(meta->method(i).methodSignature());
        }
    }
}

void listProperties(const QObject* object, const QString& prefix, QStringList& result)
{
    const QMetaObject* const meta = object->metaObject();
    for (int i = 0; i < meta->propertyCount(); ++i) {
        result += prefix + QLatin1Char('.') + QString::fromLatin1(meta->property(i).name());
    }
}

} // namespace

ORVAQtScriptContext::ORVAQtScriptContext(
    QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
    const QStringList& importPaths)
    : ORVAAbstractScriptContext(parent, globalObjects, wrapperFactory, importPaths)
{
}

ORVAQtScriptContext::~ORVAQtScriptContext()
{
    clear();
}

void ORVAQtScriptContext::clear()
{
    // The list is emptied before the handlers are touched, so lookups find none of them from here
    // on, although the objects live until the event loop deletes them.
    const auto handlers = std::exchange(_handlers, {});
    for (const auto& handler : handlers) {
        if (handler) {
            // One of its slots may be running.
            handler->blockSignals(true);
            handler->deleteLater();
        }
    }
}

// There is no script text in this language, so neither this nor evaluateFile() runs anything.
QVariant ORVAQtScriptContext::evaluate(const QString&, const QString&, int)
{
    return {};
}

bool ORVAQtScriptContext::evaluateFile(const QString&)
{
    return false;
}

// For "panel.list.select", `rest` becomes "select"; "panel" is sought among the handlers and
// "list" among its direct children. A single part such as "select" names no object and gives null,
// though `rest` is set. Empty parts are dropped, so "panel..select" equals "panel.select".
QObject* ORVAQtScriptContext::findNamedObject(const QString& path, QString& rest) const
{
    QStringList parts = path.split(QLatin1Char('.'), Qt::SkipEmptyParts);
    if (parts.isEmpty()) {
        return nullptr;
    }
    rest = parts.takeLast();
    QObject* object = nullptr;
    for (const QString& part : qAsConst(parts)) {
        if (object) {
            object = object->findChild<QObject*>(part, Qt::FindDirectChildrenOnly);
        } else {
            // A handler may have been deleted with the module, which leaves a null pointer in the
            // list. Of two handlers with the same name, the older one is found.
            const auto found = std::find_if(_handlers.begin(), _handlers.end(), [&part](const auto& handler) {
                return handler && handler->objectName() == part;
            });
            object = found == _handlers.end() ? nullptr : found->data();
        }
        if (!object) {
            return nullptr;
        }
    }
    return object;
}

QVariant ORVAQtScriptContext::call(const QString& function, const QList<QVariant>& arguments)
{
    QString name;
    QObject* const object = findNamedObject(function, name);
    const QMetaMethod slot = object ? findSlot(object, name) : QMetaMethod();
    // An unknown object or slot is passed over without a message; hasFunction() tells beforehand
    // whether there is one.
    if (!slot.isValid()) {
        return {};
    }
    const ScriptMethod method(slot);
    const int count = int(method.parameters.size());
    std::vector<ScriptArgument> values(static_cast<size_t>(count));
    // The slot decides how many values are passed: arguments beyond its parameters are ignored. A
    // missing one is an error unless its type is listed here, so a slot with a QString can't be
    // called without arguments.
    for (int i = 0; i < count; ++i) {
        // Commands call without arguments; slots for an int or any value then get 0 and nothing.
        const ScriptType& type = method.parameters[size_t(i)];
        const bool isGiven = i < arguments.size() || type.name() == "int" || type.name() == "QVariant";
        if (!isGiven ||
            type.convert(arguments.value(i, type.name() == "int" ? QVariant(0) : QVariant()), values[size_t(i)]) < 0) {
            orvaError(qtContextClass)
                .escaped(QStringLiteral("%1 can't be called with these arguments: %2")
                             .arg(function, ORVAScriptContext::valueToString(arguments)));
            return {};
        }
    }
    QVariant result;
    const QString error = ScriptClass::invoke(object, method, values.data(), count, result);
    if (!error.isEmpty()) {
        orvaError(qtContextClass).escaped(function + QStringLiteral(": ") + error);
    }
    return {};
}

bool ORVAQtScriptContext::addSignalHandler(QObject* sender, const char* signal, const QString& function)
{
    QString name;
    QObject* const object = findNamedObject(function, name);
    if (!object) {
        orvaError(qtContextClass) << "CommandHandler for " << function.toHtmlEscaped() << " not found";
        return false;
    }
    const QMetaMethod slot = findSlot(object, name);
    // String-based connect() expects the code that SLOT() puts in front, '1'; `signal` already has
    // its own. The full signature of the slot found is used, so `function` may give just the
    // slot's name.
    if (!slot.isValid() || !connect(sender, signal, object, ('1' + slot.methodSignature()).constData())) {
        orvaError(qtContextClass) << "Slot " << name.toHtmlEscaped() << " not found in CommandHandler "
                                  << object->objectName() << ":" << object->metaObject()->className();
        return false;
    }
    return true;
}

QVariant ORVAQtScriptContext::variable(const QString& name)
{
    QString property;
    const QObject* const object = findNamedObject(name, property);
    return object ? object->property(property.toLatin1().constData()) : QVariant();
}

// False also when the object exists but its class declares no such property, since setProperty()
// then returns false.
bool ORVAQtScriptContext::setVariable(const QString& name, const QVariant& value)
{
    QString property;
    QObject* const object = findNamedObject(name, property);
    return object && object->setProperty(property.toLatin1().constData(), value);
}

// Slots are listed with their full signatures, properties by name, each behind the path of its
// object. The other valid types give an empty list.
QStringList ORVAQtScriptContext::introspection(const QString&, ObjectType type)
{
    QStringList result;
    for (const auto& handler : qAsConst(_handlers)) {
        if (type < ClassNames || type > CallSignatures) {
            orvaError(qtContextClass) << "introspection() unexpected type: " << static_cast<int>(type);
        } else if (handler && type == FunctionNames) {
            walkHandler(handler, handler->objectName(), result, listSlots);
        } else if (handler && type == VariableNames) {
            walkHandler(handler, handler->objectName(), result, listProperties);
        }
    }
    return result;
}

bool ORVAQtScriptContext::hasFunction(const QString& function)
{
    QString name;
    const QObject* const object = findNamedObject(function, name);
    return object && findSlot(object, name).isValid();
}

bool ORVAQtScriptContext::isRunning()
{
    return false;
}

bool ORVAQtScriptContext::supports(const QString& extension)
{
    return extension == language();
}

QString ORVAQtScriptContext::language()
{
    return QStringLiteral("qt");
}

bool ORVAQtScriptContext::createCommandHandler(
    const QString& className, const QString& name, const QMap<QString, QString>& properties)
{
    ORVAQtCommandHandlerFactory* const factory = ORVAQtCommandHandlerFactory::self();
    auto* const handler =
        factory ? factory->createCommandHandler(className, qobject_cast<ORVAModule*>(owner())) : nullptr;
    // Without a factory, or with a class it doesn't know, nothing is added to the list.
    if (!handler) {
        return false;
    }
    if (!name.isEmpty()) {
        handler->setObjectName(name);
    }
    // The values are strings, which setProperty() converts to the type of the property. One that
    // is refused is logged, but the handler is still kept and the remaining properties are set.
    for (auto property = properties.begin(); property != properties.end(); ++property) {
        if (!handler->setProperty(property.key().toLatin1().constData(), property.value())) {
            orvaError(qtContextClass) << "CommandHandler " << name.toHtmlEscaped() << " does not take property "
                                      << property.key();
        }
    }
    _handlers.append(handler);
    return true;
}

QObject* ORVAQtScriptContext::commandHandler(const QString& name)
{
    QString rest;
    // findNamedObject() cuts off the last part of a path, so one is added for it to cut:
    // "panel.dummy" gives the object "panel". Nested names such as "panel.list" work too, and an
    // empty name gives null.
    return findNamedObject(name + QStringLiteral(".dummy"), rest);
}

#include "moc_ORVAQtScriptContext.cpp"
