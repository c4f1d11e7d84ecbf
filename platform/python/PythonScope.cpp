#include "PythonScope.h"

#include "PythonRelay.h"

PythonScope* PythonScope::_running = nullptr;
std::atomic<int> PythonScope::_depth{0};

PythonScope::~PythonScope()
{
    retire();
    // Functions and the scope they were defined in hold each other.
    PyDict_Clear(names());
}

void PythonScope::retire()
{
    const auto relays = std::exchange(_relays, {});
    for (PythonRelay* relay : relays) {
        relay->stop();
    }
}
