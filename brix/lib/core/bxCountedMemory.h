#pragma once

#include "BrixlibExport.h"

#include <cstddef>
#include <cstdint>

/// malloc and free for voxels and vertices, counted. Null is not counted.
BRIXLIB_EXPORT void* bxCountedMalloc(size_t size);
BRIXLIB_EXPORT void bxCountedFree(void* block);

BRIXLIB_EXPORT uint64_t bxGetNumAllocations();
BRIXLIB_EXPORT uint64_t bxGetNumFrees();
BRIXLIB_EXPORT uint64_t bxGetNumBlocks();
/// To the log, if there is one yet.
BRIXLIB_EXPORT void bxPrintHeapInfo();
