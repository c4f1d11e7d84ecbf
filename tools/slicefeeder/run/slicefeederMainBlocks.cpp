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

/// Slices that don't say where they lie are taken for a stack, in the order of their numbers.
slicePositionList stackOf(std::vector<slicefeederInfo*> records, double tolerance)
{
    const auto numberIn = [](const slicefeederInfo* record) {
        return numberOf(record->tags(), dicomTags::InstanceNumber);
    };
    std::stable_sort(records.begin(), records.end(), [&](const slicefeederInfo* one, const slicefeederInfo* other) {
        return numberIn(one) < numberIn(other);
    });
    slicePositionList positions(tolerance);
    for (size_t i = 0; i < records.size(); ++i) {
        positions.add(records[i], double(i) * (1 + 2 * tolerance));
    }
    return positions;
}

/// The first frame that differs in this tag from that of the first time point; 0 for none.
int differingFrame(const blockInfo& block, uint32_t rule)
{
    for (int frame = block.nPositions(); frame < block.nFrames(); ++frame) {
        slicefeederInfo* const first = block.info(frame % block.nPositions());
        slicefeederInfo* const other = block.info(frame);
        // Equal tags are mostly one object, and need no comparison.
        if (first && other && findTag(first->tags(), rule) != findTag(other->tags(), rule) &&
            compareByTag(rule, 0, {rule, *first, nullptr}, {rule, *other, nullptr})) {
            return frame;
        }
    }
    return 0;
}

} // namespace

void slicefeederMain::processImageBlock(size_t a, size_t z)
{
    const double tolerance = toleranceFor(*_files[a]);
    slicePositionList positions = positionsOf(a, z);
    const SliceGrid::TimePoints timePoints = positions.timePoints();
    const auto singles = std::count_if(
        positions.begin(), positions.end(), [](const auto& position) { return position->timePoints() == 1; });
    std::vector<slicePositionList> stacks;
    // A stack of which a few slices were repeated is no time series.
    if (timePoints.areCertain || 2 * singles > positions.end() - positions.begin()) {
        stacks = positions.splitByTime(timePoints, _options.maxBridgedGap, [&](const slicePositionList& stack) {
            return sliceBlockList(stack, tolerance, _options).size() == 1;
        });
    } else {
        stacks.push_back(std::move(positions));
    }
    std::vector<sliceBlockList> all;
    int count = 0;
    int64_t missingSlices = 0;
    for (const slicePositionList& stack : stacks) {
        const sliceBlockList& blocks = all.emplace_back(stack, tolerance, _options);
        count += blocks.size();
        missingSlices += blocks.missingSlices();
    }
    if (count == 1) {
        tellOfTimeSeries(blockInfo(all.front()[0]));
    }
    if (missingSlices > 0) {
        _problems.warning() << "Missing slices (n=" << missingSlices
                            << ") - dummy slices (NULL valued) have been inserted in order to produce a regular image "
                               "block.\n";
        if (!timePoints.areCertain) {
            _problems.warning() << "No tag tells which slices belong to one time point, so these may be mixed.\n";
        }
    }
    if (count > 1) {
        _problems.warning() << "More than one (n=" << count
                            << ") regular 3d/4d (sub-)blocks found after separation, possibly due to missing slices!\n";
    }
    for (sliceBlockList& blocks : all) {
        for (int index; (index = blocks.largest()) >= 0; blocks.removeBlock(index)) {
            const blockInfo block(blocks[index]);
            const int least = _options.minTimePoints;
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

/// Why it is not split any further.
void slicefeederMain::tellOfTimeSeries(const blockInfo& block) const
{
    if (block.nPositions() == 1 || block.nTimePoints() == 1 || _options.verbosity == 0 ||
        _options.minTimePoints == runOptions::splitAlways) {
        return;
    }
    const TagList& rules = _rules.conditionalList;
    const auto differing =
        std::find_if(rules.begin(), rules.end(), [&](uint32_t rule) { return differingFrame(block, rule) > 0; });
    if (isFirst4dEnough() || differing != rules.end()) {
        information() << "valid 4d block found (" << block.nPositions() << " positions, " << block.nTimePoints()
                      << " timepoints) "
                      << (isFirst4dEnough() ? "without further search for sub-blocks"
                                            : "with different " + ruleName(*differing))
                      << '\n';
    }
}

/// T1, T2 and FLAIR of one geometry look like a time series, too.
void slicefeederMain::warnOfContrasts(const blockInfo& block)
{
    for (const uint32_t rule :
         {dicomTags::SeriesDescription, dicomTags::RepetitionTime, dicomTags::EchoTime, dicomTags::KVP}) {
        if (const int frame = differingFrame(block, rule)) {
            _problems.warning() << "the time points differ in " << ruleName(rule) << " ("
                                << textOf(block.info(frame % block.nPositions())->tags(), rule).value_or("none") << ", "
                                << textOf(block.info(frame)->tags(), rule).value_or("none")
                                << "). If they are no time series, option '-s' keeps them apart.\n";
        }
    }
}

slicePositionList slicefeederMain::positionsOf(size_t a, size_t z)
{
    const bool areProjections = _files[a]->isView() == true;
    const bool isChecked = _options.geometryCheck && !areProjections;
    if (!isChecked && z - a > 1 && _options.verbosity > 0) {
        if (areProjections) {
            information() << "series of " << z - a << " projection images found.\n";
        } else {
            _problems.warning() << "No geometry check is performed (option '-g': no right-hand sorting, no "
                                   "recognition of 4d blocks)\n";
        }
    }
    const std::vector<slicefeederInfo*> records = recordsOf(a, z);
    if (isChecked && std::none_of(records.begin(), records.end(), std::mem_fn(&slicefeederInfo::isPlaced))) {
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
