#include "PythonObjects.h"

#include "PythonInterpreter.h"
#include "PythonRelay.h"
#include "PythonValue.h"
#include "ScriptClass.h"

#include <array>
#include <cstddef>
#include <memory>
#include <new>
#include <QPointer>
#include <QThread>
#include <QVarLengthArray>
#include <structmember.h>

namespace {

/// A class's members by Python's own name objects, of which there is one for every name in a script.
struct PythonClass
{
    const ScriptClass* members = nullptr;
    QHash<PyObject*, ScriptClass::Member> byName;

    ScriptClass::Member find(PyObject* name)
    {
        const auto known = byName.constFind(name);
        if (known != byName.constEnd()) {
            return *known;
        }
        const ScriptClass::Member member = members->find(PythonValue::toString(name).toUtf8());
        if (PyUnicode_CHECK_INTERNED(name)) {
            Py_INCREF(name);
            byName.insert(name, member);
        }
        return member;
    }

    static PythonClass* of(const QObject* object)
    {
        static QHash<const ScriptClass*, std::shared_ptr<PythonClass>> classes;
        const ScriptClass* const members = &ScriptClass::of(object);
        std::shared_ptr<PythonClass>& found = classes[members];
        if (!found) {
            found = std::make_shared<PythonClass>(PythonClass{members, {}});
        }
        return found.get();
    }
};

struct ObjectWrapper
{
    PyObject_HEAD PyObject* weakReferences;
    QPointer<QObject> target;
    QObject* address;
    PythonClass* members;
};

/// A slot or a signal of one object.
struct BoundMember
{
    PyObject_HEAD vectorcallfunc call;
    ObjectWrapper* object;
    ScriptClass::Member member;
};

struct UnknownValue
{
    PyObject_HEAD QVariant* value;
};

PyTypeObject* _objectType = nullptr;
PyTypeObject* _methodType = nullptr;
PyTypeObject* _signalType = nullptr;
PyTypeObject* _unknownType = nullptr;
/// Each wrapper removes itself.
QHash<QObject*, ObjectWrapper*> _wrappers;
/// Wrappers that scripts were given lately stay a while, by their objects' addresses: signals bring the same objects
/// again and again. They are never destroyed: the process may end on another thread while this one has the interpreter.
std::array<PythonReference, 32>& _recent = *new std::array<PythonReference, 32>;

template <class Type> Type* as(PyObject* object)
{
    return reinterpret_cast<Type*>(object);
}

void setError(PyObject* type, const QString& text)
{
    PyErr_SetString(type, text.toUtf8().constData());
}

bool isObjectsThread()
{
    return QThread::currentThread() == PythonInterpreter::self()->thread();
}

/// Null, with an error, when the object is gone or can't be used here.
QObject* living(const ObjectWrapper* wrapper)
{
    if (!isObjectsThread()) {
        PyErr_Format(
            PyExc_RuntimeError,
            "%s can be used in the main thread only, for instance in a function that it calls with "
            "ctx.callWithInterval()",
            wrapper->members->members->name());
        return nullptr;
    }
    QObject* const object = wrapper->target;
    if (!object) {
        PyErr_Format(PyExc_RuntimeError, "this %s was deleted", wrapper->members->members->name());
    }
    return object;
}

/// True, with an error, when a script was stopped that the running one had called, be it by a change.
bool wasCalleeStopped()
{
    if (!PythonScope::takeStop()) {
        return false;
    }
    ScriptWatch::letCleanUp();
    PyErr_SetString(PyExc_KeyboardInterrupt, "interrupted by the user");
    return true;
}

void freeWrapper(PyObject* self)
{
    PyTypeObject* const type = Py_TYPE(self);
    type->tp_free(self);
    Py_DECREF(type);
}

// --- objects ---------------------------------------------------------------------------------------------------------

void deleteObject(PyObject* self)
{
    auto* const wrapper = as<ObjectWrapper>(self);
    if (wrapper->weakReferences) {
        PyObject_ClearWeakRefs(self);
    }
    if (_wrappers.value(wrapper->address) == wrapper) {
        _wrappers.remove(wrapper->address);
    }
    const QPointer<QObject> target = std::move(wrapper->target);
    wrapper->target.~QPointer();
    freeWrapper(self);
    if (!target) {
        return;
    }
    if (isObjectsThread()) {
        ScriptClass::dereferenced(target);
    } else {
        QMetaObject::invokeMethod(
            PythonInterpreter::self(), [target] { ScriptClass::dereferenced(target); }, Qt::QueuedConnection);
    }
}

PyObject* newBoundMember(ObjectWrapper* object, ScriptClass::Member member);

PyObject* getAttribute(PyObject* self, PyObject* name)
{
    auto* const wrapper = as<ObjectWrapper>(self);
    // What is known of the classes belongs to the objects' thread, too.
    if (!isObjectsThread()) {
        const bool isPythons = PythonValue::toString(name).startsWith(QLatin1String("__"));
        return isPythons || living(wrapper) ? PyObject_GenericGetAttr(self, name) : nullptr;
    }
    const ScriptClass::Member member = wrapper->members->find(name);
    switch (member.kind) {
    case ScriptClass::Kind::Method:
    case ScriptClass::Kind::Signal:
        return newBoundMember(wrapper, member);
    case ScriptClass::Kind::Property:
    case ScriptClass::Kind::Constant: {
        QObject* const object = living(wrapper);
        return object ? PythonValue::fromVariant(wrapper->members->members->read(object, member)) : nullptr;
    }
    case ScriptClass::Kind::None:
        break;
    }
    const QByteArray text = PythonValue::toString(name).toUtf8();
    if (text.startsWith("__")) {
        return PyObject_GenericGetAttr(self, name);
    }
    const QObject* const object = living(wrapper);
    if (!object) {
        return nullptr;
    }
    QVariant value;
    if (ScriptClass::findOther(object, text, value)) {
        return PythonValue::fromVariant(value);
    }
    PyErr_Format(PyExc_AttributeError, "%s has no member '%U'", wrapper->members->members->name(), name);
    return nullptr;
}

int setAttribute(PyObject* self, PyObject* name, PyObject* value)
{
    auto* const wrapper = as<ObjectWrapper>(self);
    QObject* const object = living(wrapper);
    QVariant converted;
    if (!object || (value && !PythonValue::toVariant(value, converted))) {
        return -1;
    }
    const ScriptClass::Member member = wrapper->members->find(name);
    if (value && member.kind == ScriptClass::Kind::Property) {
        const QString error = wrapper->members->members->write(object, member, converted);
        if (error.isEmpty()) {
            return PyErr_Occurred() || wasCalleeStopped() ? -1 : 0;
        }
        setError(PyExc_TypeError, error);
        return -1;
    }
    if (value && ScriptClass::writeOther(object, PythonValue::toString(name).toUtf8(), converted)) {
        return 0;
    }
    PyErr_Format(PyExc_AttributeError, "%s has no property '%U'", wrapper->members->members->name(), name);
    return -1;
}

PyObject* describeObject(PyObject* self)
{
    const auto* const wrapper = as<ObjectWrapper>(self);
    const QObject* const object = wrapper->target;
    const QString name = object ? object->objectName() : QStringLiteral("deleted");
    return PythonValue::fromString(
        QStringLiteral("%1(%2)").arg(QString::fromLatin1(wrapper->members->members->name()), name));
}

PyObject* listMembers(PyObject* self, PyObject*)
{
    const auto* const wrapper = as<ObjectWrapper>(self);
    QList<QByteArray> names = wrapper->members->members->names();
    // The main thread may be deleting the object.
    if (const QObject* object = isObjectsThread() ? wrapper->target.data() : nullptr) {
        names += ScriptClass::otherNames(object);
    }
    PyObject* const list = PyList_New(names.size());
    for (int i = 0; list && i < names.size(); ++i) {
        PyList_SET_ITEM(list, i, PyUnicode_FromStringAndSize(names[i].constData(), names[i].size()));
    }
    return list;
}

// --- slots and signals -----------------------------------------------------------------------------------------------

PyObject* callMember(PyObject* self, PyObject* const* arguments, size_t flags, PyObject* names)
{
    const auto* const bound = as<BoundMember>(self);
    if (names && PyTuple_GET_SIZE(names) > 0) {
        PyErr_SetString(PyExc_TypeError, "this function takes no arguments by name");
        return nullptr;
    }
    QObject* const object = living(bound->object);
    if (!object) {
        return nullptr;
    }
    const int count = int(PyVectorcall_NARGS(flags));
    QVarLengthArray<QVariant, 4> values(count);
    for (int i = 0; i < count; ++i) {
        if (!PythonValue::toVariant(arguments[i], values[i])) {
            return nullptr;
        }
    }
    // The call may delete the object, which the class outlives.
    const ScriptClass* const members = bound->object->members->members;
    QVariant result;
    const QString error = members->call(object, bound->member, values.constData(), count, result);
    if (!error.isEmpty()) {
        setError(PyExc_TypeError, error);
        return nullptr;
    }
    return wasCalleeStopped() ? nullptr : PythonValue::fromVariant(result);
}

PyObject* newBoundMember(ObjectWrapper* object, ScriptClass::Member member)
{
    PyTypeObject* const type = member.kind == ScriptClass::Kind::Signal ? _signalType : _methodType;
    auto* const bound = PyObject_New(BoundMember, type);
    if (bound) {
        Py_INCREF(object);
        bound->call = callMember;
        bound->object = object;
        bound->member = member;
    }
    return reinterpret_cast<PyObject*>(bound);
}

void deleteMember(PyObject* self)
{
    PyObject* const object = reinterpret_cast<PyObject*>(as<BoundMember>(self)->object);
    freeWrapper(self);
    Py_DECREF(object);
}

PyObject* compareMembers(PyObject* left, PyObject* right, int operation)
{
    if (Py_TYPE(left) != Py_TYPE(right) || (operation != Py_EQ && operation != Py_NE)) {
        Py_RETURN_NOTIMPLEMENTED;
    }
    const bool isEqual = as<BoundMember>(left)->object == as<BoundMember>(right)->object &&
                         as<BoundMember>(left)->member.index == as<BoundMember>(right)->member.index;
    return PyBool_FromLong(isEqual == (operation == Py_EQ));
}

Py_hash_t hashMember(PyObject* self)
{
    const auto* const bound = as<BoundMember>(self);
    return Py_hash_t(reinterpret_cast<quintptr>(bound->object) / 16 + size_t(bound->member.index));
}

PyObject* documentMember(PyObject* self, void*)
{
    const auto* const bound = as<BoundMember>(self);
    return PythonValue::fromString(bound->object->members->members->describe(bound->member));
}

PyObject* describeMember(PyObject* self)
{
    const PythonReference text(documentMember(self, nullptr));
    return text ? PyUnicode_FromFormat("<%U>", text.get()) : nullptr;
}

PyObject* connectSignal(PyObject* self, PyObject* function)
{
    const auto* const bound = as<BoundMember>(self);
    QObject* const object = living(bound->object);
    if (!object) {
        return nullptr;
    }
    if (!PyCallable_Check(function)) {
        PyErr_SetString(PyExc_TypeError, "connect() takes a function");
        return nullptr;
    }
    new PythonRelay(
        object, bound->object->members->members->signal(bound->member), PythonReference::borrowed(function));
    Py_RETURN_NONE;
}

PyObject* disconnectSignal(PyObject* self, PyObject* function)
{
    const auto* const bound = as<BoundMember>(self);
    const QObject* const object = living(bound->object);
    if (!object) {
        return nullptr;
    }
    return PyBool_FromLong(
        PythonRelay::disconnect(object, bound->object->members->members->signal(bound->member), function));
}

PyObject* emitSignal(PyObject* self, PyObject* arguments)
{
    return PyObject_Call(self, arguments, nullptr);
}

// --- other values ----------------------------------------------------------------------------------------------------

void deleteUnknown(PyObject* self)
{
    delete as<UnknownValue>(self)->value;
    freeWrapper(self);
}

PyObject* describeUnknown(PyObject* self)
{
    return PyUnicode_FromFormat("<%s>", as<UnknownValue>(self)->value->typeName());
}

template <class Function> PyType_Slot slot(int id, Function function)
{
    return {id, reinterpret_cast<void*>(function)};
}

PyTypeObject* newType(const char* name, size_t size, unsigned long flags, std::vector<PyType_Slot> all)
{
    all.push_back({0, nullptr});
    PyType_Spec specification = {
        name, int(size), 0, unsigned(Py_TPFLAGS_DEFAULT | Py_TPFLAGS_DISALLOW_INSTANTIATION | flags), all.data()};
    return reinterpret_cast<PyTypeObject*>(PyType_FromSpec(&specification));
}

} // namespace

