#include "tagFile.h"

#include "dicomTags.h"
#include "frameTags.h"
#include "imageData.h"
#include "tagHelpers.h"
#include "TagwoodUnicode.h"
#include "TagwoodWriter.h"

#include <boost/make_shared.hpp>

#include <algorithm>
#include <cstring>
#include <set>
#include <utility>

using namespace dicomTags;
using Tagwood::StructuredMF;
using Tagwood::TagId;

namespace {

const uint16_t layoutGroup = 0x0041;

/// The root gets these from one frame when the frames differ.
const std::pair<uint32_t, FrameValueMode> tagsFromFrames[] = {
    {ImagePositionPatient, FrameValueMode::firstValue}, {SeriesDescription, FrameValueMode::firstValue},
    {ImageComments, FrameValueMode::firstValue},        {SeriesDate, FrameValueMode::smallestValue},
    {SeriesTime, FrameValueMode::smallestValue},        {AcquisitionDate, FrameValueMode::smallestValue},
    {AcquisitionTime, FrameValueMode::smallestValue},   {ContentDate, FrameValueMode::smallestValue},
    {ContentTime, FrameValueMode::smallestValue},
};

/// Centre and width; both 0 when no slice has a window.
std::pair<float, float> averageWindow(const blockInfo& block)
{
    double centres = 0;
    double widths = 0;
    int count = 0;
    for (const slicefeederInfo* const record : block.records()) {
        const std::optional<double> centre = numberOf(record->tags(), WindowCenter);
        const std::optional<double> width = numberOf(record->tags(), WindowWidth);
        if (centre && width && std::abs(*centre) + std::abs(*width) < std::numeric_limits<float>::max()) {
            centres += *centre;
            widths += *width;
            ++count;
        }
    }
    return {centres / std::max(count, 1), widths / std::max(count, 1)};
}

bool isSiemensMR(const slicefeederInfo& record)
{
    return textOf(record.tags(), Modality) == "MR" &&
           strcasestr(textOf(record.tags(), Manufacturer).value_or("").c_str(), "SIEMENS");
}

/// These scanners say in the last three numbers of a frame of reference how far their origin has moved, in mm above
/// 5000. Takes them off the UID; nothing when they are no such numbers.
std::optional<geoVector> splitOffDisplacement(std::string& uid)
{
    geoVector displacement;
    for (double* const component : {&displacement.z, &displacement.y, &displacement.x}) {
        const size_t dot = uid.rfind('.');
        const long number = dot == std::string::npos ? -1 : std::strtol(uid.c_str() + dot + 1, nullptr, 10);
        if (number < 0 || number >= 10000) {
            return std::nullopt;
        }
        *component = number ? double(number - 5000) : 0;
        uid.erase(dot);
    }
    return displacement;
}

} // namespace

/// The combined tree of a tag file while it is made.
class TagFileTree
{
public:
    TagFileTree(const blockInfo& block, const imageData& image, const runOptions& options, const frameTags& chosen);

    void addCommonRescale();
    void addStandardTags(const std::string& uid);
    void treatFrameOfReference();
    void addTimePointType();
    void addIdentity(const toolIdentity& identity);
    void addTagsFromFrames();
    void addPixelValueRange();
    void addEmptyFrames();
    void write(const std::string& fileName) const;

private:
    void noteTakenSlots(Tagwood::Tree& frame);
    uint16_t getPrivateSlot(uint16_t group, const char* creator);
    void addPrivateTag(
        uint16_t group, const char* creator, uint16_t offset, const char* name, const std::vector<std::string>& values,
        Tagwood::Vr vr);

    const blockInfo& _block;
    const imageData& _image;
    const runOptions& _options;
    const boost::shared_ptr<Tagwood::Tree> _root = boost::make_shared<Tagwood::Tree>();
    std::optional<StructuredMF> _layout;
    /// Ids of the private creators whose blocks hold tags of the inputs.
    std::set<TagId> _takenSlots;
};

/// Runs on another thread than the rest, so it prints nothing.
TagFileTree::TagFileTree(
    const blockInfo& block, const imageData& image, const runOptions& options, const frameTags& chosen)
    : _block(block), _image(image), _options(options)
{
    std::vector<boost::shared_ptr<Tagwood::Tree>> frames(size_t(_block.nFrames()));
    for (int i = 0; i < _block.nFrames(); ++i) {
        if (const slicefeederInfo* const record = _block.info(i)) {
            frames[size_t(i)] = chosen.of(*record);
            noteTakenSlots(*frames[size_t(i)]);
        }
    }

    getPrivateSlot(layoutGroup, StructuredMF::privateCreator);
    const unsigned int positions = unsigned(_block.nPositions());
    _layout.emplace(_root, positions, unsigned(_block.nTimePoints()), 0);
    for (unsigned int i = 0; i < frames.size(); ++i) {
        if (frames[i] && _image.rescaledTo()) {
            frames[i]->removeTag(TagId(RescaleSlope));
            frames[i]->removeTag(TagId(RescaleIntercept));
        }
        _layout->setGridPositionSpecificTags(std::exchange(frames[i], nullptr), i % positions, i / positions, 0);
    }
    _layout->normalizeTagStructure(0, true);
}

