/*
 * Carries values between scripts and the raw argument addresses that Qt's meta calls work with. A
 * type name is first resolved to a kind, which then selects the conversion in both directions.
 * Towards C++, convert() fills a ScriptArgument and returns a cost by which overloads can be
 * compared, and prepare() makes room for a value that a call will write. Towards scripts,
 * toScript() reads from an address and reduces the many Qt types to a few. Names that can't be
 * resolved yet are tried again on later use, because types and classes may be registered at any
 * time.
 */
#include "ScriptType.h"

#include "ScriptClass.h"
#include "ScriptRecord.h"
#include "ScriptWrapper.h"

#include <cmath>
#include <limits>
#include <QColor>
#include <QObject>
#include <QSequentialIterable>
#include <QStringList>

namespace {

// How badly a value fits; calls take the overload with the smallest sum.
constexpr int perfect = 0;
constexpr int listed = 1;
constexpr int widened = 2;
constexpr int related = 5;
constexpr int anything = 10;
// This and the costs below lie above `anything`, so a QVariant parameter is preferred to one for
// which the value must be spelled out, cut or forced.
constexpr int spelled = 20;
constexpr int lossy = 30;
constexpr int forced = 40;
// Negative, so it has to be tested for before costs are compared or added up.
constexpr int impossible = -1;

bool isInteger(int type)
{
    switch (type) {
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Char:
    case QMetaType::SChar:
    case QMetaType::UChar:
        return true;
    default:
        return false;
    }
}

bool isNumber(int type)
{
    return isInteger(type) || type == QMetaType::Double || type == QMetaType::Float;
}

bool isObjectPointer(int type)
{
    return QMetaType::typeFlags(type) & QMetaType::PointerToQObject;
}

// Tells whether the value, cut to a whole number, can be held by the type. For int, a double must
// be at least -2147483648 and below 2147483648, so 2147483647.9 still fits.
template <class Integer> bool inRange(const QVariant& value)
{
    if (value.userType() == QMetaType::Double) {
        // The largest integers can't be told from the next power of two.
        const double number = std::trunc(value.toDouble());
        return number >= double(std::numeric_limits<Integer>::min()) &&
               number < std::ldexp(1, std::numeric_limits<Integer>::digits);
    }
    // Handled apart, since large unsigned values would turn negative in the signed conversion
    // below.
    if (value.userType() == QMetaType::ULongLong) {
        return value.toULongLong() <= quint64(std::numeric_limits<Integer>::max());
    }
    const qint64 number = value.toLongLong();
    if constexpr (std::is_unsigned_v<Integer>) {
        return number >= 0 && quint64(number) <= std::numeric_limits<Integer>::max();
    } else {
        return number >= std::numeric_limits<Integer>::min() && number <= std::numeric_limits<Integer>::max();
    }
}

bool fitsInteger(int type, const QVariant& value)
{
    switch (type) {
    case QMetaType::Int:
        return inRange<int>(value);
    case QMetaType::UInt:
        return inRange<uint>(value);
    case QMetaType::Short:
        return inRange<short>(value);
    case QMetaType::UShort:
        return inRange<ushort>(value);
    case QMetaType::Char:
    case QMetaType::SChar:
        return inRange<signed char>(value);
    case QMetaType::UChar:
        return inRange<uchar>(value);
    case QMetaType::ULong:
    case QMetaType::ULongLong:
        return inRange<quint64>(value);
    default:
        return inRange<qint64>(value);
    }
}

int integerCost(int target, const QVariant& value)
{
    const int source = value.userType();
    if (isInteger(source)) {
        if (!fitsInteger(target, value)) {
            return impossible;
        }
        // An int parameter is the natural home of any whole number that fits, so it beats short or
        // qint64 unless the value has just that type.
        return target == QMetaType::Int || target == source ? perfect : 1;
    }
    if (source == QMetaType::Double) {
        const double number = value.toDouble();
        if (!std::isfinite(number) || !fitsInteger(target, value)) {
            return impossible;
        }
        // 3.0 costs 3 and 3.5 costs 30. Both lose to a double parameter, which costs 0, but 3.0
        // for an int still beats a QVariant at 10.
        return number == std::trunc(number) ? widened + 1 : lossy;
    }
    if (source == QMetaType::Bool) {
        return related;
    }
    bool isText = false;
    if (source == QMetaType::QString) {
        value.toString().toLongLong(&isText);
    }
    return isText ? forced : impossible;
}

int realCost(int target, const QVariant& value)
{
    const int source = value.userType();
    // The one extra point makes double win over float for the same value.
    const int narrowing = target == QMetaType::Float ? 1 : 0;
    if (source == QMetaType::Double) {
        return perfect + narrowing;
    }
    if (isInteger(source)) {
        // The whole number 5 costs 2 here and 0 for an int parameter, so the int overload is
        // taken.
        return widened + narrowing;
    }
    if (source == QMetaType::Bool) {
        return related + 1;
    }
    bool isText = false;
    if (source == QMetaType::QString) {
        value.toString().toDouble(&isText);
    }
    return isText ? forced : impossible;
}

// Rates a value for a QString parameter. Null is accepted, as convertValue() makes a null string
// of it.
int textCost(const QVariant& value)
{
    const int source = value.userType();
    if (source == QMetaType::QString) {
        return perfect;
    }
    if (!value.isValid() || source == QMetaType::Nullptr) {
        return related;
    }
    if (source == QMetaType::QByteArray) {
        return anything - 1;
    }
    if (isNumber(source) || source == QMetaType::Bool) {
        return spelled;
    }
    return impossible;
}

int stringListCost(const QVariant& value)
{
    if (value.userType() == QMetaType::QStringList) {
        return perfect;
    }
    if (value.userType() != QMetaType::QVariantList) {
        return impossible;
    }
    // The worst item sets the cost. A list of texts costs 1 and so prefers QStringList to
    // QVariantList, which costs 2; with a number among the texts it costs 20 and QVariantList
    // wins. An empty list costs 1, too.
    int worst = listed;
    const QVariantList items = value.toList();
    for (const QVariant& item : items) {
        const int cost = textCost(item);
        if (cost == impossible) {
            return impossible;
        }
        worst = qMax(worst, cost);
    }
    return worst;
}

/// Takes a key, several joined by "|", or a number.
int enumerationCost(const QMetaEnum& keys, const QVariant& value, int& number)
{
    if (isInteger(value.userType())) {
        number = value.toInt();
        return widened;
    }
    bool isKey = false;
    if (value.userType() == QMetaType::QString) {
        // `number` means something only if the key was found; the cost tells the caller.
        number = keys.keysToValue(value.toString().toLatin1().constData(), &isKey);
    }
    return isKey ? related : impossible;
}

/// Converts between values; objects are no matter of this function.
int convertValue(int type, const QVariant& value, QVariant& result)
{
    int cost = impossible;
    if (value.userType() == type) {
        result = value;
        // A list of texts may be meant as just that.
        return type == QMetaType::QVariantList ? widened : perfect;
    }
    if (isInteger(type)) {
        cost = integerCost(type, value);
        if (cost != impossible && value.userType() == QMetaType::Double) {
            // QVariant would round a double, but the range check and the cost assume that the
            // fraction is cut off: 2.7 becomes 2.
            result = qint64(value.toDouble());
            result.convert(type);
            return cost;
        }
    } else if (type == QMetaType::Double || type == QMetaType::Float) {
        cost = realCost(type, value);
    } else if (type == QMetaType::QString) {
        cost = textCost(value);
        if (!value.isValid() || value.userType() == QMetaType::Nullptr) {
            result = QString();
            return cost;
        }
    } else if (type == QMetaType::QStringList) {
        cost = stringListCost(value);
    } else if (type == QMetaType::Bool) {
        cost = isNumber(value.userType()) ? anything + 2 : impossible;
    } else if (type == QMetaType::QColor) {
        // A value that is no text gives an invalid colour and ends at the check for `impossible`
        // below. A text like "red" costs 5, so a QString overload goes first.
        const QColor color(value.userType() == QMetaType::QString ? value.toString() : QString());
        if (color.isValid()) {
            result = color;
            return related;
        }
    } else if (ScriptRecord::isRecord(type)) {
        result = ScriptRecord::fromScript(type, value);
        return result.isValid() ? related : impossible;
    } else if (value.isValid() && value.canConvert(type)) {
        // The last resort: whatever other conversion QVariant knows, at the highest cost.
        cost = forced;
    }
    if (cost == impossible) {
        return impossible;
    }
    result = value;
    // canConvert() and the costs go mostly by type, so the conversion itself may still fail and
    // has the last word.
    return result.convert(type) ? cost : impossible;
}

QByteArray itemOfList(const QByteArray& type)
{
    // For "QList<QObject*>" with 15 characters this takes 8 from position 6: "QObject*". Lists of
    // anything but pointers give an empty name.
    return type.startsWith("QList<") && type.endsWith("*>") ? type.mid(6, type.size() - 7) : QByteArray();
}

} // namespace

