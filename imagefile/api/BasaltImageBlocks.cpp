/*
 * Splits the transfer of an image block into the unit blocks that a format module takes. A layout
 * must be set first: applyLayout asks the module through queryModule, settles open sizes in
 * chooseUnit, tests the outcome with fits and prepares _counter and _reorder. After that,
 * transferBlock walks the counter over the region and passes one unit after another to
 * transferUnit, which takes it through the reorder object and the module. In sequential access,
 * _nextUnit is the index of the unit that must come next. The method transferImage does layout and
 * transfer in one call.
 */
#include "BasaltimageIO.h"

#include "BasaltfileHandleBase.h"

#include <algorithm>

namespace {

/// Unit blocks whose size the format leaves open grow to about this many bytes.
const int64_t unitBytes = 4096;

/// A divisor of `size` near what fits into the budget.
int grownSize(int size, int64_t wanted)
{
    // Starts at the wanted size, looks one above it and then searches downwards, at the latest to
    // 1. For a size of 100, a wish for 9 gives 10 and a wish for 7 gives 5.
    int64_t grown = std::min<int64_t>(std::max<int64_t>(2, wanted), size);
    if (size % grown != 0) {
        ++grown;
        while (size % grown != 0) {
            --grown;
        }
    }
    return int(grown);
}

} // namespace

/// Asks the module which blocks it takes. Its order becomes one of all dimensions; it stays empty when any will do.
int BasaltimageIO::queryModule(bool isRandom, Ints& blockSize, Ints& strides, Ints& order) const
{
    if (!_module || _extents.empty() || !_file) {
        return kBasalterrNotInitialized;
    }
    const int count = int(_extents.size());
    // Dimensions that the module doesn't name stay at -1.
    order.assign(_extents.size(), -1);
    const int error = _isWriting
                          ? _module->getWriteBlockLayout(isRandom, blockSize.data(), strides.data(), order.data())
                          : _module->getReadBlockLayout(isRandom, blockSize.data(), strides.data(), order.data());
    if (error) {
        return error;
    }
    for (size_t i = 0; i < _extents.size(); ++i) {
        if (blockSize[i] < 0) {
            return kBasalterrBadModuleParameter;
        }
        // A size of 0 passes through and means that the module leaves it open.
        blockSize[i] = std::min(blockSize[i], _extents[i]);
        // With one step in a dimension its stride is never used; 0 lets chooseUnit put in the
        // caller's.
        if (_extents[i] == 1 || blockSize[i] == 1) {
            strides[i] = 0;
        }
    }
    // A sample size of 0 stands for samples of one bit. Their blocks must end at a byte border,
    // unless they reach across the whole dimension.
    if (_sampleSize == 0 && blockSize[0] % 8 != 0 && blockSize[0] < _extents[0]) {
        return kBasalterrBadModuleParameter;
    }

    const bool isOrdered = order[0] >= 0;
    // Cuts the list at the first negative entry, so {1, -1, -1} becomes {1}.
    order.resize(size_t(std::find_if(order.begin(), order.end(), [](int d) { return d < 0; }) - order.begin()));
    for (int d = 0; d < count; ++d) {
        if (std::find(order.begin(), order.end(), d) != order.end()) {
            continue;
        }
        // If the module gives an order, a dimension that it leaves out must be covered by one
        // block, as there would be no rule for stepping through it.
        if (isOrdered && blockSize[size_t(d)] != _extents[size_t(d)]) {
            return kBasalterrBadModuleParameter;
        }
        // A sequence without an order from the module runs through the dimensions as they are
        // numbered. For random access the list stays empty.
        if (isOrdered || !isRandom) {
            order.push_back(d);
        }
    }
    // A dimension named twice shows up as a list that is too long: with two dimensions, {0, 0}
    // gets the missing 1 appended and has three entries.
    if (order.size() > _extents.size() || (!order.empty() && *std::max_element(order.begin(), order.end()) >= count)) {
        return kBasalterrBadModuleParameter;
    }
    return isOrdered && isRandom ? int(kBasalterrNoRandomAccess) : 0;
}

/// A format that dictates the order of its blocks appends them: it can't go back to the first.
bool BasaltimageIO::canStartAgain() const
{
    if (_unitsWritten == 0) {
        return true;
    }
    // Sizes of 0 leave the choice to the module; only the result code matters here.
    Ints block(_extents.size()), strides(_extents.size()), order;
    return queryModule(true, block, strides, order) != kBasalterrNoRandomAccess;
}

