#include "SoGlobalTraceBuffer.h"

kx::TraceBuffer<uint16_t> SoGlobalTraceBuffer;
