#include "PythonScope.h"

#include "PythonRelay.h"
#include "PythonValue.h"

PythonScope::Run* PythonScope::_innermost = nullptr;
std::atomic<int> PythonScope::_depth{0};

PythonScope::~PythonScope()
{
    retire();
    // Functions and the scope they were defined in hold each other. Threads that run them still need it, and leave it
    // to Python's collector.
    if (!PyThreadState_Next(PyInterpreterState_ThreadHead(PyInterpreterState_Get()))) {
        PyDict_Clear(names());
    }
}

PythonReference PythonScope::find(const QString& name) const
{
    const QStringList parts = name.split(QLatin1Char('.'));
    const PythonReference first(PythonValue::fromString(parts.first()));
    PythonReference value = PythonReference::borrowed(PyDict_GetItemWithError(names(), first.get()));
    for (int i = 1; value && i < parts.size(); ++i) {
        const PythonReference part(PythonValue::fromString(parts[i]));
        value = PythonReference(PyObject_GetAttr(value.get(), part.get()));
    }
    PyErr_Clear();
    return value;
}

void PythonScope::retire()
{
    const auto relays = std::exchange(_relays, {});
    for (PythonRelay* relay : relays) {
        relay->stop();
    }
}
