#pragma once

#include "SoGlintExport.h"

/// Registers the library's nodes and elements. Loading the library does that.
class SOGLINT_EXPORT SoGlint
{
public:
    SoGlint() = delete;

    static void Init() { _isInited(1); }
    static int isInitialized() { return _isInited(0); }

private:
    static int _isInited(int doInit);
};