int BasaltimageIO::getBufferLayout(bool isRandom, int* blockSize, int* strides, int* order)
{
    const size_t count = _extents.size();
    Ints block(count), steps(count), directions;
    if (blockSize) {
        std::copy_n(blockSize, count, block.begin());
    }
    if (strides) {
        std::copy_n(strides, count, steps.begin());
    }
    if (const int error = queryModule(isRandom, block, steps, directions)) {
        return error;
    }
    if (blockSize) {
        std::copy(block.begin(), block.end(), blockSize);
    }
    if (strides) {
        std::copy(steps.begin(), steps.end(), strides);
    }
    if (order) {
        // Entries beyond the known directions are -1, so an order that is -1 throughout tells the
        // caller that any will do.
        std::fill_n(order, count, -1);
        std::copy(directions.begin(), directions.end(), order);
    }
    return 0;
}

/// Settles the sizes that the module left open.
int BasaltimageIO::chooseUnit(Ints& unit, Ints& unitStrides, const Ints& callerBlock) const
{
    const size_t count = unit.size();
    for (size_t i = 0; i < count; ++i) {
        if (callerBlock[i] < 1) {
            return kBasalterrBadBlockSize;
        }
        // Where the stride is open or makes no difference, the caller's is taken, so that equal
        // layouts are recognised and need no copy.
        if (unitStrides[i] == 0 || unit[i] == 1 || callerBlock[i] == 1) {
            unitStrides[i] = _bufferStrides[i];
        }
    }
    const bool isSame = unitStrides == _bufferStrides && !_colorConversion;
    int64_t samples = 1;
    BasaltVector<size_t> open;
    for (size_t i = 0; i < count; ++i) {
        // With equal layouts an open size takes in the caller's whole block, since no buffer is
        // needed. Otherwise it starts at 1 and may grow below. The first dimension of one-bit
        // samples is not split.
        if (unit[i] != 0) {
            samples *= unit[i];
        } else if (isSame || callerBlock[i] == 1 || (i == 0 && _sampleSize == 0)) {
            unit[i] = callerBlock[i];
        } else {
            unit[i] = 1;
            open.push_back(i);
        }
    }
    int64_t bytes = _sampleSize ? samples * _sampleSize : (samples + 7) / 8;
    // Dimensions with the smallest stride grow first, which keeps a unit block close together in
    // the module's memory.
    std::stable_sort(open.begin(), open.end(), [&](size_t a, size_t b) { return unitStrides[a] < unitStrides[b]; });
    for (const size_t i : open) {
        if (bytes >= unitBytes) {
            break;
        }
        // Starting from 3 bytes, an open size of 1000 is taken whole, as 4096 / 3 allows 1365.
        // That makes 3000 bytes; a next one of 800 grows to 2, the least that grownSize tries, and
        // 6000 bytes end the loop.
        unit[i] = grownSize(callerBlock[i], unitBytes / bytes);
        bytes *= unit[i];
    }
    return 0;
}

/// Whether a block consists of whole unit blocks, which in a sequence must also follow one another.
bool BasaltimageIO::fits(const int* start, const int* size, const Ints& unit, const Ints& order, bool isRandom) const
{
    for (size_t i = 0; i < _extents.size(); ++i) {
        const int64_t end = int64_t(start[i]) + size[i];
        // A block that is no multiple of the unit may only end at the border of the image. The
        // division needs units that chooseUnit has settled, as an open size is 0.
        if (size[i] < 1 || end > _extents[i] || (size[i] % unit[i] != 0 && end != _extents[i])) {
            return false;
        }
    }
    if (isRandom) {
        return true;
    }
    // One dimension may have several unit blocks. Slower ones have one, faster ones all.
    const auto several = std::find_if(order.rbegin(), order.rend(), [&](int d) { return size[d] > unit[size_t(d)]; });
    // The search starts at the slowest dimension. With an image of 100 x 80 and units of 50 x 1, a
    // block of 100 x 10 passes, but one of 50 x 10 does not: its units would not follow one
    // another.
    return several == order.rend() ||
           std::all_of(several + 1, order.rend(), [&](int d) { return size[d] == _extents[size_t(d)]; });
}

int BasaltimageIO::setBufferLayout(bool isRandom, const int* blockSize, const int* strides)
{
    if (!_module || _extents.empty() || !_file) {
        return kBasalterrNotInitialized;
    }
    if (!blockSize || !strides) {
        return kBasalterrInvalidParameter;
    }
    if (_sampleSize == 0 && blockSize[0] % 8 != 0 && blockSize[0] < _extents[0]) {
        return kBasalterrBadBlockSize;
    }
    // A new layout starts counting at the first unit, which a format that appends can't do once
    // something is written.
    if (!canStartAgain()) {
        return kBasalterrBadBlockPosition;
    }
    const Ints block(blockSize, blockSize + _extents.size());
    _bufferStrides.assign(strides, strides + _extents.size());
    // The caller's block goes in twice: once as the limit and once as the proposal that the module
    // may change.
    return applyLayout(isRandom, block, block, _bufferStrides);
}

