#include "PythonValue.h"

#include "PythonObjects.h"
#include "ScriptRecord.h"
#include "ScriptType.h"

#include <datetime.h>
#include <limits>
#include <QDateTime>
#include <QHash>
#include <structseq.h>

namespace {

template <class Items> PyObject* listFrom(const Items& items)
{
    PythonReference list(PyList_New(items.size()));
    for (int i = 0; list && i < items.size(); ++i) {
        PyObject* const item = PythonValue::fromVariant(items[i]);
        if (!item) {
            return nullptr;
        }
        PyList_SET_ITEM(list.get(), i, item);
    }
    return list.release();
}

PyObject* dictionaryFrom(const QVariantMap& items)
{
    PythonReference dictionary(PyDict_New());
    for (auto item = items.begin(); item != items.end(); ++item) {
        const PythonReference key(PythonValue::fromString(item.key()));
        const PythonReference value(PythonValue::fromVariant(item.value()));
        if (!key || !value || PyDict_SetItem(dictionary.get(), key.get(), value.get()) != 0) {
            return nullptr;
        }
    }
    return dictionary.release();
}

/// Points, sizes and rectangles are tuples whose items have names, too.
PyObject* recordFrom(const QVariant& record)
{
    static QHash<int, PyTypeObject*> types;
    PyTypeObject*& type = types[record.userType()];
    const std::vector<QVariant> numbers = ScriptRecord::numbers(record);
    if (!type) {
        std::vector<PyStructSequence_Field> fields;
        for (const char* field : ScriptRecord::fields(record.userType())) {
            fields.push_back({field, nullptr});
        }
        fields.push_back({nullptr, nullptr});
        const QByteArray name = QByteArray("stelmar.") + ScriptRecord::name(record.userType());
        PyStructSequence_Desc description = {name.constData(), nullptr, fields.data(), int(numbers.size())};
        type = PyStructSequence_NewType(&description);
    }
    PyObject* const result = type ? PyStructSequence_New(type) : nullptr;
    for (size_t i = 0; result && i < numbers.size(); ++i) {
        PyStructSequence_SetItem(result, Py_ssize_t(i), PythonValue::fromVariant(numbers[i]));
    }
    return result;
}

void importDateTime()
{
    if (!PyDateTimeAPI) {
        PyDateTime_IMPORT;
    }
}

PyObject* dateTimeFrom(const QDateTime& moment)
{
    importDateTime();
    const QDate date = moment.date();
    const QTime time = moment.time();
    return PyDateTime_FromDateAndTime(
        date.year(), date.month(), date.day(), time.hour(), time.minute(), time.second(), time.msec() * 1000);
}

bool toDateTime(PyObject* object, QVariant& value)
{
    importDateTime();
    const auto date = [object] {
        return QDate(PyDateTime_GET_YEAR(object), PyDateTime_GET_MONTH(object), PyDateTime_GET_DAY(object));
    };
    if (PyDateTime_Check(object)) {
        const QTime time(
            PyDateTime_DATE_GET_HOUR(object), PyDateTime_DATE_GET_MINUTE(object), PyDateTime_DATE_GET_SECOND(object),
            PyDateTime_DATE_GET_MICROSECOND(object) / 1000);
        value = QDateTime(date(), time);
        return true;
    }
    if (PyDate_Check(object)) {
        value = date();
        return true;
    }
    return false;
}

bool integerToVariant(PyObject* object, QVariant& value)
{
    int overflow = 0;
    const long long number = PyLong_AsLongLongAndOverflow(object, &overflow);
    if (overflow == 0) {
        const bool isInt = number >= std::numeric_limits<int>::min() && number <= std::numeric_limits<int>::max();
        value = isInt ? QVariant(int(number)) : QVariant(qint64(number));
        return true;
    }
    const unsigned long long large = PyLong_AsUnsignedLongLong(object);
    if (PyErr_Occurred()) {
        return false;
    }
    value = quint64(large);
    return true;
}

bool sequenceToVariant(PyObject* object, QVariant& value)
{
    const PythonReference items(PySequence_Fast(object, "not a sequence"));
    if (!items) {
        return false;
    }
    QVariantList list;
    list.reserve(int(PySequence_Fast_GET_SIZE(items.get())));
    for (Py_ssize_t i = 0; i < PySequence_Fast_GET_SIZE(items.get()); ++i) {
        QVariant item;
        if (!PythonValue::toVariant(PySequence_Fast_GET_ITEM(items.get(), i), item)) {
            return false;
        }
        list.append(item);
    }
    value = list;
    return true;
}

bool dictionaryToVariant(PyObject* object, QVariant& value)
{
    QVariantMap map;
    PyObject* key = nullptr;
    PyObject* item = nullptr;
    for (Py_ssize_t position = 0; PyDict_Next(object, &position, &key, &item);) {
        const PythonReference keptKey = PythonReference::borrowed(key);
        const PythonReference kept = PythonReference::borrowed(item);
        QVariant converted;
        if (!PythonValue::toVariant(item, converted)) {
            return false;
        }
        map.insert(PythonValue::describe(key), converted);
    }
    value = map;
    return true;
}

/// Numbers and sequences of other libraries, like those of numpy, or any object as it is.
bool otherToVariant(PyObject* object, QVariant& value)
{
    if (toDateTime(object, value)) {
        return true;
    }
    if (PyIndex_Check(object)) {
        if (const PythonReference number{PyNumber_Index(object)}) {
            return integerToVariant(number.get(), value);
        }
        PyErr_Clear();
    }
    const PyNumberMethods* const numbers = Py_TYPE(object)->tp_as_number;
    const bool isSequence = PySequence_Check(object) && PyObject_HasAttrString(object, "__len__");
    if (numbers && numbers->nb_float && !isSequence) {
        value = PyFloat_AsDouble(object);
        return !PyErr_Occurred();
    }
    if (isSequence) {
        if (sequenceToVariant(object, value)) {
            return true;
        }
        PyErr_Clear();
    }
    value = QVariant::fromValue(PythonReference::borrowed(object));
    return true;
}

} // namespace

