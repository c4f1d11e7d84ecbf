#include "JavaScriptObjects.h"

#include "JavaScriptEngine.h"
#include "JavaScriptRelay.h"
#include "ScriptRecord.h"

#include <cmath>
#include <limits>
#include <QDateTime>
#include <QJSValueIterator>
#include <QQmlEngine>

namespace {

constexpr int deepestValue = 100;
const QString handleName = QStringLiteral("\u0001handle");

// The traps of the objects' proxies. "members" keeps what find() said, for all objects of a class. The engine is slow
// with "arguments" and in functions that others are made in, so the functions on the way of every access have neither:
// an undefined argument at the end counts as left out. Nor are they strict: there "return a = f()" does not assign.
const char* const wrapSource = R"js((function (objects, handleName) {
const {find, read, readOther, write, writeOther, call0, call1, call2, callList, connectSignal, disconnectSignal,
       names, describe, classNumber} = objects;
const PROPERTY = 1, METHOD = 2, SIGNAL = 3;
const memberTables = [];

function unwrap(v) {
    return v !== null && typeof v === 'object' ? v[handleName] || v : v;
}
function callMany(handle, index, values) {
    while (values[values.length - 1] === undefined)
        values.pop();
    return callList(handle, index, values);
}
function method(handle, index) {
    return function (a, b, c, d, e, f, g, h, i, j) {
        if (c !== undefined || d !== undefined || e !== undefined || f !== undefined)
            return callMany(handle, index, [a, b, c, d, e, f, g, h, i, j]);
        if (b !== undefined)
            return call2(handle, index, unwrap(a), unwrap(b));
        return a !== undefined ? call1(handle, index, unwrap(a)) : call0(handle, index);
    };
}
function signal(handle, index) {
    const emit = method(handle, index);
    emit.emit = emit;
    emit.connect = f => connectSignal(handle, index, f);
    emit.disconnect = f => disconnectSignal(handle, index, f);
    return emit;
}
function bind(target, name, code) {
    const make = (code & 7) === METHOD ? method : signal;
    return target.bound[name] = make(target.handle, code >> 3);
}
function other(target, name) {
    const value = readOther(target.handle, name);
    if (value !== undefined)
        return value;
    return name === 'toString' || name === 'toJSON' ? () => describe(target.handle) : Object.prototype[name];
}
function member(target, name) {
    const known = target.members[name];
    return known !== undefined ? known : target.members[name] = find(target.handle, name);
}
const traps = {
    get(target, name) {
        const bound = target.bound[name];
        if (bound !== undefined)
            return bound;
        if (typeof name === 'symbol')
            return undefined;
        if (name === handleName)
            return target.handle;
        const code = member(target, name), kind = code & 7;
        if (kind === PROPERTY)
            return read(target.handle, code >> 3);
        return kind === METHOD || kind === SIGNAL ? bind(target, name, code) : other(target, name);
    },
    set(target, name, value) {
        const code = member(target, name);
        if ((code & 7) === PROPERTY)
            write(target.handle, code >> 3, unwrap(value));
        else
            writeOther(target.handle, String(name), unwrap(value));
        return true;
    },
    has: (target, name) => typeof name === 'string' && names(target.handle).indexOf(name) >= 0,
    ownKeys: target => Array.prototype.slice.call(names(target.handle)),
    getOwnPropertyDescriptor(target, name) {
        return traps.has(target, name)
            ? {value: traps.get(target, name), writable: true, enumerable: true, configurable: true} : undefined;
    },
    deleteProperty: () => false,
    defineProperty: () => false
};
return function (handle) {
    if (handle.proxy)
        return handle.proxy;
    const number = classNumber(handle);
    const members = memberTables[number] || (memberTables[number] = Object.create(null));
    return handle.proxy = new Proxy({handle: handle, members: members, bound: Object.create(null)}, traps);
};
}))js";

/// Numbers classes for the traps' tables.
int numberOf(const ScriptClass* members)
{
    static QHash<const ScriptClass*, int> numbers;
    const auto known = numbers.constFind(members);
    return known != numbers.constEnd() ? *known : *numbers.insert(members, numbers.size());
}