// What a slot writes into a reference is lost to scripts.
ScriptType::ScriptType(const QByteArray& name) : _name(name.endsWith('&') ? name.chopped(1) : name)
{
    resolve();
}

// Libraries may register a type after the class that uses it was first seen.
void ScriptType::resolve() const
{
    auto* const self = const_cast<ScriptType*>(this);
    if (_name.isEmpty() || _name == "void") {
        _kind = Kind::Void;
        return;
    }
    // 0 when the name isn't registered. That is no failure yet, since pointers and enumerations
    // can be recognised without an id.
    _id = QMetaType::type(_name.constData());
    if (_id == QMetaType::QVariant) {
        _kind = Kind::Variant;
        return;
    }
    // Lists have names of their own, too; the registered name tells what they hold.
    const QByteArray fullName = _id == 0 ? _name : QByteArray(QMetaType::typeName(_id));
    const QByteArray item = itemOfList(fullName);
    const bool isPointer = fullName.endsWith('*') && fullName != "char*";
    if (isPointer || !item.isEmpty()) {
        const QByteArray pointer = isPointer ? fullName : item;
        // Leaves the bare class name: "const QWidget*" and "QList<QWidget*>" both end as
        // "QWidget".
        self->_className = (isPointer ? pointer : item).chopped(1).trimmed();
        if (_className.startsWith("const ")) {
            self->_className.remove(0, 6);
        }
        // A registered pointer type knows whether it points to a QObject; for others the classes
        // known to ScriptClass decide.
        const int pointerId = QMetaType::type(pointer.constData());
        const bool isObject = pointerId != 0 ? isObjectPointer(pointerId) : ScriptClass::isKnown(_className);
        _kind = isPointer ? (isObject ? Kind::Object : Kind::Pointer) : (isObject ? Kind::Objects : Kind::Pointers);
        return;
    }
    // Numbers of enumerations pass as int. Few are registered, but their classes list them.
    _keys = ScriptClass::findEnumeration(_name);
    const bool isEnumeration = _keys.isValid() || (_id != 0 && QMetaType::typeFlags(_id) & QMetaType::IsEnumeration);
    // Only a name that is neither an enumeration nor registered stays Unknown, and that kind is
    // what makes later calls resolve again.
    _kind = isEnumeration ? Kind::Enumeration : _id == 0 ? Kind::Unknown : Kind::Value;
}

