#include "PythonScope.h"

#include "PythonRelay.h"

PythonScope* PythonScope::_running = nullptr;

PythonScope::~PythonScope()
{
    for (PythonRelay* relay : qAsConst(_relays)) {
        relay->stop();
    }
}
