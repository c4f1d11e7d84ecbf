#pragma once

#include <cstdint>

/// Tag ids: the group in the upper 16 bits, the element in the lower ones.
namespace dicomTags {

enum : uint32_t {
    ImageType = 0x00080008,
    SOPClassUID = 0x00080016,
    SOPInstanceUID = 0x00080018,
    StudyDate = 0x00080020,
    SeriesDate = 0x00080021,
    AcquisitionDate = 0x00080022,
    ContentDate = 0x00080023,
    StudyTime = 0x00080030,
    SeriesTime = 0x00080031,
    AcquisitionTime = 0x00080032,
    ContentTime = 0x00080033,
    Modality = 0x00080060,
    Manufacturer = 0x00080070,
    InstitutionName = 0x00080080,
    StudyDescription = 0x00081030,
    SeriesDescription = 0x0008103e,
    PatientName = 0x00100010,
    PatientID = 0x00100020,
    PatientBirthDate = 0x00100030,
    PatientSex = 0x00100040,
    ScanningSequence = 0x00180020,
    ScanOptions = 0x00180022,
    MRAcquisitionType = 0x00180023,
    SequenceName = 0x00180024,
    SliceThickness = 0x00180050,
    KVP = 0x00180060,
    RepetitionTime = 0x00180080,
    EchoTime = 0x00180081,
    InversionTime = 0x00180082,
    NumberOfAverages = 0x00180083,
    ImagingFrequency = 0x00180084,
    SpacingBetweenSlices = 0x00180088,
    NumberOfPhaseEncodingSteps = 0x00180089,
    EchoTrainLength = 0x00180091,
    PercentSampling = 0x00180093,
    ProtocolName = 0x00181030,
    ConvolutionKernel = 0x00181210,
    AcquisitionMatrix = 0x00181310,
    FlipAngle = 0x00181314,
    SAR = 0x00181316,
    StudyInstanceUID = 0x0020000d,
    SeriesInstanceUID = 0x0020000e,
    StudyID = 0x00200010,
    SeriesNumber = 0x00200011,
    AcquisitionNumber = 0x00200012,
    InstanceNumber = 0x00200013,
    ImagePosition = 0x00200030,
    ImagePositionPatient = 0x00200032,
    ImageOrientation = 0x00200035,
    ImageOrientationPatient = 0x00200037,
    FrameOfReferenceUID = 0x00200052,
    NumberOfTemporalPositions = 0x00200105,
    ImageComments = 0x00204000,
    NumberOfFrames = 0x00280008,
    Rows = 0x00280010,
    Columns = 0x00280011,
    PixelSpacing = 0x00280030,
    BitsAllocated = 0x00280100,
    PixelRepresentation = 0x00280103,
    SmallestImagePixelValue = 0x00280106,
    LargestImagePixelValue = 0x00280107,
    WindowCenter = 0x00281050,
    WindowWidth = 0x00281051,
    RescaleIntercept = 0x00281052,
    RescaleSlope = 0x00281053,
    OverlayRows = 0x60000010, ///< of the first of 16 groups
    OverlayData = 0x60003000,
    PixelData = 0x7fe00010,

    /// No tag, but the rule that tells stacks apart which are shifted sideways. The dictionary doesn't know it.
    slicefeederAxialDist = 0x11111100,
};

/// The private block by which a tag file says who wrote it.
constexpr uint16_t toolGroup = 0x0009;
constexpr const char* toolCreator = "Stelmar slicefeeder";

} // namespace dicomTags