bool ScriptType::isKnown() const
{
    if (_kind == Kind::Unknown) {
        resolve();
    }
    return _kind != Kind::Unknown;
}

// Counts the steps from the object's class up to the wanted one, so the closest overload wins: a
// QPushButton is 2 steps from QWidget and 3 from QObject. The answer for the last class looked at
// is kept, also when it is `impossible`.
int ScriptType::distance(const QObject* object) const
{
    if (object->metaObject() == _lookedAt) {
        return _distance;
    }
    _lookedAt = object->metaObject();
    _distance = 0;
    for (const QMetaObject* meta = _lookedAt; meta; meta = meta->superClass()) {
        if (_className == meta->className()) {
            return _distance;
        }
        ++_distance;
    }
    return _distance = impossible;
}

int ScriptType::convertObject(const QVariant& value, ScriptArgument& result) const
{
    result.pointer = nullptr;
    // The address points into the argument itself, which therefore must stay in place until the
    // call is over.
    result.address = &result.pointer;
    if (!value.isValid() || value.userType() == QMetaType::Nullptr) {
        return perfect;
    }
    if (isObjectPointer(value.userType())) {
        QObject* const object = *static_cast<QObject* const*>(value.constData());
        result.pointer = object;
        const int cost = object ? distance(object) : perfect;
        // The object isn't of the class, but it may be a wrapper that stands for a pointer to it.
        // Otherwise the pointer is cleared again.
        if (cost == impossible) {
            const auto* const wrapper = dynamic_cast<const ScriptWrapper*>(object);
            const bool fits = wrapper && _className == wrapper->wrappedClass();
            result.pointer = fits ? wrapper->wrappedPointer() : nullptr;
            return fits ? perfect : impossible;
        }
        return cost;
    }
    if (value.userType() == _id) {
        result.pointer = *static_cast<void* const*>(value.constData());
        return perfect;
    }
    // A counted reference, which the caller's value keeps.
    if (_id != 0 && QMetaType::convert(value.constData(), value.userType(), &result.pointer, _id)) {
        return related;
    }
    // The form that wrapped() gives to pointers without a usable meta type. The class name must be
    // the same; a derived class isn't recognised. Values of other types yield a ScriptPointer
    // without a pointer and are refused.
    const auto unknown = value.value<ScriptPointer>();
    result.pointer = unknown.pointer;
    return unknown.pointer && unknown.className == _className ? perfect : impossible;
}

