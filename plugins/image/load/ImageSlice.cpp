#include "ImageSlice.h"

#include <algorithm>
#include <cmath>

namespace kx {

namespace {

std::vector<float> groupNumbers(const ImageTags& file, int frame, DicomTag sequence, DicomTag tag)
{
    if (!file.hasFunctionalGroups()) {
        return {};
    }
    const std::vector<float> own = file.numbers(tag, {PerFrameFunctionalGroups, frame, sequence, 0});
    return own.empty() ? file.numbers(tag, {SharedFunctionalGroups, 0, sequence, 0}) : own;
}

/// How far the frames lie from one another, where the file lists it. Dose distributions do. Nuclear medicine numbers
/// the slices that it reconstructs; a gated heart has each of them once in every phase.
std::vector<float> frameOffsetsIn(const ImageTags& file)
{
    std::vector<float> offsets = file.numbers(GridFrameOffsetVector);
    if (offsets.empty() && file.frames() > 1) {
        double distance = firstOr(file.numbers(SpacingBetweenSlices), 0);
        if (distance == 0) {
            distance = firstOr(file.numbers(SliceThickness), 0);
        }
        offsets = file.numbers(SliceVector);
        for (float& offset : offsets) {
            offset *= float(distance != 0 ? distance : 1);
        }
    }
    return offsets;
}

void readPosition(const ImageTags& file, const std::vector<float>& frameOffsets, ImageSlice& slice)
{
    std::vector<float> position = groupNumbers(file, slice.frame, PlanePositionSequence, ImagePosition);
    double offset = 0;
    // The file's own position is that of its first frame.
    if (position.empty() && (slice.frame == 0 || int(frameOffsets.size()) == file.frames())) {
        position = file.numbers(ImagePosition);
        if (position.empty() && !frameOffsets.empty()) {
            position = file.numbers(ImagePosition, {DetectorInformationSequence, 0});
            position.resize(3);
        }
        offset = slice.frame == 0 ? 0 : double(frameOffsets[size_t(slice.frame)]) - double(frameOffsets[0]);
    }
    slice.hasPosition = position.size() == 3 && std::isfinite(double(position[0] + position[1] + position[2]) + offset);
    for (size_t i = 0; i < 3 && slice.hasPosition; ++i) {
        slice.position[i] = double(position[i]) + slice.normal()[i] * offset;
    }
}

void readOrientation(const ImageTags& file, const std::vector<float>& frameOffsets, ImageSlice& slice)
{
    std::vector<float> cosines = frameNumbers(file, slice.frame, PlaneOrientationSequence, ImageOrientation);
    // That of a single view would part it from those of other sides.
    if (cosines.empty() && !frameOffsets.empty()) {
        cosines = file.numbers(ImageOrientation, {DetectorInformationSequence, 0});
    }
    if (cosines.size() != 6) {
        return;
    }
    ImageSlice turned;
    turned.alongRow = {cosines[0], cosines[1], cosines[2]};
    turned.alongColumn = {cosines[3], cosines[4], cosines[5]};
    // Some programs write zeros when they don't know.
    if (std::abs(turned.normal().length() - 1) < 0.5) {
        slice.alongRow = turned.alongRow;
        slice.alongColumn = turned.alongColumn;
    }
}

/// The order that the maker of the file gives to its frames, such as that of echoes. They may be stored in any other.
/// Each number has as many digits, so that texts compare like numbers.
std::string dimensionIndices(const ImageTags& file, int frame)
{
    std::string indices;
    for (const float index :
         file.numbers(DimensionIndexValues, {PerFrameFunctionalGroups, frame, FrameContentSequence, 0})) {
        const std::string digits = std::to_string(std::llround(index));
        indices += std::string(10 - std::min<size_t>(digits.size(), 10), '0') + digits;
    }
    return indices;
}

void readFrameTimes(const ImageTags& file, ImageSlice& slice)
{
    const std::pair<DicomTag, DicomTag> ofFrames[] = {
        {FrameContentSequence, TemporalPositionIndex},
        {FrameContentSequence, FrameAcquisitionNumber},
        {TemporalPositionSequence, TemporalPositionTimeOffset},
        {CardiacSynchronizationSequence, NominalCardiacTriggerDelayTime},
        {FrameContentSequence, FrameAcquisitionDateTime}};
    for (const auto& [sequence, tag] : ofFrames) {
        slice.times.push_back(SliceGrid::valueOf(
            file.hasFunctionalGroups() ? file.text(tag, {PerFrameFunctionalGroups, slice.frame, sequence, 0}) : ""));
    }
    slice.times.emplace_back(0, file.hasFunctionalGroups() ? dimensionIndices(file, slice.frame) : "");
}

double samePlaceOf(const ImageTags& file, int frame)
{
    std::vector<double> sizes;
    for (const uint32_t tag : SliceGrid::sizeTags) {
        sizes.push_back(firstOr(frameNumbers(file, frame, PixelMeasuresSequence, DicomTag(tag)), 0));
    }
    return SliceGrid::samePlace(sizes);
}

void readSegment(const ImageTags& file, ImageSlice& slice)
{
    slice.segment =
        int(firstOr(groupNumbers(file, slice.frame, SegmentIdentificationSequence, ReferencedSegmentNumber), 0));
    if (slice.segment > 0) {
        slice.segmentLabel = file.text(SegmentLabel, {SegmentSequence, slice.segment - 1});
    }
}

} // namespace

std::vector<float> frameNumbers(const ImageTags& file, int frame, DicomTag sequence, DicomTag tag)
{
    const std::vector<float> numbers = groupNumbers(file, frame, sequence, tag);
    return numbers.empty() ? file.numbers(tag) : numbers;
}

std::vector<ImageSlice> ImageSlice::allOf(const ImageTags& file)
{
    const std::vector<float> frameOffsets = frameOffsetsIn(file);
    const std::vector<SliceGrid::Value> times = SliceGrid::valuesOf([&](uint32_t tag) { return file.text(int(tag)); });
    std::vector<ImageSlice> slices(size_t(file.frames()));
    for (int frame = 0; frame < file.frames(); ++frame) {
        ImageSlice& slice = slices[size_t(frame)];
        slice.file = file.name();
        slice.identity = file.identity();
        slice.frame = frame;
        slice.instance = firstOr(file.numbers(InstanceNumber), 0);
        slice.slope = slopeIn(frameNumbers(file, frame, PixelValueTransformationSequence, RescaleSlope));
        slice.intercept = firstOr(frameNumbers(file, frame, PixelValueTransformationSequence, RescaleIntercept), 0);
        slice.window = windowOf(
            frameNumbers(file, frame, FrameVOILUTSequence, WindowCenter),
            frameNumbers(file, frame, FrameVOILUTSequence, WindowWidth));
        readOrientation(file, frameOffsets, slice);
        readPosition(file, frameOffsets, slice);
        slice.times = times;
        readFrameTimes(file, slice);
        slice.samePlace = samePlaceOf(file, frame);
        readSegment(file, slice);
    }
    return slices;
}

Tvec3 ImageSlice::normal() const
{
    const Tvec3& a = alongRow;
    const Tvec3& b = alongColumn;
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}

bool ImageSlice::isOrientedLike(const ImageSlice& other) const
{
    const double rounding = 0.001;
    for (size_t i = 0; i < 3; ++i) {
        if (std::abs(alongRow[i] - other.alongRow[i]) > rounding ||
            std::abs(alongColumn[i] - other.alongColumn[i]) > rounding) {
            return false;
        }
    }
    return true;
}

} // namespace kx