/// The root alone doesn't tell which slots are free: creators that differ stay in the frames.
void TagFileTree::noteTakenSlots(Tagwood::Tree& frame)
{
    for (const uint16_t group : {toolGroup, privateBlocks::group, layoutGroup}) {
        auto entry = frame.tags().lower_bound(TagId(group, 0x10));
        while (entry != frame.tags().end() && entry->first.groupId() == group) {
            const uint16_t element = entry++->first.elementId();
            _takenSlots.emplace(group, element > 0xff ? element >> 8 : element);
        }
    }
}

void TagFileTree::addCommonRescale()
{
    const slicefeederInfo* const reference = _image.rescaledTo();
    if (!reference) {
        return;
    }
    for (const uint32_t tagId : {RescaleSlope, RescaleIntercept}) {
        const auto tag = reference->tags().getTag(TagId(tagId), Tagwood::ALL_TAGS);
        _root->setTag(tag);
        // A slice without a rescale was left as it is, and must not inherit one.
        for (int i = 0; i < _block.nFrames(); ++i) {
            if (_block.info(i) && !imageData::Rescale::of(*_block.info(i))) {
                _layout->setTagForGridPosition(
                    boost::make_shared<Tagwood::Tag>(tag->sharedInfo()), unsigned(i % _block.nPositions()),
                    unsigned(i / _block.nPositions()), 0);
            }
        }
    }
}

/// 0 when all are taken.
uint16_t TagFileTree::getPrivateSlot(uint16_t group, const char* creator)
{
    if (const uint16_t slot = _root->findPrivateSlot(group, creator, false)) {
        return slot;
    }
    for (uint16_t slot = 0x10; slot <= 0xff; ++slot) {
        if (_takenSlots.emplace(group, slot).second) {
            addTagToTree(*_root, TagId(group, slot).rawId(), "PrivateCreator", {creator}, Tagwood::LO);
            return slot;
        }
    }
    return 0;
}

void TagFileTree::addPrivateTag(
    uint16_t group, const char* creator, uint16_t offset, const char* name, const std::vector<std::string>& values,
    Tagwood::Vr vr)
{
    if (const uint16_t slot = getPrivateSlot(group, creator)) {
        addTagToTree(*_root, TagId(group, uint16_t(slot << 8 | offset)).rawId(), name, values, vr);
    }
}

void TagFileTree::addStandardTags(const std::string& uid)
{
    addDictTag(*_root, SOPInstanceUID, {uid});
    addDictTag(*_root, NumberOfFrames, {toText(_image.nFrames())});
    addDictTag(*_root, NumberOfTemporalPositions, {toText(_block.nTimePoints())});
    const auto addUnlessZero = [&](uint32_t tagId, double value) {
        if (value != 0) {
            addDictTag(*_root, tagId, {toText(value)});
        }
    };
    const auto [centre, width] = averageWindow(_block);
    addUnlessZero(SpacingBetweenSlices, _block.spacing());
    addUnlessZero(WindowCenter, centre);
    addUnlessZero(WindowWidth, width);
}

void TagFileTree::treatFrameOfReference()
{
    const std::vector<slicefeederInfo*> records = _block.records();
    const auto found = std::find_if(records.begin(), records.end(), [](const slicefeederInfo* record) {
        return findTag(record->tags(), FrameOfReferenceUID);
    });
    if (found == records.end() || !isSiemensMR(**found)) {
        return;
    }
    std::string uid = textOf((*found)->tags(), FrameOfReferenceUID).value_or("");
    const std::optional<geoVector> displacement = splitOffDisplacement(uid);
    if (!displacement) {
        return;
    }
    const geoVector moved = _block.firstInfo()->position() + *displacement;
    const std::string position = toText(moved.x) + '\\' + toText(moved.y) + '\\' + toText(moved.z);
    detail() << "Siemens-MR-style treatment of FrameOfReferenceUID [" << uid << "]. ";
    if (!displacement->isZero()) {
        detail() << "Add vector (" << *displacement << ") to ImagePositionPatient (now: " << position << ')';
    }
    std::cout << '\n';
    addTagToTree(*_root, FrameOfReferenceUID, "FrameOfReferenceUID", {uid}, Tagwood::UI);
    addTagToTree(*_root, ImagePositionPatient, "ImagePositionPatient", {position}, Tagwood::DS);
    addPrivateTag(
        privateBlocks::group, privateBlocks::geometry, 0x11, "Tagwood_Stelmar_GeoScannerOrigin",
        {toText(displacement->x), toText(displacement->y), toText(displacement->z)}, Tagwood::DS);
}

