#include "keyInformation.h"

#include "blockInfo.h"
#include "dicomTags.h"
#include "messages.h"
#include "slicefeederInfo.h"
#include "tagHelpers.h"

#include <algorithm>

using namespace dicomTags;

namespace {

const std::pair<uint32_t, const char*> keyLabels[] = {
    {PatientName, " * patients name: "},
    {PatientID, " * patients ID: "},
    {PatientBirthDate, " * patients birth date: "},
    {PatientSex, " * patients sex: "},
    {InstitutionName, " * institution name: "},
    {AcquisitionDate, " * acquisition date: "},
    {AcquisitionTime, " * acquisition time: "},
    {StudyDescription, " * study description: "},
    {SeriesDescription, " * series description: "},
    {ProtocolName, " * protocol name: "},
    {SequenceName, " * sequence name: "},
    {PixelSpacing, " * pixel x/y spacing: "},
};

} // namespace

void printKeyInformation(const blockInfo& block, bool anonymize)
{
    const slicefeederInfo& record = *block.firstInfo();
    for (const auto& [tagId, label] : keyLabels) {
        const std::optional<std::string> text = textOf(record.tags(), tagId);
        if (text) {
            detail() << label << *text;
        }
        const bool isPersonal = tagId == PatientName || tagId == PatientBirthDate;
        if (isPersonal && anonymize) {
            std::cout << "(changed to: "
                      << (tagId == PatientName ? record.patientIdName(10, true) : record.anonymisedBirthDate()) << ')';
        }
        if (text || isPersonal) {
            std::cout << '\n';
        }
    }
    if (block.spacing() != 0) {
        detail() << " * pixel z spacing: " << block.spacing() << '\n';
    }
    const double stated = numberOf(record.tags(), NumberOfFrames).value_or(1);
    const int64_t framesInFile = stated > 1 ? int64_t(std::min<double>(stated, INT32_MAX)) : 1;
    detail() << " * number of frames: " << block.nFrames() * framesInFile << '\n';
    detail() << " * number of image positions: " << block.nPositions() * framesInFile << '\n';
    if (block.nTimePoints() > 1) {
        detail() << " * number of timepoints: " << block.nTimePoints() << '\n';
    }
}

void printKeyList(const std::set<uint32_t>& keyList, const slicefeederInfo& record)
{
    information() << "DICOM key list: ";
    for (const uint32_t key : keyList) {
        const Tagwood::TagId id(key);
        const bool isKnown = key != slicefeederAxialDist && dicomDictionary->containsTagId(id);
        std::cout << (isKnown ? dicomDictionary->name(id) : "unknown private tag") << '[';
        try {
            const Tagwood::Tag* const tag = findTag(record.tags(), key);
            std::cout << (tag ? tag->toString() : "-");
        } catch (const Tagwood::Exception&) {
            // Binary values have no text.
        }
        std::cout << "] ";
    }
    std::cout << '\n';
}