QVariant numberFromScript(double number)
{
    const bool isInteger = number == std::trunc(number) && std::abs(number) <= std::numeric_limits<int>::max();
    return isInteger ? QVariant(int(number)) : QVariant(number);
}

} // namespace

// --- handles ---------------------------------------------------------------------------------------------------------

JavaScriptHandle::JavaScriptHandle(JavaScriptObjects* objects, QObject* target)
    : _objects(objects), _target(target), _address(target), _class(&ScriptClass::of(target))
{
    // A deleted object's handle may wait for the collector while another object stands at that address.
    if (JavaScriptHandle* const former = _objects->_handles.value(target)) {
        former->_objects = nullptr;
    }
    _objects->_handles.insert(target, this);
    ScriptClass::referenced(target);
}

JavaScriptHandle::~JavaScriptHandle()
{
    if (_objects && _objects->_handles.value(_address) == this) {
        _objects->_handles.remove(_address);
    }
    release();
}

void JavaScriptHandle::release()
{
    _objects = nullptr;
    if (_target) {
        ScriptClass::dereferenced(std::exchange(_target, nullptr));
    }
}

JavaScriptObjects::JavaScriptObjects(JavaScriptEngine* engine) : _engine(engine)
{
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
    _wrap = engine->callOwn(QLatin1String(wrapSource), {engine->engine().newQObject(this), handleName});
}

JavaScriptObjects::~JavaScriptObjects()
{
    // The collector may come much later.
    for (JavaScriptHandle* handle : qAsConst(_handles)) {
        handle->release();
    }
}

// --- values ----------------------------------------------------------------------------------------------------------

QJSValue JavaScriptObjects::objectToScript(QObject* object)
{
    if (!object) {
        return QJSValue(QJSValue::NullValue);
    }
    Recent& recent = _recent[(reinterpret_cast<quintptr>(object) >> 5) % _recent.size()];
    if (recent.object == object) {
        return recent.value;
    }
    JavaScriptHandle* handle = _handles.value(object);
    QJSValue native;
    if (handle && handle->_target == object) {
        // Null when the collector has taken the handle, which is deleted with the next events.
        native = _engine->engine().newQObject(handle);
    }
    if (!native.isQObject()) {
        handle = new JavaScriptHandle(this, object);
        QQmlEngine::setObjectOwnership(handle, QQmlEngine::JavaScriptOwnership);
        native = _engine->engine().newQObject(handle);
    }
    const QJSValue value = _wrap.call({native});
    // Objects without a parent may be waiting for the scripts to let go of them.
    if (object->parent()) {
        recent = {object, value};
    }
    return value;
}

QJSValue JavaScriptObjects::toScript(const QVariant& value)
{
    QJSEngine& js = _engine->engine();
    switch (value.userType()) {
    case QMetaType::UnknownType:
    case QMetaType::Nullptr:
        return QJSValue(QJSValue::UndefinedValue);
    case QMetaType::Bool:
        return value.toBool();
    case QMetaType::Int:
        return value.toInt();
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Double:
        return value.toDouble();
    case QMetaType::QString:
        return value.toString();
    case QMetaType::QObjectStar:
        return objectToScript(value.value<QObject*>());
    case QMetaType::QStringList:
    case QMetaType::QVariantList: {
        const QVariantList items = value.toList();
        QJSValue list = js.newArray(uint(items.size()));
        for (int i = 0; i < items.size(); ++i) {
            list.setProperty(quint32(i), toScript(items[i]));
        }
        return list;
    }
    case QMetaType::QVariantMap:
    case QMetaType::QVariantHash: {
        const QVariantMap items = value.toMap();
        QJSValue object = js.newObject();
        for (auto item = items.begin(); item != items.end(); ++item) {
            object.setProperty(item.key(), toScript(item.value()));
        }
        return object;
    }
    default:
        break;
    }
    if (value.userType() == qMetaTypeId<QJSValue>()) {
        return value.value<QJSValue>();
    }
    if (ScriptRecord::isRecord(value.userType())) {
        const auto& fields = ScriptRecord::fields(value.userType());
        const std::vector<QVariant> numbers = ScriptRecord::numbers(value);
        QJSValue object = js.newObject();
        for (size_t i = 0; i < fields.size(); ++i) {
            object.setProperty(QLatin1String(fields[i]), toScript(numbers[i]));
        }
        return object;
    }
    const QVariant plain = ScriptType::toScript(value);
    return plain.userType() == value.userType() ? js.toScriptValue(value) : toScript(plain);
}

