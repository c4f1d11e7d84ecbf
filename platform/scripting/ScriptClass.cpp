#include "ScriptClass.h"

#include <algorithm>
#include <exception>
#include <pthread.h>
#include <QObject>
#include <QVarLengthArray>

namespace {

/// For scripts that recurse through objects; the languages themselves need some to report it.
constexpr quintptr stackReserve = 2u << 20;

struct Callbacks
{
    ScriptClass::Wrap wrap = nullptr;
    ScriptClass::Notify referenced = nullptr;
    ScriptClass::Notify dereferenced = nullptr;
};
Callbacks _callbacks;

/// All classes that were seen, by name.
QHash<QByteArray, const QMetaObject*>& knownClasses()
{
    static QHash<QByteArray, const QMetaObject*> classes = {{"Qt", qt_getEnumMetaObject(Qt::AlignLeft)}};
    return classes;
}

QString typeForAuthors(const QVariant& value)
{
    switch (value.userType()) {
    case QMetaType::UnknownType:
    case QMetaType::Nullptr:
        return QStringLiteral("nothing");
    case QMetaType::Bool:
        return QStringLiteral("bool");
    case QMetaType::Int:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return QStringLiteral("int");
    case QMetaType::Double:
        return QStringLiteral("double");
    case QMetaType::QString:
        return QStringLiteral("string");
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
        return QStringLiteral("list");
    case QMetaType::QVariantMap:
        return QStringLiteral("map");
    case QMetaType::QObjectStar: {
        const QObject* const object = value.value<QObject*>();
        return object ? QString::fromLatin1(object->metaObject()->className()) : QStringLiteral("nothing");
    }
    default:
        return QString::fromLatin1(value.typeName());
    }
}

/// The text of an exception that must not pass the script engine's own frames.
template <class Call> QString guarded(Call call)
{
    try {
        call();
        return {};
    } catch (const std::exception& error) {
        return QStringLiteral("exception: ") + QString::fromLocal8Bit(error.what());
    } catch (...) {
        return QStringLiteral("unknown exception");
    }
}

} // namespace

ScriptMethod::ScriptMethod(const QMetaMethod& method)
    : index(method.methodIndex()), signature(method.methodSignature()), result(method.typeName())
{
    // Asking for the id lets the class register the type.
    for (int i = 0; i < method.parameterCount(); ++i) {
        method.parameterType(i);
    }
    const QList<QByteArray> types = method.parameterTypes();
    for (const QByteArray& type : types) {
        parameters.emplace_back(type);
    }
}

ScriptClass::ScriptClass(const QMetaObject* metaObject) : _metaObject(metaObject)
{
    for (int i = 0; i < metaObject->enumeratorCount(); ++i) {
        const QMetaEnum keys = metaObject->enumerator(i);
        for (int k = 0; k < keys.keyCount(); ++k) {
            _members.insert(keys.key(k), {Kind::Constant, keys.value(k)});
        }
    }
    addMethods();
    for (int i = 0; i < metaObject->propertyCount(); ++i) {
        const QMetaProperty property = metaObject->property(i);
        _members.insert(property.name(), {Kind::Property, i});
        _properties.emplace_back(property, ScriptType(property.typeName()));
    }
}

void ScriptClass::addMethods()
{
    for (int i = 0; i < _metaObject->methodCount(); ++i) {
        const QMetaMethod method = _metaObject->method(i);
        const bool isSignal = method.methodType() == QMetaMethod::Signal;
        if (method.access() != QMetaMethod::Public || method.name().startsWith("_q_")) {
            continue;
        }
        Member& member = _members[method.name()];
        const Kind kind = isSignal ? Kind::Signal : Kind::Method;
        if (member.kind != kind) {
            member = {kind, int(_methods.size())};
            _methods.emplace_back();
        }
        Overloads& overloads = _methods[size_t(member.index)];
        // A subclass that declares the slot again stands for its base's.
        const auto same = std::find_if(overloads.begin(), overloads.end(), [&method](const ScriptMethod& other) {
            return other.signature == method.methodSignature();
        });
        if (same != overloads.end()) {
            *same = ScriptMethod(method);
        } else {
            overloads.emplace_back(method);
        }
    }
}

const ScriptClass& ScriptClass::of(const QObject* object)
{
    return of(object->metaObject());
}

const ScriptClass& ScriptClass::of(const QMetaObject* metaObject)
{
    static QHash<const QMetaObject*, std::shared_ptr<ScriptClass>> classes;
    std::shared_ptr<ScriptClass>& found = classes[metaObject];
    if (!found) {
        registerClass(metaObject);
        found.reset(new ScriptClass(metaObject));
    }
    return *found;
}