PyObject* PythonValue::fromString(const QString& text)
{
    const auto isSurrogate = [](QChar c) { return c.isSurrogate(); };
    if (std::any_of(text.begin(), text.end(), isSurrogate)) {
        int order = 0;
        return PyUnicode_DecodeUTF16(reinterpret_cast<const char*>(text.utf16()), text.size() * 2, "replace", &order);
    }
    return PyUnicode_FromKindAndData(PyUnicode_2BYTE_KIND, text.utf16(), text.size());
}

PyObject* PythonValue::fromVariant(const QVariant& value)
{
    switch (value.userType()) {
    case QMetaType::UnknownType:
    case QMetaType::Nullptr:
        Py_RETURN_NONE;
    case QMetaType::Bool:
        return PyBool_FromLong(value.toBool());
    case QMetaType::Int:
        return PyLong_FromLong(value.toInt());
    case QMetaType::UInt:
    case QMetaType::LongLong:
        return PyLong_FromLongLong(value.toLongLong());
    case QMetaType::ULongLong:
        return PyLong_FromUnsignedLongLong(value.toULongLong());
    case QMetaType::Double:
        return PyFloat_FromDouble(value.toDouble());
    case QMetaType::QString:
        return fromString(value.toString());
    case QMetaType::QByteArray: {
        const QByteArray bytes = value.toByteArray();
        return PyBytes_FromStringAndSize(bytes.constData(), bytes.size());
    }
    case QMetaType::QObjectStar:
        return PythonObjects::fromObject(value.value<QObject*>());
    case QMetaType::QStringList:
        return listFrom(value.toStringList());
    case QMetaType::QVariantList:
        return listFrom(value.toList());
    case QMetaType::QVariantMap:
    case QMetaType::QVariantHash:
        return dictionaryFrom(value.toMap());
    case QMetaType::QDate:
    case QMetaType::QDateTime:
        return dateTimeFrom(value.toDateTime());
    default:
        break;
    }
    if (value.userType() == qMetaTypeId<PythonReference>()) {
        return value.value<PythonReference>().release();
    }
    if (ScriptRecord::isRecord(value.userType())) {
        return recordFrom(value);
    }
    const QVariant plain = ScriptType::toScript(value);
    return plain.userType() == value.userType() ? PythonObjects::fromUnknown(value) : fromVariant(plain);
}

bool PythonValue::toVariant(PyObject* object, QVariant& value)
{
    if (object == Py_None) {
        value = QVariant();
        return true;
    }
    if (PyUnicode_Check(object)) {
        value = toString(object);
        return true;
    }
    if (PyBool_Check(object)) {
        value = object == Py_True;
        return true;
    }
    if (PyLong_Check(object)) {
        return integerToVariant(object, value);
    }
    if (PyFloat_Check(object)) {
        value = PyFloat_AS_DOUBLE(object);
        return true;
    }
    if (PythonObjects::toVariant(object, value)) {
        return true;
    }
    if (PyBytes_Check(object)) {
        value = QByteArray(PyBytes_AS_STRING(object), int(PyBytes_GET_SIZE(object)));
        return true;
    }
    if (PyByteArray_Check(object)) {
        value = QByteArray(PyByteArray_AS_STRING(object), int(PyByteArray_GET_SIZE(object)));
        return true;
    }
    if (Py_EnterRecursiveCall(" in a value that contains itself") != 0) {
        return false;
    }
    const bool isConverted = PyList_Check(object) || PyTuple_Check(object) ? sequenceToVariant(object, value)
                             : PyDict_Check(object)                        ? dictionaryToVariant(object, value)
                                                                           : otherToVariant(object, value);
    Py_LeaveRecursiveCall();
    return isConverted;
}

QString PythonValue::toString(PyObject* text)
{
    const Py_ssize_t length = PyUnicode_GET_LENGTH(text);
    switch (PyUnicode_KIND(text)) {
    case PyUnicode_1BYTE_KIND:
        return QString::fromLatin1(reinterpret_cast<const char*>(PyUnicode_1BYTE_DATA(text)), int(length));
    case PyUnicode_2BYTE_KIND:
        return QString(reinterpret_cast<const QChar*>(PyUnicode_2BYTE_DATA(text)), int(length));
    default:
        return QString::fromUcs4(reinterpret_cast<const char32_t*>(PyUnicode_4BYTE_DATA(text)), int(length));
    }
}

QString PythonValue::describe(PyObject* object)
{
    if (PyUnicode_Check(object)) {
        return toString(object);
    }
    const PythonReference text(PyObject_Str(object));
    if (!text) {
        PyErr_Clear();
        return {};
    }
    return toString(text.get());
}
