#include "PythonScope.h"

#include "PythonRelay.h"

PythonScope* PythonScope::_running = nullptr;

PythonScope::~PythonScope()
{
    retire();
}

void PythonScope::retire()
{
    const auto relays = std::exchange(_relays, {});
    for (PythonRelay* relay : relays) {
        relay->stop();
    }
}