bool PythonObjects::init()
{
    static PyMethodDef objectMethods[] = {{"__dir__", listMembers, METH_NOARGS, nullptr}, {}};
    static PyMemberDef objectMembers[] = {
        {"__weaklistoffset__", T_PYSSIZET, offsetof(ObjectWrapper, weakReferences), READONLY, nullptr}, {}};
    static PyMemberDef boundMembers[] = {
        {"__vectorcalloffset__", T_PYSSIZET, offsetof(BoundMember, call), READONLY, nullptr}, {}};
    static PyGetSetDef boundTexts[] = {{"__doc__", documentMember, nullptr, nullptr, nullptr}, {}};
    static PyMethodDef signalMethods[] = {
        {"connect", connectSignal, METH_O, nullptr},
        {"disconnect", disconnectSignal, METH_O, nullptr},
        {"emit", emitSignal, METH_VARARGS, nullptr},
        {}};

    _objectType = newType(
        "stelmar.Object", sizeof(ObjectWrapper), 0,
        {slot(Py_tp_dealloc, deleteObject), slot(Py_tp_getattro, getAttribute), slot(Py_tp_setattro, setAttribute),
         slot(Py_tp_repr, describeObject), slot(Py_tp_methods, objectMethods), slot(Py_tp_members, objectMembers)});
    std::vector<PyType_Slot> memberSlots = {slot(Py_tp_dealloc, deleteMember), slot(Py_tp_call, PyVectorcall_Call),
                                            slot(Py_tp_repr, describeMember),  slot(Py_tp_richcompare, compareMembers),
                                            slot(Py_tp_hash, hashMember),      slot(Py_tp_members, boundMembers),
                                            slot(Py_tp_getset, boundTexts)};
    _methodType = newType("stelmar.Method", sizeof(BoundMember), Py_TPFLAGS_HAVE_VECTORCALL, memberSlots);
    memberSlots.push_back(slot(Py_tp_methods, signalMethods));
    _signalType = newType("stelmar.Signal", sizeof(BoundMember), Py_TPFLAGS_HAVE_VECTORCALL, memberSlots);
    _unknownType = newType(
        "stelmar.Value", sizeof(UnknownValue), 0,
        {slot(Py_tp_dealloc, deleteUnknown), slot(Py_tp_repr, describeUnknown)});
    return _objectType && _methodType && _signalType && _unknownType;
}

