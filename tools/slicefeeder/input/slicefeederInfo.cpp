#include "slicefeederInfo.h"

#include "dicomTags.h"
#include "messages.h"
#include "SliceGrid.h"
#include "tagHelpers.h"
#include "TagwoodUnicode.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcuid.h"

#include <algorithm>

using namespace dicomTags;

namespace {

/// One byte for each character, so that cutting leaves whole ones.
std::string latin1Text(const Tagwood::Tree& tags, uint32_t tagId, size_t maxLength, const char* absent)
{
    try {
        if (const std::optional<std::string> text = textOf(tags, tagId)) {
            return Tagwood_Unicode::UTF8toLatin1(*text).substr(0, maxLength ? maxLength : std::string::npos);
        }
    } catch (const Tagwood::Exception& exception) {
        report(exception);
    }
    return absent;
}

} // namespace

slicefeederInfo::slicefeederInfo(const std::string& fileName, Tagwood::Reader& reader, const slicefeederInfo* similar)
    : _fileName(fileName), _file(fileName)
{
    const auto parameters = Tagwood::IOParameter::create(fileName, false, true, true);
    const boost::shared_ptr<Tagwood::Message> message = reader.readSimilar(parameters);
    _tags = message->tags();
    _hasPixels = message->hasPixels();
    if (similar) {
        shareTagsWith(*similar);
    }
}

void slicefeederInfo::shareTagsWith(const slicefeederInfo& similar)
{
    const Tagwood::Tree::TagMap& others = similar.tags().tags();
    auto other = others.begin();
    for (auto& [id, tag] : _tags->tags()) {
        while (other != others.end() && other->first < id) {
            ++other;
        }
        if (other != others.end() && other->second != tag && other->second->sharedInfo() == tag->sharedInfo() &&
            *other->second == *tag) {
            tag = other->second;
        }
    }
}

geoVector slicefeederInfo::readVector(uint32_t tagId, uint32_t retiredId, uint32_t first) const
{
    const Tagwood::Tag* const tag = findTag(*_tags, findTag(*_tags, tagId) ? tagId : retiredId);
    if (!tag) {
        return {};
    }
    const geoVector vector{tag->toDouble(first), tag->toDouble(first + 1), tag->toDouble(first + 2)};
    if (!std::isfinite(vector.length())) {
        throw Tagwood::Exception("slicefeederInfo::readVector", tagText(tagId) + " is not finite");
    }
    return vector;
}

void slicefeederInfo::setReference(const geoVector& reference)
{
    std::vector<double> sizes;
    for (const uint32_t tag : SliceGrid::sizeTags) {
        sizes.push_back(numberOf(*_tags, tag).value_or(0));
    }
    _samePlace = SliceGrid::samePlace(sizes);
    _sameStack = std::max(_samePlace, numberOf(*_tags, PixelSpacing).value_or(0) / 4);
    try {
        _orientation = {
            readVector(ImageOrientationPatient, ImageOrientation, 0),
            readVector(ImageOrientationPatient, ImageOrientation, 3)};
        _position = readVector(ImagePositionPatient, ImagePosition, 0);
    } catch (const Tagwood::Exception& exception) {
        report(exception);
        std::cerr << "Corrupt file(s), some vector is NULL.\n"
                  << "Please check for position / orientation tags in the Dicom files.\n";
        return;
    }
    _isPlaced = !normal().isZero() && (findTag(*_tags, ImagePositionPatient) || findTag(*_tags, ImagePosition));
    const geoVector offset = _position - reference;
    _axialPosition = offset.dot(normal());
    _lateralDistance = (offset - normal() * _axialPosition).length();
}

bool slicefeederInfo::isOrientedLike(const slicefeederInfo& other) const
{
    return (_orientation[0] - other._orientation[0]).length() + (_orientation[1] - other._orientation[1]).length() <=
           0.001;
}

bool slicefeederInfo::needsPixels() const
{
    if (_tags->findPrivateSlot(toolGroup, toolCreator, false)) {
        return false;
    }
    const std::string sopClass = textOf(*_tags, SOPClassUID).value_or("");
    return dcmIsaStorageSOPClassUID(sopClass.c_str(), ESSC_All) ? dcmIsImageStorageSOPClassUID(sopClass.c_str())
                                                                : findTag(*_tags, Rows) && findTag(*_tags, Columns);
}

bool slicefeederInfo::isProjectionImage() const
{
    const std::string type = textOf(*_tags, ImageType).value_or("");
    return type.find("PROJECTION IMAGE") != std::string::npos || type.find("MIP") != std::string::npos;
}

std::string slicefeederInfo::patientIdName(size_t maxLength, bool shortName) const
{
    std::string text = latin1Text(*_tags, PatientName, shortName ? 3 : maxLength, "PAT") + '_' +
                       latin1Text(*_tags, PatientID, maxLength, "000");
    std::replace_if(text.begin(), text.end(), [](unsigned char c) { return !std::isalnum(c); }, '_');
    return text;
}

std::string slicefeederInfo::anonymisedBirthDate() const
{
    if (!findTag(*_tags, PatientBirthDate)) {
        return "20060101";
    }
    return textOf(*_tags, PatientBirthDate).value_or("").substr(0, 4) + "0101";
}

void slicefeederInfo::addDuplicate(const slicefeederInfo& duplicate)
{
    _duplicates.push_back(&duplicate);
    _duplicates.insert(_duplicates.end(), duplicate._duplicates.begin(), duplicate._duplicates.end());
}