int ScriptType::convertObjects(const QVariant& value, ScriptArgument& result) const
{
    if (value.userType() != QMetaType::QVariantList) {
        return impossible;
    }
    // One item that doesn't fit rules out the list, otherwise the worst one sets the cost. An
    // empty list fits perfectly.
    int worst = perfect;
    result.pointers.clear();
    const QVariantList items = value.toList();
    for (const QVariant& item : items) {
        ScriptArgument element;
        const int cost = convertObject(item, element);
        if (cost == impossible) {
            return impossible;
        }
        worst = qMax(worst, cost);
        result.pointers.append(element.pointer);
    }
    result.address = &result.pointers;
    return worst;
}

int ScriptType::convert(const QVariant& value, ScriptArgument& result) const
{
    if (_kind == Kind::Unknown) {
        resolve();
    }
    int cost = impossible;
    switch (_kind) {
    case Kind::Void:
    case Kind::Unknown:
        return impossible;
    case Kind::Object:
    case Kind::Pointer:
        return convertObject(value, result);
    case Kind::Objects:
    case Kind::Pointers:
        return convertObjects(value, result);
    case Kind::Variant:
        result.value = value;
        result.address = &result.value;
        // A QVariant takes every value unchanged, but a parameter of a closer type comes first.
        return anything;
    case Kind::Enumeration: {
        int number = 0;
        cost = enumerationCost(_keys, value, number);
        // The slot reads the enumeration as an int, so the address is that of the number inside
        // the QVariant.
        result.value = number;
        result.address = result.value.data();
        return cost;
    }
    case Kind::Value:
        cost = convertValue(_id, value, result.value);
        if (cost != impossible) {
            result.address = const_cast<void*>(result.value.constData());
        }
        return cost;
    }
    return impossible;
}

bool ScriptType::prepare(ScriptArgument& result) const
{
    // Pointers are looked at again as well, because their class may have been registered since and
    // they would then be objects. toScript() relies on the kind found here and doesn't resolve by
    // itself.
    if (_kind == Kind::Unknown || _kind == Kind::Pointer || _kind == Kind::Pointers) {
        resolve();
    }
    switch (_kind) {
    case Kind::Void:
        return true;
    case Kind::Unknown:
        return false;
    case Kind::Object:
    case Kind::Pointer:
        result.address = &result.pointer;
        return true;
    case Kind::Objects:
    case Kind::Pointers:
        result.address = &result.pointers;
        return true;
    case Kind::Variant:
        result.address = &result.value;
        return true;
    case Kind::Enumeration:
        result.value = 0;
        result.address = result.value.data();
        return true;
    case Kind::Value:
        // A default-constructed value of the type, which the call can assign its result to.
        result.value = QVariant(_id, nullptr);
        result.address = result.value.data();
        return true;
    }
    return false;
}

