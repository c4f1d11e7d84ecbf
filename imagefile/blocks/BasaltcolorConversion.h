#pragma once

#include "BasaltbaseClass.h"
#include "BasaltMemory.h"

#include <memory>

/// Turns luminance into inverted luminance and back, block by block. Only the first plane changes.
class BasaltcolorConversion : public BasaltbaseClass
{
public:
    BasaltcolorConversion() : BasaltbaseClass(ColorConversion) {}
    virtual void convertBlock(void* data, const int* size, const int* strides) const = 0;

    /// Null for equal colour spaces; 305 when one does not go into the other.
    static int
    create(std::unique_ptr<BasaltcolorConversion>& conversion, int from, int to, int dimensions, int bitDepth);
};
