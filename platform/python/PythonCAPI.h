#pragma once

// Python has members named "slots", which is a macro of Qt's.
#pragma push_macro("slots")
#undef slots
#include <Python.h>
#pragma pop_macro("slots")

#include <utility>

/// Holds one reference to a Python object.
class PythonReference
{
public:
    PythonReference() = default;
    /// Takes the reference that the caller has.
    explicit PythonReference(PyObject* object) : _object(object) {}
    PythonReference(const PythonReference& other) : _object(other._object) { Py_XINCREF(_object); }
    PythonReference(PythonReference&& other) noexcept : _object(std::exchange(other._object, nullptr)) {}
    ~PythonReference()
    {
        if (_object) {
            const PyGILState_STATE state = PyGILState_Ensure(); // Qt may delete it anywhere
            Py_DECREF(_object);
            PyGILState_Release(state);
        }
    }
    PythonReference& operator=(PythonReference other) noexcept
    {
        std::swap(_object, other._object);
        return *this;
    }

    static PythonReference borrowed(PyObject* object)
    {
        Py_XINCREF(object);
        return PythonReference(object);
    }

    PyObject* get() const { return _object; }
    PyObject* release() { return std::exchange(_object, nullptr); }
    explicit operator bool() const { return _object != nullptr; }

private:
    PyObject* _object = nullptr;
};
