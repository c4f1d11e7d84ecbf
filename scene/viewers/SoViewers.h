#pragma once

#include "SoViewersExport.h"

/// Registers the viewer nodes "SoExaminerViewer" and "SoRenderArea". Called by whoever loads the library by name.
extern "C" SOVIEWERS_EXPORT void initORVAPlugin();
