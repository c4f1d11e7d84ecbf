// How a sorted group falls into the blocks and time points that are written.

#include "dicomTags.h"
#include "sliceBlockList.h"
#include "slicefeederMain.h"
#include "sortKey.h"
#include "tagHelpers.h"

#include <algorithm>
#include <functional>

namespace {

void describeBlock(const sliceBlockList& blocks, int index)
{
    const sliceBlock& block = blocks[index];
    const size_t positions = block.positions().size();
    information() << "(sub-)block no. " << index + 1 << " (of " << blocks.size() << " remaining) with " << positions
                  << " position" << plural(positions) << " (" << block.firstPosition();
    if (positions > 1) {
        std::cout << "..." << block.lastPosition();
    }
    std::cout << " mm rel. pos. / " << block.spacing() << " mm z-spacing)";
    if (block.timePoints() > 1) {
        std::cout << " and " << block.timePoints() << " timepoints.";
    }
    std::cout << '\n';
}

/// Slices that don't say where they lie are taken for a stack, in the order of their numbers. Series are no even
/// distance apart, so that they don't become one block.
slicePositionList stackOf(std::vector<slicefeederInfo*> records, double tolerance)
{
    const auto numbers = [](const slicefeederInfo* record) {
        return std::pair(
            numberOf(record->tags(), dicomTags::SeriesNumber), numberOf(record->tags(), dicomTags::InstanceNumber));
    };
    std::stable_sort(records.begin(), records.end(), [&](const slicefeederInfo* one, const slicefeederInfo* other) {
        return numbers(one) < numbers(other);
    });
    slicePositionList positions(tolerance);
    const double step = 1 + 2 * tolerance;
    double height = 0;
    for (size_t i = 0; i < records.size(); ++i) {
        const bool isSameSeries = i == 0 || numbers(records[i]).first == numbers(records[i - 1]).first;
        height += isSameSeries ? step : 1.5 * step;
        positions.add(records[i], height);
    }
    return positions;
}

} // namespace

void slicefeederMain::ProbeResult::add(const blockInfo& block)
{
    ++volumes;
    positions = block.nPositions();
    timePoints = block.nTimePoints();
    hasTimeSeries = hasTimeSeries || (positions > 1 && timePoints > 1);
    stacked += double(positions) * block.nFrames();
    length += positions * block.spacing();
}

/// With a probe result it only adds what the range would become.
void slicefeederMain::processImageBlock(size_t a, size_t z, ProbeResult* probeResult)
{
    const double tolerance = toleranceFor(*_files[a]);
    std::vector<slicePositionList> stacks;
    stacks.push_back(positionsOf(a, z, probeResult));
    const bool areTimePointsCertain = stacks.front().areTimePointsCertain();
    const auto singles = std::count_if(
        stacks.front().begin(), stacks.front().end(), [](const auto& position) { return position->timePoints() == 1; });
    // A stack of which a few slices were repeated is no time series.
    const bool isOneTime = 2 * singles > stacks.front().end() - stacks.front().begin();
    std::vector<sliceBlockList> all;
    all.emplace_back(stacks.front(), tolerance, _options);
    if (all.front().size() > 1 && (areTimePointsCertain || isOneTime)) {
        all.clear();
        stacks = stacks.front().splitByTime();
        for (const slicePositionList& stack : stacks) {
            all.emplace_back(stack, tolerance, _options);
        }
    }
    int count = 0;
    int64_t missingSlices = 0;
    for (const sliceBlockList& blocks : all) {
        count += blocks.size();
        missingSlices += blocks.missingSlices();
    }
    if (missingSlices > 0 && !probeResult) {
        _problems.warning() << "Missing slices (n=" << missingSlices
                            << ") - dummy slices (NULL valued) have been inserted in order to produce a regular image "
                               "block.\n";
        if (!areTimePointsCertain) {
            _problems.warning() << "No tag tells which slices belong to one time point, so these may be mixed.\n";
        }
    }
    if (count > 1 && !probeResult) {
        _problems.warning() << "More than one (n=" << count
                            << ") regular 3d/4d (sub-)blocks found after separation, possibly due to missing slices!\n";
    }
    for (sliceBlockList& blocks : all) {
        for (int index; (index = blocks.largest()) >= 0; blocks.removeBlock(index)) {
            const blockInfo block(blocks[index]);
            const int least = _options.minTimePoints;
            if (probeResult) {
                probeResult->add(block);
                continue;
            }
            if (count > 1) {
                describeBlock(blocks, index);
            }
            if (block.nTimePoints() > 1 && (least == runOptions::splitAlways || block.nTimePoints() < least)) {
                writeTimePoints(block);
            } else {
                warnOfContrasts(block);
                writeDataSet(block);
            }
        }
    }
}