int BasaltimageIO::applyLayout(bool isRandom, const Ints& blockSize, Ints unit, Ints unitStrides)
{
    // Stays empty if a step below fails, and transferBlock then refuses to work with a half-made
    // layout.
    _reorder.reset();
    // Packed bits have no gaps between them, so the stride of the first dimension must be 1 once
    // it goes beyond a byte.
    if (_sampleSize == 0 && _extents[0] > 8 && _bufferStrides[0] != 1) {
        return kBasalterrInvalidParameter;
    }
    // A dimension of size 1 is never stepped along. Equal strides of 0 keep it from making the two
    // layouts look different.
    for (size_t i = 0; i < _extents.size(); ++i) {
        if (_extents[i] == 1) {
            _bufferStrides[i] = unitStrides[i] = 0;
        }
    }
    Ints order;
    int error = queryModule(isRandom, unit, unitStrides, order);
    if (!error) {
        error = chooseUnit(unit, unitStrides, blockSize);
    }
    const Ints origin(_extents.size());
    // Must follow chooseUnit, because fits divides by the unit sizes.
    if (!error && !fits(origin.data(), blockSize.data(), unit, order, isRandom)) {
        error = kBasalterrBadBlockSize;
    }
    if (error) {
        return error;
    }

    // The counter needs a complete order even where the module accepts any.
    if (order.empty()) {
        for (int d = 0; d < int(_extents.size()); ++d) {
            order.push_back(d);
        }
    }
    _isRandom = isRandom;
    _unitStrides = unitStrides;
    _counter.setStep(unit);
    _counter.setOrder(order);
    _counter.setBox(origin.data(), _extents.data());
    _nextUnit = 0;
    if (_sampleSize == 0) {
        // The reorder object moves bytes and not bits, so 20 samples become 3 bytes. The counter
        // has taken its step before this and goes on counting samples.
        unit[0] = int((int64_t(unit[0]) + 7) / 8);
    }
    // A color conversion asks for a copy, so that it changes the module's block and not the
    // caller's data.
    _reorder = BasaltblockReorder::create(
        {std::max(1, _sampleSize), int(unit.size()), unit.data(), unitStrides.data(), _bufferStrides.data()},
        _isWriting ? BasaltblockReorder::Write : BasaltblockReorder::Read, bool(_colorConversion));
    return 0;
}

// Rounds up for a last unit that is cut off: an extent of 100 with steps of 30 gives 99 / 30 + 1 =
// 4.
int64_t BasaltimageIO::unitCount(int dimension) const
{
    return (_extents[size_t(dimension)] - 1) / _counter.step()[size_t(dimension)] + 1;
}

int64_t BasaltimageIO::totalUnits() const
{
    if (_counter.step().empty()) {
        return -1;
    }
    int64_t total = 1;
    for (const int d : _counter.order()) {
        total *= unitCount(d);
    }
    return total;
}

// Counts units as digits of a number, with the fastest dimension lowest. With 4 units in dimension
// 0 and steps of 30 and 1, position {60, 2} gives 2 + 2 * 4 = 10.
int64_t BasaltimageIO::indexOf(const int* position) const
{
    int64_t index = 0;
    int64_t factor = 1;
    for (const int d : _counter.order()) {
        index += position[d] / _counter.step()[size_t(d)] * factor;
        factor *= unitCount(d);
    }
    return index;
}

int BasaltimageIO::getNextBlockPos(int* position) const
{
    if (!_reorder) {
        return kBasalterrNotInitialized;
    }
    if (!position) {
        return kBasalterrInvalidParameter;
    }
    if (_nextUnit >= totalUnits()) {
        return kBasalterrBadBlockPosition;
    }
    // Reverses indexOf: 10 leaves 10 % 4 = 2, which is position 60, and 10 / 4 = 2 for the next
    // dimension.
    int64_t rest = _nextUnit;
    for (const int d : _counter.order()) {
        position[d] = int(rest % unitCount(d)) * _counter.step()[size_t(d)];
        rest /= unitCount(d);
    }
    return 0;
}

