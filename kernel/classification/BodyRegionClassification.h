#pragma once

#include "SortvoxExport.h"

#include <cstdint>

enum BodyRegionResult : int32_t {
    BODY_REGION_NONE = 0,
    BODY_REGION_HEAD = 1, ///< with or without other regions
    BODY_REGION_OTHER = 2 ///< neck, lung, liver, abdomen, lower bones or legs, and no head
};

/// Tells whether a CT volume shows a head, other parts of a body, or neither.
///
/// The answer is a rule of thumb, tried on few scans, and not for diagnosis. Mod_CTDataClassification tells more.
class SORTVOX_EXPORT BodyRegionClassification
{
public:
    /// Once before the first classification, on the thread that makes all of them.
    static void initKX();

    /// `slices` is an array from malloc, which this call frees, of `dimZ` transverse slices of CT values, which stay
    /// the caller's. `worldMatrix` has 16 numbers, row after row, and maps voxels to millimetres, with y growing to the
    /// patient's back and z to the head. What cannot be classified gives BODY_REGION_NONE and a kernel error.
    static void
    classifyVolume(short** slices, int dimX, int dimY, int dimZ, const double* worldMatrix, BodyRegionResult& result);
};