void ScriptClass::registerClass(const QMetaObject* metaObject)
{
    for (; metaObject; metaObject = metaObject->superClass()) {
        knownClasses().insert(metaObject->className(), metaObject);
    }
}

bool ScriptClass::isKnown(const QByteArray& className)
{
    return knownClasses().contains(className);
}

QMetaEnum ScriptClass::findEnumeration(const QByteArray& name)
{
    const int split = name.lastIndexOf("::");
    const QMetaObject* const owner = split < 0 ? nullptr : knownClasses().value(name.left(split));
    return owner ? owner->enumerator(owner->indexOfEnumerator(name.mid(split + 2).constData())) : QMetaEnum();
}

QList<QByteArray> ScriptClass::names() const
{
    QList<QByteArray> names = _members.keys();
    std::sort(names.begin(), names.end());
    return names;
}

QList<QByteArray> ScriptClass::signatures(const QByteArray& name) const
{
    const Member member = find(name);
    QList<QByteArray> result;
    if (member.kind == Kind::Method || member.kind == Kind::Signal) {
        for (const ScriptMethod& method : _methods[size_t(member.index)]) {
            result.append(method.signature);
        }
    }
    return result;
}

QString ScriptClass::describe(const Member& member) const
{
    QStringList lines;
    for (const ScriptMethod& method : _methods[size_t(member.index)]) {
        const QString result = method.result.isVoid() ? QString() : QString::fromLatin1(method.result.name() + ' ');
        lines += result + QString::fromLatin1(method.signature);
    }
    return lines.join(QLatin1Char('\n'));
}

const ScriptMethod* ScriptClass::findSignal(const char* text) const
{
    const QByteArray signature = QMetaObject::normalizedSignature(text + (*text == '2' ? 1 : 0));
    const Member member = find(signature.left(signature.indexOf('(')));
    if (member.kind == Kind::Signal) {
        for (const ScriptMethod& method : _methods[size_t(member.index)]) {
            if (method.signature == signature) {
                return &method;
            }
        }
    }
    return nullptr;
}

QString ScriptClass::fullName(const char* member) const
{
    return QString::fromLatin1(_metaObject->className()) + QLatin1Char('.') + QString::fromLatin1(member);
}

// --- properties ------------------------------------------------------------------------------------------------------

QVariant ScriptClass::read(QObject* object, const Member& member) const
{
    if (member.kind == Kind::Constant) {
        return member.index;
    }
    const auto& [property, type] = _properties[size_t(member.index)];
    ScriptArgument value;
    if (!type.prepare(value)) {
        return ScriptType::toScript(property.read(object));
    }
    void* arguments[] = {value.address};
    QMetaObject::metacall(object, QMetaObject::ReadProperty, member.index, arguments);
    return type.toScript(value.address);
}

QString ScriptClass::write(QObject* object, const Member& member, const QVariant& value) const
{
    const auto& [property, type] = _properties[size_t(member.index)];
    if (!property.isWritable()) {
        return fullName(property.name()) + QStringLiteral(" can't be set");
    }
    if (!hasStack()) {
        return QStringLiteral("too much recursion");
    }
    ScriptArgument argument;
    if (type.convert(value, argument) < 0) {
        return QStringLiteral("%1 takes %2, not %3")
            .arg(fullName(property.name()), QString::fromLatin1(type.name()), typeForAuthors(value));
    }
    void* arguments[] = {argument.address};
    return guarded([&] { QMetaObject::metacall(object, QMetaObject::WriteProperty, member.index, arguments); });
}

// --- calls -----------------------------------------------------------------------------------------------------------

QString ScriptClass::noMatch(const Overloads& overloads, const QVariant* arguments, int count) const
{
    QStringList given;
    for (int i = 0; i < count; ++i) {
        given += typeForAuthors(arguments[i]);
    }
    QStringList taken;
    for (const ScriptMethod& method : overloads) {
        taken += QString::fromLatin1(method.signature);
    }
    const QString name = taken.first().left(taken.first().indexOf(QLatin1Char('(')));
    return QStringLiteral("%1.%2 can't be called with (%3), only as %4")
        .arg(
            QString::fromLatin1(_metaObject->className()), name, given.join(QStringLiteral(", ")),
            taken.join(QStringLiteral(" or ")));
}

