#include "gn.h"

void gn::Init()
{
    _isInited(1);
}

int gn::isInitialized()
{
    return _isInited(0);
}

int gn::_isInited(int doInit)
{
    static int initialised = 0;
    if (doInit && !initialised) {
        initialised = _loadExtensions();
    }
    return initialised;
}

int gn::_loadExtensions()
{
    // Entry points are taken from GLEW at the moment of use.
    return 1;
}