QVariant JavaScriptObjects::fromScript(const QJSValue& value, int depth)
{
    if (value.isNumber()) {
        return numberFromScript(value.toNumber());
    }
    if (value.isString()) {
        return value.toString();
    }
    if (value.isBool()) {
        return value.toBool();
    }
    if (value.isUndefined() || value.isNull()) {
        return {};
    }
    return objectFromScript(value, depth);
}

QVariant JavaScriptObjects::objectFromScript(const QJSValue& value, int depth)
{
    if (value.isQObject()) {
        const auto* handle = qobject_cast<const JavaScriptHandle*>(value.toQObject());
        return QVariant::fromValue(handle ? handle->target() : value.toQObject());
    }
    if (value.isCallable()) {
        return QVariant::fromValue(value);
    }
    if (value.isDate()) {
        return value.toDateTime();
    }
    if (value.isVariant()) {
        return value.toVariant();
    }
    if (value.isError()) {
        return value.toString();
    }
    // The first way that has no end ends the whole conversion: there may be countless others.
    _isEndless = depth >= deepestValue;
    if (_isEndless) {
        _engine->engine().throwError(QJSValue::RangeError, QStringLiteral("the value contains itself"));
        return {};
    }
    if (value.isArray()) {
        const quint32 length = value.property(QStringLiteral("length")).toUInt();
        QVariantList list;
        list.reserve(int(length));
        for (quint32 i = 0; i < length && !_isEndless; ++i) {
            list.append(fromScript(value.property(i), depth + 1));
        }
        return list;
    }
    const QJSValue handle = value.property(handleName);
    if (handle.isQObject()) {
        return fromScript(handle, depth);
    }
    const QVariant direct = value.toVariant();
    if (direct.userType() == QMetaType::QByteArray) {
        return direct;
    }
    QVariantMap map;
    for (QJSValueIterator item(value); !_isEndless && item.next();) {
        map.insert(item.name(), fromScript(item.value(), depth + 1));
    }
    return map;
}

// --- the traps -------------------------------------------------------------------------------------------------------

JavaScriptHandle* JavaScriptObjects::living(QObject* handle) const
{
    _engine->machine().letUserStop();
    if (_engine->machine().hasError()) {
        return nullptr;
    }
    auto* const known = static_cast<JavaScriptHandle*>(handle);
    if (!known->target()) {
        _engine->engine().throwError(
            QJSValue::ReferenceError,
            QStringLiteral("this %1 was deleted").arg(QString::fromLatin1(known->members().name())));
        return nullptr;
    }
    return known;
}

int JavaScriptObjects::classNumber(QObject* handle) const
{
    return numberOf(&static_cast<JavaScriptHandle*>(handle)->members());
}

int JavaScriptObjects::find(QObject* handle, const QString& name) const
{
    const ScriptClass::Member member = static_cast<JavaScriptHandle*>(handle)->members().find(name.toUtf8());
    const bool hasIndex = member.kind != ScriptClass::Kind::None && member.kind != ScriptClass::Kind::Constant;
    return (hasIndex ? member.index << 3 : 0) | int(member.kind);
}

QJSValue JavaScriptObjects::read(QObject* handle, int index)
{
    const JavaScriptHandle* const object = living(handle);
    return object ? toScript(object->members().read(object->target(), {ScriptClass::Kind::Property, index}))
                  : QJSValue();
}

QJSValue JavaScriptObjects::readOther(QObject* handle, const QString& name)
{
    const JavaScriptHandle* const object = living(handle);
    if (!object) {
        return {};
    }
    const ScriptClass::Member member = object->members().find(name.toUtf8());
    if (member.kind == ScriptClass::Kind::Constant) {
        return member.index;
    }
    QVariant value;
    return ScriptClass::findOther(object->target(), name.toUtf8(), value) ? toScript(value) : QJSValue();
}