QString
ScriptClass::invoke(QObject* object, const ScriptMethod& method, ScriptArgument* arguments, int count, QVariant& result)
{
    ScriptArgument returned;
    if (!method.result.prepare(returned)) {
        return QStringLiteral("%1 gives a %2, which scripts don't know")
            .arg(QString::fromLatin1(method.signature), QString::fromLatin1(method.result.name()));
    }
    QVarLengthArray<void*, 11> addresses(count + 1);
    addresses[0] = returned.address;
    for (int i = 0; i < count; ++i) {
        addresses[i + 1] = arguments[i].address;
    }
    const QString error =
        guarded([&] { QMetaObject::metacall(object, QMetaObject::InvokeMetaMethod, method.index, addresses.data()); });
    if (error.isEmpty() && !method.result.isVoid()) {
        result = method.result.toScript(returned.address);
    }
    return error;
}

QString
ScriptClass::call(QObject* object, const Member& member, const QVariant* arguments, int count, QVariant& result) const
{
    if (!hasStack()) {
        return QStringLiteral("too much recursion");
    }
    using Converted = QVarLengthArray<ScriptArgument, 3>;
    const Overloads& overloads = _methods[size_t(member.index)];
    const ScriptMethod* best = nullptr;
    Converted values(count);
    int bestCost = 0;
    for (const ScriptMethod& method : overloads) {
        if (int(method.parameters.size()) != count) {
            continue;
        }
        // The values of the best method so far stay where their addresses lead.
        Converted others(best ? count : 0);
        Converted& candidate = best ? others : values;
        int sum = 0;
        for (int i = 0; i < count && sum >= 0; ++i) {
            const int cost = method.parameters[size_t(i)].convert(arguments[i], candidate[i]);
            sum = cost < 0 ? -1 : sum + cost;
        }
        if (sum < 0 || (best && sum >= bestCost)) {
            continue;
        }
        if (best) {
            for (int i = 0; i < count; ++i) {
                method.parameters[size_t(i)].convert(arguments[i], values[i]);
            }
        }
        best = &method;
        bestCost = sum;
        if (sum == 0) {
            break;
        }
    }
    return best ? invoke(object, *best, values.data(), count, result) : noMatch(overloads, arguments, count);
}

// --- names of single objects -----------------------------------------------------------------------------------------

bool ScriptClass::findOther(const QObject* object, const QByteArray& name, QVariant& value)
{
    value = object->property(name.constData());
    if (value.isValid()) {
        value = ScriptType::toScript(value);
        return true;
    }
    const QString childName = QString::fromUtf8(name);
    for (QObject* child : object->children()) {
        if (child->objectName() == childName) {
            value = QVariant::fromValue(child);
            return true;
        }
    }
    return false;
}

bool ScriptClass::writeOther(QObject* object, const QByteArray& name, const QVariant& value)
{
    if (!object->dynamicPropertyNames().contains(name)) {
        return false;
    }
    object->setProperty(name.constData(), value);
    return true;
}

QList<QByteArray> ScriptClass::otherNames(const QObject* object)
{
    QList<QByteArray> names = object->dynamicPropertyNames();
    for (const QObject* child : object->children()) {
        if (!child->objectName().isEmpty()) {
            names.append(child->objectName().toUtf8());
        }
    }
    return names;
}

// --- what the application adds ---------------------------------------------------------------------------------------

void ScriptClass::setCallbacks(Wrap wrap, Notify referenced, Notify dereferenced)
{
    _callbacks = {wrap, referenced, dereferenced};
}

QObject* ScriptClass::wrap(const QByteArray& className, void* pointer)
{
    return _callbacks.wrap ? _callbacks.wrap(QString::fromLatin1(className), pointer) : nullptr;
}

void ScriptClass::referenced(QObject* object)
{
    if (_callbacks.referenced) {
        _callbacks.referenced(object);
    }
}

void ScriptClass::dereferenced(QObject* object)
{
    if (_callbacks.dereferenced) {
        _callbacks.dereferenced(object);
    }
}

bool ScriptClass::hasStack()
{
    static const quintptr lowest = [] {
        pthread_attr_t attributes;
        void* address = nullptr;
        size_t size = 0;
        if (pthread_getattr_np(pthread_self(), &attributes) != 0) {
            return quintptr(0);
        }
        pthread_attr_getstack(&attributes, &address, &size);
        pthread_attr_destroy(&attributes);
        return quintptr(address) + qMin(stackReserve, quintptr(size) / 4);
    }();
    const char here = 0;
    return quintptr(&here) > lowest;
}
