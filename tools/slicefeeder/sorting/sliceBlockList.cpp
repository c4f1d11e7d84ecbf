#include "sliceBlockList.h"

#include <algorithm>

sliceBlockList::sliceBlockList(const slicePositionList& positions, double tolerance, const runOptions& options)
    : _tolerance(tolerance), _play(options.geometryTolerance ? 0 : 0.1)
{
    for (const auto& position : positions) {
        _missingSlices += std::count(position->records().begin(), position->records().end(), nullptr);
        addPosition(position.get());
    }
    if (options.maxBridgedGap != 0 && size() > 1) {
        mergeAround(size_t(largest()), options.maxBridgedGap);
    }
}

/// A stack with one gap becomes three blocks, the middle one being the two positions beside the gap.
void sliceBlockList::addPosition(slicePosition* position)
{
    sliceBlock* const last = _blocks.empty() ? nullptr : _blocks.back().get();
    if (last && last->addPosition(position)) {
        return;
    }
    sliceBlock& block = *_blocks.emplace_back(std::make_unique<sliceBlock>(_tolerance, _play));
    if (last && last->timePoints() == position->timePoints()) {
        block.addPosition(last->positions().back());
    }
    block.addPosition(position);
}

int sliceBlockList::largest() const
{
    const auto found = std::max_element(_blocks.begin(), _blocks.end(), [](const auto& one, const auto& other) {
        return one->positions().size() < other->positions().size();
    });
    return found == _blocks.end() ? -1 : int(found - _blocks.begin());
}

void sliceBlockList::mergeAround(size_t reference, int maxMissing)
{
    while (reference > 0 && merge(reference, reference - 1, maxMissing)) {
        --reference;
    }
    while (reference + 1 < _blocks.size() && merge(reference, reference + 1, maxMissing)) {
    }
}

bool sliceBlockList::merge(size_t reference, size_t neighbour, int maxMissing)
{
    const int inserted = _blocks[reference]->mergeBlock(*_blocks[neighbour], maxMissing);
    if (inserted < 0) {
        return false;
    }
    _missingSlices += inserted;
    _blocks.erase(_blocks.begin() + ptrdiff_t(neighbour));
    return true;
}

void sliceBlockList::removeBlock(int index)
{
    const slicePosition* const first = (*this)[index].positions().front();
    const slicePosition* const last = (*this)[index].positions().back();
    auto next = _blocks.erase(_blocks.begin() + index);
    if (next != _blocks.end() && (*next)->positions().front() == last && !(*next)->popFront()) {
        next = _blocks.erase(next);
    }
    if (next != _blocks.begin() && next[-1]->positions().back() == first && !next[-1]->popBack()) {
        _blocks.erase(next - 1);
    }
}
