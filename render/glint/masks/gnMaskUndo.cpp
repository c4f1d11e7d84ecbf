#include "gnMaskUndo.h"

#include "gnAllocate.h"
#include "kxSystemInfo.h"

#include <algorithm>
#include <chrono>
#include <climits>
#include <new>

gnMaskUndo::gnMaskUndo(unsigned sizeX, unsigned sizeY, unsigned sizeZ, std::uint16_t* data, unsigned numBufs)
    : gnMask(sizeX, sizeY, sizeZ, data), _slots(numBufs)
{
}

std::size_t gnMaskUndo::draw(GN_MASK_FIGURES figure, std::uint16_t bits, GN_MASK_OPS operation, std::uint16_t morphBits)
{
    if (!_undoing) {
        return gnMask::draw(figure, bits, operation, morphBits);
    }
    if (_applied == 0) {
        rememberStart();
    }
    const auto start = std::chrono::steady_clock::now();
    const std::size_t painted = gnMask::draw(figure, bits, operation, morphBits);
    const std::chrono::duration<float, std::milli> time = std::chrono::steady_clock::now() - start;
    addUndoEntry(time.count(), figure, bits, operation, morphBits);
    return painted;
}

void gnMaskUndo::rememberStart()
{
    const std::uint16_t* words = getMaskData();
    const bool empty = std::all_of(words, words + getSize(), [](std::uint16_t word) { return word == 0; });
    gnAllocateOrExit("Error in gnMaskUndo::gnMaskUndo: Not enough memory", [&] {
        _start = std::vector<std::uint16_t>(words, empty ? words : words + getSize());
    });
}

short gnMaskUndo::addUndoEntry(
    float milliseconds, GN_MASK_FIGURES figure, std::uint16_t bits, GN_MASK_OPS operation, std::uint16_t morphBits)
{
    _entries.resize(_applied);
    gnMaskUndoEntry entry{figure,       bits, operation, morphBits, getPrecision(), getRasterFunction(),
                          milliseconds, {},   {}};
    getTransform(entry.objectToMask, entry.maskToObject);
    try {
        _entries.push_back(entry);
    } catch (const std::bad_alloc&) {
        return 0;
    }
    ++_applied;
    takeSnapshotIfDue();
    return 1;
}

bool gnMaskUndo::isSnapshotDue() const
{
    if (_slots < 2) {
        return false;
    }
    double replayTime = 0;
    for (unsigned i = _snapshots.empty() ? 0 : _snapshots.back().undoIndex + 1; i < _applied; ++i) {
        replayTime += _entries[i].milliseconds;
    }
    return replayTime > _maxUndoTime;
}

void gnMaskUndo::takeSnapshotIfDue()
{
    if (!isSnapshotDue()) {
        return;
    }
    gnMaskBufEntry snapshot;
    if (_snapshots.size() + 1 >= _slots) {
        const auto dispensable = findDispensableSnapshot();
        snapshot = std::move(*dispensable);
        _snapshots.erase(dispensable);
    }
    // An undo takes longer without it.
    if (snapshot.words.empty() && !kx::SystemInfo::hasFreeMemory(getSize() * getTypeSize())) {
        return;
    }
    try {
        snapshot.words.assign(getMaskData(), getMaskData() + getSize());
        snapshot.undoIndex = _applied - 1;
        _snapshots.push_back(std::move(snapshot));
    } catch (const std::bad_alloc&) {
        // As above.
    }
}

/// The gaps between the others shall grow with their age.
std::vector<gnMaskUndo::gnMaskBufEntry>::iterator gnMaskUndo::findDispensableSnapshot()
{
    const auto gapWithout = [this](const gnMaskBufEntry& snapshot) {
        const size_t i = size_t(&snapshot - _snapshots.data());
        const unsigned before = i > 0 ? _snapshots[i - 1].undoIndex : 0;
        const unsigned after = i + 1 < _snapshots.size() ? _snapshots[i + 1].undoIndex : _applied;
        return double(after - before) / (_applied - snapshot.undoIndex);
    };
    return std::min_element(
        _snapshots.begin(), _snapshots.end(),
        [&](const gnMaskBufEntry& one, const gnMaskBufEntry& other) { return gapWithout(one) < gapWithout(other); });
}

unsigned gnMaskUndo::restoreAtMost(unsigned entries)
{
    while (!_snapshots.empty() && _snapshots.back().undoIndex >= entries) {
        _snapshots.pop_back();
    }
    if (!_snapshots.empty()) {
        const gnMaskBufEntry& snapshot = _snapshots.back();
        std::copy(snapshot.words.begin(), snapshot.words.end(), getMaskData());
        return snapshot.undoIndex + 1;
    }
    if (_start.empty()) {
        fillMaskVolume(0);
    } else {
        std::copy(_start.begin(), _start.end(), getMaskData());
    }
    return 0;
}

void gnMaskUndo::replay(const gnMaskUndoEntry& entry)
{
    const RasterFunction current = getRasterFunction();
    setRasterFunction(entry.rasterFunction);
    setPrecision(entry.precision);
    setTransform(entry.objectToMask, entry.maskToObject);
    gnMask::draw(entry.figure, entry.bits, entry.operation, entry.morphBits);
    setRasterFunction(current);
}

unsigned gnMaskUndo::undo(unsigned steps)
{
    if (steps == 0 || _applied == 0) {
        return steps;
    }
    const unsigned target = _applied - std::min(steps, _applied);

    const short boxesActive = isBBStackActive();
    activateBBStack(0);
    _applied = restoreAtMost(target);
    while (_applied < target) {
        replay(_entries[_applied++]);
        takeSnapshotIfDue();
    }
    activateBBStack(boxesActive);
    // A new box: renderers have already seen the top one.
    pushEmptyBBox();
    expandBoxToVolume();
    return steps;
}

unsigned gnMaskUndo::redo(unsigned steps)
{
    steps = std::min(steps, getNumRedos());
    for (unsigned i = 0; i < steps; ++i) {
        replay(_entries[_applied++]);
    }
    return steps;
}

void gnMaskUndo::clear()
{
    _entries = std::vector<gnMaskUndoEntry>();
    _start = std::vector<std::uint16_t>();
    _snapshots.clear();
    _applied = 0;
}

void gnMaskUndo::useUndoing(short on)
{
    _undoing = on;
    if (!on) {
        clear();
    }
}

void gnMaskUndo::setMaxUndoTime(double milliseconds)
{
    _maxUndoTime = milliseconds > 0 ? unsigned(std::min(milliseconds, double(UINT_MAX))) : 0;
}
