#pragma once

#include "ImageFile.h"
#include "ImageRange.h"
#include "kxMath.h"
#include "SliceGrid.h"

#include <cmath>
#include <optional>

namespace kx {

enum DicomTag {
    ImageType = 0x00080008,
    SOPInstanceUID = 0x00080018,
    SliceThickness = 0x00180050,
    SpacingBetweenSlices = 0x00180088,
    ImagerPixelSpacing = 0x00181164,
    FrameAcquisitionDateTime = 0x00189074,
    CardiacSynchronizationSequence = 0x00189118,
    SeriesInstanceUID = 0x0020000e,
    InstanceNumber = 0x00200013,
    ImagePosition = 0x00200032,
    ImageOrientation = 0x00200037,
    FrameContentSequence = 0x00209111,
    PlanePositionSequence = 0x00209113,
    PlaneOrientationSequence = 0x00209116,
    TemporalPositionIndex = 0x00209128,
    NominalCardiacTriggerDelayTime = 0x00209153,
    FrameAcquisitionNumber = 0x00209156,
    DimensionIndexValues = 0x00209157,
    TemporalPositionTimeOffset = 0x0020930d,
    TemporalPositionSequence = 0x00209310,
    NumberOfFrames = 0x00280008,
    Rows = 0x00280010,
    Columns = 0x00280011,
    PixelSpacing = 0x00280030,
    PixelAspectRatio = 0x00280034,
    WindowCenter = 0x00281050,
    WindowWidth = 0x00281051,
    RescaleIntercept = 0x00281052,
    RescaleSlope = 0x00281053,
    PixelMeasuresSequence = 0x00289110,
    FrameVOILUTSequence = 0x00289132,
    PixelValueTransformationSequence = 0x00289145,
    DetectorInformationSequence = 0x00540022,
    SliceVector = 0x00540080,
    SegmentSequence = 0x00620002,
    SegmentLabel = 0x00620005,
    SegmentIdentificationSequence = 0x0062000a,
    ReferencedSegmentNumber = 0x0062000b,
    GridFrameOffsetVector = 0x3004000c,
    SharedFunctionalGroups = 0x52009229,
    PerFrameFunctionalGroups = 0x52009230,
};

/// A frame of a file, with what DICOM tags say of its place in the patient and of its values.
struct ImageSlice
{
    /// One for each frame.
    static std::vector<ImageSlice> allOf(const ImageTags& file);

    Tvec3 normal() const;
    /// Whether rows and columns run the same way, but for the rounding of a scanner.
    bool isOrientedLike(const ImageSlice& other) const;

    std::string file;
    FileIdentity identity;
    int frame = 0;
    double instance = 0;
    std::vector<SliceGrid::Value> times; ///< what its tags tell of when it was taken, the most telling first
    int segment = 0;                     ///< the number of what it outlines; 0 for a picture
    std::string segmentLabel;
    bool isEmpty = false; ///< the segment has no slice at this place
    double samePlace = 0; ///< how far from it others may lie and still have its place, in mm
    bool hasPosition = false;
    Tvec3 position; ///< of the middle of its first voxel
    Tvec3 alongRow{1, 0, 0};
    Tvec3 alongColumn{0, 1, 0};
    double slope = 1; ///< a stored value means value * slope + intercept
    double intercept = 0;
    std::optional<ImageRange> window; ///< what its tags recommend to show, by meaning
    double height = 0;                ///< along the normal of its volume
    std::optional<ImageRange> range;  ///< of its stored voxels, if they have been read
};

/// A tag of a frame: that of the frame itself or of all frames, where they stand in that sequence, or else the file's.
std::vector<float> frameNumbers(const ImageTags& file, int frame, DicomTag sequence, DicomTag tag);

inline double firstOr(const std::vector<float>& numbers, double absent)
{
    return numbers.empty() ? absent : double(numbers[0]);
}

/// From black to white.
inline std::optional<ImageRange> windowOf(const std::vector<float>& center, const std::vector<float>& width)
{
    const double middle = firstOr(center, NAN), half = firstOr(width, NAN) / 2;
    return half > 0 && std::isfinite(middle + half) ? std::optional(ImageRange{middle - half, middle + half})
                                                    : std::nullopt;
}

/// A slope of 0 would make all voxels equal. It counts as none.
inline double slopeIn(const std::vector<float>& numbers)
{
    const double slope = firstOr(numbers, 1);
    return slope == 0 ? 1 : slope;
}

} // namespace kx
