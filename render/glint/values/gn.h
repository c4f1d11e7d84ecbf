#pragma once

#include "GlintExport.h"

/// The library's initialisation state. Glint needs no context to start; whoever draws with it has initialised GLEW.
///
/// Throughout the library problems are reported as a line on standard error or by a result, never by an exception.
class GLINT_EXPORT gn
{
public:
    gn() { Init(); }

    static void Init();
    static int isInitialized();

private:
    static int _isInited(int doInit);
    static int _loadExtensions();
};
