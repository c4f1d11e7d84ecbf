#pragma once

#include "orvaSceneAdditionsExport.h"

#include "kxTraceBuffer.h"

/// The functions of the scene-graph libraries that are running and those entered last.
extern ORVASCENEADDITIONS_EXPORT kx::TraceBuffer<uint16_t> SoGlobalTraceBuffer;

/// First line of a traced function: SO_TRACE("SoDummy.cpp:SoDummy::initClass")
#define SO_TRACE(text) const ::kx::TraceScope soTraceScope(::SoGlobalTraceBuffer, ".\\" text)
