/*
 * Rewrites an image's channels one at a time through a function that gets the old value and the
 * largest one its type holds. Both filters check the formats first, then hand their arithmetic to
 * one shared loop for one or two bytes per channel. Source and destination may be the same image,
 * as each value is read before its place is written.
 */
#include "bxImageFilter.h"

#include "bxVoxelLoop.h"

namespace {

std::atomic<int> numFilters{0};

template <class Value, class Change> void changeValues(const bxImage& source, bxImage& destination, Change change)
{
    const Value* const from = source.getRow<Value>(0, 0);
    std::transform(
        from, from + source.getNumBytes() / sizeof(Value), destination.getRow<Value>(0, 0),
        [&](Value value) { return Value(change(value, int(Value(-1)))); });
}

/// change(value, largest) gives the new value of every channel, from 0 to largest.
template <class Change> void changeChannels(const bxImage& source, bxImage& destination, Change change)
{
    if (source.getNumBytesPerChannel() == 1) {
        changeValues<uint8_t>(source, destination, change);
    } else {
        changeValues<uint16_t>(source, destination, change);
    }
}

} // namespace

int bxImageFilter::getNumInstances()
{
    return numFilters;
}

bxImageFilter::bxImageFilter()
{
    ++numFilters;
}

bxImageFilter::~bxImageFilter()
{
    --numFilters;
}

bool bxScaleFilter::apply(const bxImage& source, bxImage& destination)
{
    if (!source.hasSameFormat(destination) || source.getLayout() == bxImage::Layout::Other) {
        return false;
    }
    changeChannels(source, destination, [this](int value, int largest) {
        // A scale of 0.5 turns 5 into 2.5 and so into 3; a scale of 2 turns 200 in one byte into
        // 255.
        return bxRoundInto(float(value) * _scale, float(largest));
    });
    return true;
}

bool bxClampFilter::apply(const bxImage& source, bxImage& destination)
{
    if (!source.hasSameFormat(destination) || source.getNumChannels() != 1 || source.getNumBytesPerChannel() > 2) {
        return false;
    }
    // The bounds are settled after the format check, so a refused image can't fix them.
    if (_lower < 0) {
        _lower = source.getMinValue();
    }
    if (_upper < 0) {
        _upper = source.getMaxValue();
    }
    changeChannels(source, destination, [this](int value, int largest) {
        // If the bounds cross, the lower one wins.
        return std::clamp(std::max(_lower, std::min(_upper, value)), 0, largest);
    });
    return true;
}