/// Which time stamp orders the time points. So far the root has only the tags that are equal in all frames.
void TagFileTree::addTimePointType()
{
    bool isContentTime = _options.useContentTime || textOf(*_root, SequenceName) == "ep_fid";
    if (findTag(*_root, AcquisitionTime) && findTag(*_root, ContentTime)) {
        std::cerr << "The dicom data contains no differences in acquisition time nor in content time, found in "
                  << sourceLocation() << '\n';
    } else if (findTag(*_root, AcquisitionTime)) {
        std::cout << "Switching to content time as time point information for the slices, because acquisition time is "
                     "the same throughout all slices\n";
        isContentTime = true;
    }
    addPrivateTag(
        privateBlocks::group, privateBlocks::timePoints, 0x11, "Tagwood_Stelmar_TPDateTimeType",
        {isContentTime ? "CONTENT" : "ACQUISITION"}, Tagwood::CS);
}

void TagFileTree::addIdentity(const toolIdentity& identity)
{
    addPrivateTag(
        toolGroup, toolCreator, 0x10, "Tagwood_Stelmar_SlicefeederVersion", {identity.versionText}, Tagwood::LO);
    addPrivateTag(
        toolGroup, toolCreator, 0x11, "Tagwood_Stelmar_SlicefeederOptions", {identity.optionsText}, Tagwood::ST);
}

void TagFileTree::addTagsFromFrames()
{
    for (const auto& [tagId, mode] : tagsFromFrames) {
        addTagFromFrames(*_layout, *_root, tagId, _block, mode);
    }
}

void TagFileTree::addPixelValueRange()
{
    if (!_options.assessMinMax) {
        addTagFromFrames(*_layout, *_root, SmallestImagePixelValue, _block, FrameValueMode::smallestValue);
        addTagFromFrames(*_layout, *_root, LargestImagePixelValue, _block, FrameValueMode::largestValue);
        return;
    }
    const std::optional<double> representation = numberOf(*_root, PixelRepresentation);
    if (!representation) {
        std::cerr << "No such tag \"Tagwood_PixelRepresentation\" (in " << sourceLocation() << ")\n";
        return;
    }
    const auto add = [&](uint32_t tagId, int value) {
        Tagwood::TagInfo info = dicomDictionary->tagInfo(TagId(tagId));
        info.setVr(*representation != 0 ? Tagwood::SS : Tagwood::US);
        const auto tag = boost::make_shared<Tagwood::Tag>(info);
        tag->addValue(value);
        _root->addTag(tag);
    };
    add(SmallestImagePixelValue, _image.imgmin());
    add(LargestImagePixelValue, _image.imgmax());
}

/// From the block: in the layout a frame also looks empty when all its tags have moved up.
void TagFileTree::addEmptyFrames()
{
    std::vector<std::string> frames;
    for (int i = 0; i < _block.nFrames(); ++i) {
        if (!_block.info(i)) {
            frames.push_back(toText(i % _block.nPositions()) + ' ' + toText(i / _block.nPositions()));
        }
    }
    if (!frames.empty()) {
        addPrivateTag(
            privateBlocks::group, privateBlocks::timePoints, 0x71, "Tagwood_Stelmar_TPEmptyFrames", frames,
            Tagwood::LO);
    }
}

void TagFileTree::write(const std::string& fileName) const
{
    const auto message =
        boost::make_shared<Tagwood::Message>(Tagwood_Unicode::UTF8CharacterSet(), Tagwood::EXPLICIT_LITTLE_ENDIAN);
    message->setTags(_root);
    Tagwood::Writer::create(dicomDictionary)
        ->writeMessage(Tagwood::IOParameter::create(fileName, true, true, true), message);
}

tagFile::tagFile(const blockInfo& block, const imageData& image, const runOptions& options)
    : _block(block), _tree(std::async([&block, &image, &options, chosen = frameTags(options, *block.firstInfo())] {
          return std::make_shared<TagFileTree>(block, image, options, chosen);
      }))
{
}

void tagFile::write(const std::string& baseName, const std::string& uid, const toolIdentity& identity)
{
    const std::shared_ptr<TagFileTree> tree = _tree.get();
    detail() << "save DICOM info to <" << baseName << ".dcm>\n";
    detail() << "dicom base image from <" << _block.firstInfo()->fileName() << ">\n";
    tree->addCommonRescale();
    tree->addStandardTags(uid);
    tree->treatFrameOfReference();
    tree->addTimePointType();
    tree->addIdentity(identity);
    tree->addTagsFromFrames();
    tree->addPixelValueRange();
    tree->addEmptyFrames();
    tree->write(baseName + ".dcm");
}