void JavaScriptObjects::write(QObject* handle, int index, const QJSValue& value)
{
    const QVariant converted = fromScript(value);
    const JavaScriptHandle* const object = living(handle);
    if (!object) {
        return;
    }
    const QString error = object->members().write(object->target(), {ScriptClass::Kind::Property, index}, converted);
    if (!error.isEmpty()) {
        _engine->engine().throwError(QJSValue::TypeError, error);
    }
}

void JavaScriptObjects::writeOther(QObject* handle, const QString& name, const QJSValue& value)
{
    const QVariant converted = fromScript(value);
    const JavaScriptHandle* const object = living(handle);
    if (object && !ScriptClass::writeOther(object->target(), name.toUtf8(), converted)) {
        _engine->engine().throwError(
            QJSValue::TypeError,
            QStringLiteral("%1 has no property %2").arg(QString::fromLatin1(object->members().name()), name));
    }
}

QJSValue JavaScriptObjects::call(QObject* handle, int index, const QVariant* arguments, int count)
{
    const JavaScriptHandle* const object = living(handle);
    if (!object) {
        return {};
    }
    QVariant result;
    const QString error =
        object->members().call(object->target(), {ScriptClass::Kind::Method, index}, arguments, count, result);
    if (!error.isEmpty()) {
        _engine->engine().throwError(QJSValue::TypeError, error);
        return {};
    }
    return toScript(result);
}

QJSValue JavaScriptObjects::call0(QObject* handle, int index)
{
    return call(handle, index, nullptr, 0);
}

QJSValue JavaScriptObjects::call1(QObject* handle, int index, const QJSValue& a)
{
    const QVariant argument = fromScript(a);
    return call(handle, index, &argument, 1);
}

QJSValue JavaScriptObjects::call2(QObject* handle, int index, const QJSValue& a, const QJSValue& b)
{
    const QVariant arguments[] = {fromScript(a), fromScript(b)};
    return call(handle, index, arguments, 2);
}

QJSValue JavaScriptObjects::callList(QObject* handle, int index, const QJSValue& arguments)
{
    const QVariantList list = fromScript(arguments).toList();
    const QVector<QVariant> values = list.toVector();
    return call(handle, index, values.constData(), values.size());
}

void JavaScriptObjects::connectSignal(QObject* handle, int index, const QJSValue& function)
{
    const JavaScriptHandle* const object = living(handle);
    if (!object) {
        return;
    }
    if (!function.isCallable()) {
        _engine->engine().throwError(QJSValue::TypeError, QStringLiteral("connect() takes a function"));
        return;
    }
    const ScriptMethod& signal = object->members().signal({ScriptClass::Kind::Signal, index});
    new JavaScriptRelay(
        object->target(), signal, _engine->shared_from_this(),
        _engine->callable(function, int(signal.parameters.size())), function);
}

bool JavaScriptObjects::disconnectSignal(QObject* handle, int index, const QJSValue& function)
{
    const JavaScriptHandle* const object = living(handle);
    return object && _engine->disconnect(
                         object->target(), object->members().signal({ScriptClass::Kind::Signal, index}), function);
}

QStringList JavaScriptObjects::names(QObject* handle) const
{
    const auto* const object = static_cast<const JavaScriptHandle*>(handle);
    QList<QByteArray> names = object->members().names();
    if (object->target()) {
        names += ScriptClass::otherNames(object->target());
    }
    QStringList result;
    for (const QByteArray& name : qAsConst(names)) {
        result += QString::fromUtf8(name);
    }
    result.removeDuplicates();
    return result;
}

QString JavaScriptObjects::describe(QObject* handle) const
{
    const auto* const object = static_cast<const JavaScriptHandle*>(handle);
    return QStringLiteral("%1(%2)").arg(
        QString::fromLatin1(object->members().name()),
        object->target() ? object->target()->objectName() : QStringLiteral("deleted"));
}

void JavaScriptObjects::caught(const QJSValue& thrown, const QString& function)
{
    _engine->report(thrown, function);
}

void JavaScriptObjects::throwing(const QString& stack)
{
    _engine->noteThrow(stack);
}

void JavaScriptObjects::ended()
{
    _engine->noteEnd();
}

void JavaScriptObjects::print(const QString& text)
{
    _engine->print(text);
}

#include "moc_JavaScriptObjects.cpp"
