#pragma once

#include "bxImage.h"

// Moving voxels between layouts. Formats that a function does not name are passed over.

// The destination is set up by the caller. The planes of its slice k are bytes and begin at slice k of the source.
/// Alpha is the mean of the three.
BRIXLIB_EXPORT void bxInterleaveRGBPlanes(bxImage& destination, const bxImage& source);
BRIXLIB_EXPORT void bxInterleaveRGBAPlanes(bxImage& destination, const bxImage& source);
BRIXLIB_EXPORT void bxInterleaveLuminanceAlphaPlanes(bxImage& destination, const bxImage& source);
/// The low bytes come first.
BRIXLIB_EXPORT void bxInterleaveBytePlanesTo16Bit(bxImage& destination, const bxImage& source);

/// Voxel p from start to end gets the source's voxel sourceStart + (p - start) * sourceStep; a step of 0 repeats.
/// Both images have the same one of the three known layouts, and the caller keeps the boxes inside them.
BRIXLIB_EXPORT void bxCopySubImage(
    bxImage& destination, const bxImage& source, const bxInt3& sourceStart, const bxInt3& sourceStep,
    const bxInt3& start, const bxInt3& end);
/// The same, but RGBA voxels arrive with alpha 0.
BRIXLIB_EXPORT void bxCopySubImageRGB(
    bxImage& destination, const bxImage& source, const bxInt3& sourceStart, const bxInt3& sourceStep,
    const bxInt3& start, const bxInt3& end);
/// For the three known layouts and RGB.
BRIXLIB_EXPORT void bxClearSubImage(bxImage& image, const bxInt3& start, const bxInt3& end);

/// Sets the destination up. Two-byte values are scaled by 255 / (declared maximum - 1) and stop at 255.
BRIXLIB_EXPORT void bxConvertTo8Bit(bxImage& destination, const bxImage& source);
/// Sets the destination up with two channels: second (one byte, or the alpha of RGBA), then first (one byte).
BRIXLIB_EXPORT void bxCombineChannels(bxImage& destination, const bxImage& first, const bxImage& second);
/// One-byte values become the alpha of an RGBA image of the same size, two-byte values its upper two bytes.
BRIXLIB_EXPORT void bxMergeIntoAlpha(const bxImage& values, bxImage& rgba);

/// Axis 0 copies, 1 gives the order x, z, y and 2 the order y, z, x. Null for other axes and formats.
/// Throws bxOutOfMemoryException.
BRIXLIB_EXPORT bxImagePointer bxPermuteImageAxes(const bxImage& image, int axis);
