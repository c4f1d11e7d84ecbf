#pragma once

#include "GlintExport.h"

/// The library's initialisation state. Glint needs no context to start; whoever draws with it has initialised GLEW.
///
/// Throughout the library problems are reported as a line on standard error or by a result, never by an exception. Its
/// objects are for one thread, on which callbacks come, too; to draw, that thread has the context.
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
