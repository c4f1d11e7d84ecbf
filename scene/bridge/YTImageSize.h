#pragma once

#include "sceneBridgeExport.h"

#include <cstdint>

/// Position or extent in an image: space, channels, time points and a sixth dimension.
class SCENEBRIDGE_EXPORT YTImageSize
{
public:
    YTImageSize() = default;
    explicit YTImageSize(int64_t all);

    /// One line on standard output.
    void print() const;

    int64_t x = 0;
    int64_t y = 0;
    int64_t z = 0;
    int64_t c = 0;
    int64_t t = 0;
    int64_t u = 0;
};