int BasaltimageIO::transferBlock(void* data, const int* position, const int* size)
{
    if (!_module || _extents.empty() || !_file || !_reorder || (_isWriting && !_isHeaderWritten)) {
        return kBasalterrNotInitialized;
    }
    if (!data || !position || !size) {
        return kBasalterrInvalidParameter;
    }
    Ints clipped(_extents.size());
    for (size_t i = 0; i < _extents.size(); ++i) {
        if (position[i] < 0 || position[i] >= _extents[i] || position[i] % _counter.step()[i] != 0) {
            return kBasalterrBadBlockPosition;
        }
        // Blocks at the border may be given in full size: 30 at position 90 of 100 becomes 10.
        clipped[i] = std::min(size[i], _extents[i] - position[i]);
    }
    if (!_isRandom) {
        const int64_t index = indexOf(position);
        // A sequence goes on with the next unit or returns to the first, if the format can still
        // do so.
        if (index != _nextUnit && (index != 0 || !canStartAgain())) {
            return kBasalterrBadBlockPosition;
        }
        _nextUnit = index;
    }
    if (!fits(position, clipped.data(), _counter.step(), _counter.order(), _isRandom)) {
        return kBasalterrBadBlockSize;
    }

    _counter.setBox(position, clipped.data());
    int error = 0;
    do {
        int64_t offset = 0;
        for (size_t i = 0; i < _extents.size(); ++i) {
            // Multiplied in 64 bits, as the offset in a large buffer may exceed an int.
            const int64_t distance = int64_t(_counter.position()[i] - position[i]) * _bufferStrides[i];
            offset += i == 0 && _sampleSize == 0 ? distance / 8 : distance;
        }
        error =
            _module->setConditionError(Basaltguard([&] { return transferUnit(static_cast<char*>(data) + offset); }));
        ++_nextUnit;
        _unitsWritten += _isWriting;
    } while (!error && _counter.increment());
    // Keeps the first write error, which later blocks don't replace.
    if (_isWriting && !_writeError) {
        _writeError = error;
    }
    return error;
}

int BasaltimageIO::transferUnit(char* address)
{
    const int* const position = _counter.position();
    const int* const size = _counter.size();
    Ints bytes;
    // The module gets the size in samples and the reorder object in bytes, which differ only for
    // one-bit samples.
    const int* copied = size;
    if (_sampleSize == 0) {
        bytes.assign(size, size + _extents.size());
        bytes[0] = int((int64_t(size[0]) + 7) / 8);
        copied = bytes.data();
    }
    if (!_isWriting) {
        const int error = _module->readBlock(_reorder->blockBuffer(address), position, size, _unitStrides.data());
        // A warning still brings usable data, so the block is moved to the caller. After a failure
        // the buffer is not copied.
        if (!BasaltisFailure(error)) {
            _reorder->reorderBlock(address, copied);
        }
        return error;
    }
    // The copy comes before the conversion, which then works on the module's buffer.
    void* const block = _reorder->reorderBlock(address, copied);
    if (_colorConversion && position[_extents.size() - 1] == 0) {
        _colorConversion->convertBlock(block, size, _unitStrides.data());
    }
    return _module->writeBlock(block, position, size, _unitStrides.data());
}

int BasaltimageIO::transferImage(void* data, const int* size, const int* strides)
{
    if (!_module || _extents.empty() || !_file) {
        return kBasalterrNotInitialized;
    }
    if (!data || !strides) {
        return kBasalterrInvalidParameter;
    }
    Ints region = _extents;
    // Without a size the region is the whole image; larger sizes are cut to it.
    for (size_t i = 0; size && i < region.size(); ++i) {
        region[i] = std::min(size[i], _extents[i]);
    }
    _bufferStrides.assign(strides, strides + _extents.size());
    // Blocks of a part of the image don't follow one another, unless the format insists.
    const bool isPart = region != _extents;
    int error = applyLayout(isPart, region, region, _bufferStrides);
    // The first attempt got its unit and strides by value, so the second starts from the same
    // proposal. In sequence, fits still refuses a part whose units don't follow one another.
    if (isPart && error == kBasalterrNoRandomAccess) {
        error = applyLayout(false, region, region, _bufferStrides);
    }
    const Ints origin(_extents.size());
    return error ? error : transferBlock(data, origin.data(), region.data());
}

// Counts like an odometer, with the dimension that comes first in the order turning fastest. With
// size {100, 80} and step {50, 40}, the position goes from {0, 0} to {50, 0}, {0, 40} and {50,
// 40}; the next call sets it back to {0, 0} and reports the end with an error code. The first
// argument is the index of the last dimension, not their number.
int BasaltblockIncrement(int lastDimension, const int* size, const int* step, const int* order, int* position)
{
    if (lastDimension < 0 || !size || !step || !order || !position) {
        return kBasalterrInvalidParameter;
    }
    for (int i = 0; i <= lastDimension; ++i) {
        const int d = order[i];
        // In 64 bits, so that a step beyond the largest int still compares as past the end.
        const int64_t next = int64_t(position[d]) + step[d];
        position[d] = next >= size[d] ? 0 : int(next);
        if (next < size[d]) {
            return 0;
        }
    }
    return kBasalterrBadBlockPosition;
}
