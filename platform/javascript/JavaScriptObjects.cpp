#include "JavaScriptObjects.h"

#include "JavaScriptEngine.h"
#include "JavaScriptRelay.h"
#include "ScriptRecord.h"

#include <cmath>
#include <limits>
#include <map>
#include <QDateTime>
#include <QJSValueIterator>
#include <QQmlEngine>
#include <string_view>

const std::map<std::string_view, std::string_view>& javaScriptTexts();

namespace {

constexpr int deepestValue = 100;
const QString handleName = QStringLiteral("\u0001handle");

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
    static const std::string_view text = javaScriptTexts().at("setup.js");
    static const QString setup = QString::fromUtf8(text.data(), int(text.size()));
    QJSEngine& js = engine->engine();
    js.installExtensions(QJSEngine::GarbageCollectionExtension);
    _own = js.evaluate(setup, QStringLiteral("0")).call({js.newQObject(this), handleName});
    _wrap = own(QStringLiteral("wrap"));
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

QVariant JavaScriptObjects::wrapped(const QJSValue& value) const
{
    return QVariant::fromValue(JavaScriptValue{_engine->weak_from_this(), std::make_shared<QJSValue>(value)});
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
    if (value.userType() == qMetaTypeId<JavaScriptValue>()) {
        const auto known = value.value<JavaScriptValue>();
        const std::shared_ptr<JavaScriptEngine> owner = known.engine.lock();
        if (owner.get() == _engine) {
            return *known.value;
        }
        if (!owner || known.value->isCallable()) {
            return own(QStringLiteral("foreign")).call({js.toScriptValue(value)});
        }
        _engine->reportEndless();
        return {};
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
        return wrapped(value);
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
    _isEndless |= depth >= deepestValue;
    if (_isEndless) {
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

QVariant JavaScriptObjects::resultFromScript(const QJSValue& value)
{
    const QVariant result = fromScript(value);
    return std::exchange(_isEndless, false) ? wrapped(value) : result;
}

// --- the traps -------------------------------------------------------------------------------------------------------

JavaScriptHandle* JavaScriptObjects::living(QObject* handle)
{
    _engine->letUserStop();
    if (std::exchange(_isEndless, false)) {
        _engine->engine().throwError(QJSValue::RangeError, QStringLiteral("the value contains itself"));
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

QJSValue JavaScriptObjects::callForeign(const QJSValue& function, const QJSValue& arguments)
{
    const QVariantList values = fromScript(arguments).toList();
    const auto other = function.toVariant().value<JavaScriptValue>();
    const std::shared_ptr<JavaScriptEngine> owner = other.engine.lock();
    if (std::exchange(_isEndless, false) || !owner) {
        _engine->engine().throwError(
            owner ? QStringLiteral("the value contains itself") : QStringLiteral("this function was deleted"));
        return {};
    }
    const JavaScriptEngine::Run engine(owner);
    return toScript(engine->invoke(engine->callable(*other.value, values.size()), values));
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

void JavaScriptObjects::run(const QJSValue& function, const QString& stack)
{
    _engine->runPromised(function, stack);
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
