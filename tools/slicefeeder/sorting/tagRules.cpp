#include "tagRules.h"

#include "dicomTags.h"
#include "messages.h"
#include "SliceGrid.h"
#include "tagHelpers.h"

#include <algorithm>
#include <cstdio>

using namespace dicomTags;

namespace {

// clang-format off
const TagList conditionalRules = {
    StudyID, SeriesNumber, SeriesDate, SeriesTime, SeriesDescription, ScanOptions, AcquisitionNumber, AcquisitionDate,
    AcquisitionTime};

const TagList partitionRules = {
    PatientName, PatientID, Modality, ImageType, StudyInstanceUID, FrameOfReferenceUID, SliceThickness,
    SpacingBetweenSlices, ConvolutionKernel, ImageOrientationPatient, slicefeederAxialDist, Rows, Columns, PixelSpacing,
    NumberOfFrames, SAR, AcquisitionMatrix, NumberOfPhaseEncodingSteps, PercentSampling};

const TagList seriesRules = {
    SequenceName, ScanningSequence, MRAcquisitionType, RepetitionTime, EchoTime, InversionTime, NumberOfAverages,
    ImagingFrequency, EchoTrainLength, FlipAngle, StudyID, SeriesDate, SeriesTime, SeriesNumber, SeriesDescription,
    ScanOptions};

const TagList furtherKeys = {
    PatientName, PatientID, ImagePositionPatient, ImagePosition, ImageOrientationPatient, ImageOrientation,
    WindowCenter, WindowWidth, PatientBirthDate, PatientSex, InstitutionName, AcquisitionDate, AcquisitionTime,
    StudyDescription, StudyDate, StudyTime, SeriesDescription, ProtocolName, SequenceName, PixelSpacing,
    RescaleIntercept, RescaleSlope, 0x00291010, 0x001910df, 0x001910e0, 0x20011004};
// clang-format on

TagList without(TagList rules, const std::set<uint32_t>& unwanted)
{
    const auto isUnwanted = [&](uint32_t rule) { return unwanted.count(rule) > 0; };
    rules.erase(std::remove_if(rules.begin(), rules.end(), isUnwanted), rules.end());
    return rules;
}

void printRule(uint32_t rule, const char* mark)
{
    std::cout << " * " << tagText(rule) << ' ';
    try {
        std::cout << ruleName(rule) << mark << '\n';
    } catch (const Tagwood::Exception& exception) {
        std::cerr << exception.toString();
    }
}

} // namespace

tagRules::tagRules(const ruleChanges& changes, bool separateSeries)
{
    const TagList builtIn = without(partitionRules, changes.leftOut);
    std::set<uint32_t> unconditional = changes.partition;
    unconditional.insert(builtIn.begin(), builtIn.end());
    if (separateSeries) {
        unconditional.insert(seriesRules.begin(), seriesRules.end());
    }
    conditionalList = without(without(conditionalRules, changes.leftOut), unconditional);
    partitionList.assign(unconditional.begin(), unconditional.end());
    partitionList.insert(partitionList.end(), conditionalList.begin(), conditionalList.end());

    sortList = without(SliceGrid::timeTags, changes.leftOut);
    sortList.insert(sortList.end(), changes.sort.begin(), changes.sort.end());
    sortList.insert(sortList.end(), SliceGrid::groupTags.begin(), SliceGrid::groupTags.end());
    sortList.push_back(SOPInstanceUID);

    for (const TagList& keys : {sortList, partitionList, furtherKeys}) {
        keyList.insert(keys.begin(), keys.end());
    }
    const bool isNumberIgnored = changes.leftOut.count(SeriesNumber) || changes.ignored.count(SeriesNumber);
    seriesList =
        isNumberIgnored ? TagList{SeriesDate, SeriesTime, SeriesDescription} : TagList{SeriesNumber, SeriesInstanceUID};
    seriesList = without(without(seriesList, changes.leftOut), changes.ignored);
    partitionList = without(partitionList, changes.ignored);
    sortList = without(sortList, changes.ignored);
}

bool tagRules::isConditional(uint32_t rule) const
{
    return std::count(conditionalList.begin(), conditionalList.end(), rule) > 0;
}

void tagRules::print() const
{
    std::cout << "\npartitioning tags (~: conditional): \n";
    for (const uint32_t rule : partitionList) {
        printRule(rule, isConditional(rule) ? "~" : "");
    }
    std::cout << "\nsorting tags: \n";
    for (const uint32_t rule : sortList) {
        printRule(rule, "");
    }
    std::cout << '\n';
}

std::optional<uint32_t> parseRule(const std::string& text)
{
    unsigned int group = 0;
    unsigned int element = 0;
    if (std::sscanf(text.c_str(), "(%4x,%4x", &group, &element) != 2 || group > 0xffff || element > 0xffff) {
        return std::nullopt;
    }
    const uint32_t rule = group << 16 | element;
    return dicomDictionary->containsTagId(Tagwood::TagId(rule)) ? std::optional(rule) : std::nullopt;
}

std::string ruleName(uint32_t rule)
{
    return rule == slicefeederAxialDist ? "slicefeederAxialDist" : dicomDictionary->name(Tagwood::TagId(rule));
}