// Gives scripts something to hold for a pointer that is no QObject: a wrapper object if one can be
// made, otherwise the pointer with its type, so that convertObject() can take it back.
QVariant ScriptType::wrapped(void* pointer) const
{
    if (!pointer) {
        return {};
    }
    if (QObject* const wrapper = ScriptClass::wrap(_className, pointer)) {
        return QVariant::fromValue(wrapper);
    }
    // For a list, `_id` is the type of the whole list and not of its items, so these carry the
    // class name instead.
    return _id != 0 && _kind == Kind::Pointer ? QVariant(_id, &pointer)
                                              : QVariant::fromValue(ScriptPointer{_className, pointer});
}

QVariant ScriptType::toScript(const void* address) const
{
    switch (_kind) {
    case Kind::Void:
    case Kind::Unknown:
        return {};
    case Kind::Object:
        return QVariant::fromValue(*static_cast<QObject* const*>(address));
    case Kind::Pointer:
        return wrapped(*static_cast<void* const*>(address));
    case Kind::Objects:
    case Kind::Pointers: {
        QVariantList list;
        // Pointers are stored alike whatever they point to, so one list type serves to read them
        // all.
        for (void* pointer : *static_cast<const QList<void*>*>(address)) {
            list.append(
                _kind == Kind::Objects ? QVariant::fromValue(static_cast<QObject*>(pointer)) : wrapped(pointer));
        }
        return list;
    }
    case Kind::Variant:
        // The content may itself be a type that scripts don't get as it is, so it goes through the
        // same reduction.
        return toScript(*static_cast<const QVariant*>(address));
    case Kind::Enumeration:
        return *static_cast<const int*>(address);
    case Kind::Value:
        // These four are read directly; other types are copied into a QVariant first and then
        // reduced.
        switch (_id) {
        case QMetaType::Bool:
            return *static_cast<const bool*>(address);
        case QMetaType::Int:
            return *static_cast<const int*>(address);
        case QMetaType::Double:
            return *static_cast<const double*>(address);
        case QMetaType::QString:
            return *static_cast<const QString*>(address);
        default:
            return toScript(QVariant(_id, address));
        }
    }
    return {};
}

QVariant ScriptType::toScript(const QVariant& value)
{
    const int type = value.userType();
    switch (type) {
    case QMetaType::UnknownType:
    case QMetaType::Bool:
    case QMetaType::Int:
    case QMetaType::Double:
    case QMetaType::LongLong:
    case QMetaType::QString:
    case QMetaType::QStringList:
    case QMetaType::QVariantList:
    case QMetaType::QVariantMap:
    case QMetaType::QObjectStar:
        return value;
    case QMetaType::Float:
        return double(value.toFloat());
    case QMetaType::QColor:
    case QMetaType::QUrl:
        return value.toString();
    case QMetaType::Nullptr:
        return {};
    default:
        break;
    }
    if (isObjectPointer(type)) {
        // Pointers to derived classes all become plain QObject*, so a script language has just one
        // object type to handle.
        return QVariant::fromValue(*static_cast<QObject* const*>(value.constData()));
    }
    const QByteArray name = QMetaType::typeName(type);
    if (name.endsWith('*') || !itemOfList(name).isEmpty()) {
        // The type's name is enough to build a ScriptType for it, which then treats pointers and
        // lists as it does for slots.
        return ScriptType(name).toScript(value.constData());
    }
    if (QMetaType::typeFlags(type) & QMetaType::IsEnumeration) {
        return value.toInt();
    }
    // Containers of registered types become plain lists, with each item reduced in turn.
    if (type >= QMetaType::User && value.canConvert<QVariantList>()) {
        QVariantList list;
        for (const QVariant& item : value.value<QSequentialIterable>()) {
            list.append(toScript(item));
        }
        return list;
    }
    // The rest passes unchanged, among it the points, sizes and rectangles that ScriptRecord can
    // take apart.
    return value;
}