PyObject* PythonObjects::fromObject(QObject* object)
{
    if (!object) {
        Py_RETURN_NONE;
    }
    ObjectWrapper* const known = _wrappers.value(object);
    // Another object may have lived at this address.
    if (known && known->target == object) {
        Py_INCREF(known);
        return reinterpret_cast<PyObject*>(known);
    }
    auto* const wrapper = PyObject_New(ObjectWrapper, _objectType);
    if (!wrapper) {
        return nullptr;
    }
    wrapper->weakReferences = nullptr;
    new (&wrapper->target) QPointer<QObject>(object);
    wrapper->address = object;
    wrapper->members = PythonClass::of(object);
    _wrappers.insert(object, wrapper);
    ScriptClass::referenced(object);
    // Objects without a parent may be waiting for the scripts to let go of them.
    if (object->parent()) {
        _recent[(reinterpret_cast<quintptr>(object) >> 5) % _recent.size()] =
            PythonReference::borrowed(reinterpret_cast<PyObject*>(wrapper));
    }
    return reinterpret_cast<PyObject*>(wrapper);
}

PyObject* PythonObjects::fromUnknown(const QVariant& value)
{
    auto* const unknown = PyObject_New(UnknownValue, _unknownType);
    if (unknown) {
        unknown->value = new QVariant(value);
    }
    return reinterpret_cast<PyObject*>(unknown);
}

bool PythonObjects::toVariant(PyObject* object, QVariant& value)
{
    if (Py_TYPE(object) == _objectType) {
        value = QVariant::fromValue(toObject(object));
        return true;
    }
    if (Py_TYPE(object) == _unknownType) {
        value = *as<UnknownValue>(object)->value;
        return true;
    }
    return false;
}

QObject* PythonObjects::toObject(PyObject* object)
{
    return Py_TYPE(object) == _objectType ? as<ObjectWrapper>(object)->target.data() : nullptr;
}
