#pragma once

#include "bxRGBAColorTableTextureProvider.h"
#include "kxLUTFunction.h"

#include <tuple>

/// A lookup function of the kernel as a table of the renderer. It is rendered again only when something has changed.
class brixColorTable
{
public:
    /// The values of a volume as they are stored, and what these stand for.
    struct Range
    {
        int storedMin = 0;
        int storedMax = 255;
        double originalMin = 0;
        double originalMax = 255;
    };

    /// False when the function can't be rendered; then the provider keeps its table.
    bool update(kx::LUTFunction& function, const Range& range);

    const bxColorTableProviderPointer provider = bxRGBAColorTableTextureProvider::alloc();

private:
    /// The function's stamp, the number of entries and the original range.
    std::tuple<unsigned, int, double, double> _rendered;
    bool _isValid = false;
};