/// T1, T2 and FLAIR of one geometry look like a time series, too.
void slicefeederMain::warnOfContrasts(const blockInfo& block)
{
    for (const uint32_t rule :
         {dicomTags::SeriesDescription, dicomTags::RepetitionTime, dicomTags::EchoTime, dicomTags::KVP}) {
        for (int frame = block.nPositions(); frame < block.nFrames(); ++frame) {
            slicefeederInfo* const first = block.info(frame % block.nPositions());
            slicefeederInfo* const other = block.info(frame);
            // Equal tags are mostly one object, and need no comparison.
            if (!first || !other || findTag(first->tags(), rule) == findTag(other->tags(), rule) ||
                !compareByTag(rule, 0, {rule, *first, nullptr}, {rule, *other, nullptr})) {
                continue;
            }
            _problems.warning() << "the time points differ in " << ruleName(rule) << " ("
                                << textOf(first->tags(), rule).value_or("none") << ", "
                                << textOf(other->tags(), rule).value_or("none")
                                << "). If they are no time series, option '-s' keeps them apart.\n";
            break;
        }
    }
}

/// A probe looks at the geometry also where the volume won't.
slicePositionList slicefeederMain::positionsOf(size_t a, size_t z, bool isProbe)
{
    const bool areProjections = _files[a]->isView() == true;
    const bool isChecked = (_options.geometryCheck || isProbe) && !areProjections;
    if (!isChecked && z - a > 1 && _options.verbosity > 0 && !_quiet) {
        if (areProjections) {
            information() << "series of " << z - a << " projection images found.\n";
        } else {
            _problems.warning() << "No geometry check is performed (option '-g': no right-hand sorting, no "
                                   "recognition of 4d blocks)\n";
        }
    }
    const std::vector<slicefeederInfo*> records = recordsOf(a, z);
    const bool arePlaced =
        _options.geometryCheck && std::any_of(records.begin(), records.end(), std::mem_fn(&slicefeederInfo::isPlaced));
    if (isChecked && !arePlaced) {
        return stackOf(records, toleranceFor(*_files[a]));
    }
    slicePositionList positions(toleranceFor(*_files[a]));
    for (slicefeederInfo* const record : records) {
        if (isChecked) {
            positions.add(record);
        } else {
            positions.addUnchecked(record);
        }
    }
    positions.alignTimePoints();
    return positions;
}

void slicefeederMain::writeTimePoints(const blockInfo& block)
{
    information() << "further subdividing time series into " << block.nTimePoints() << " single time points\n";
    const double tolerance = toleranceFor(*block.firstInfo());
    for (int t = 0; t < block.nTimePoints(); ++t) {
        slicePositionList positions(tolerance);
        for (int p = 0; p < block.nPositions(); ++p) {
            positions.add(block.info(p, t));
        }
        sliceBlockList blocks(positions, tolerance, _options);
        for (int index; (index = blocks.largest()) >= 0; blocks.removeBlock(index)) {
            writeDataSet(blockInfo(blocks[index]));
        }
    }
}
