#pragma once

#include "bxRGBAColorTable.h"

// Classification without the card, by the first row of a table. A byte is its own index; two-byte values are shifted
// right until their declared range fits. RGBA voxels keep their colour and look up their alpha.

/// How far values up to maxValue are shifted right to index the table.
BRIXLIB_EXPORT int bxGetColorTableShift(int maxValue, const bxRGBAColorTable& table);

/// A new RGBA image; null for other layouts than the three known ones. Throws bxOutOfMemoryException.
BRIXLIB_EXPORT bxImagePointer bxApplyColorTable(const bxImage& image, bxRGBAColorTable& table);
/// Sets the destination up. False for other layouts.
BRIXLIB_EXPORT bool bxApplyColorTableInto(bxImage& destination, const bxImage& source, bxRGBAColorTable& table);
/// Looks up the last channel of an image with two or four channels of one byte.
BRIXLIB_EXPORT void bxApplyColorTableInPlace(bxImage& image, bxRGBAColorTable& table);
