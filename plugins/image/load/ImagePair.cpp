#include "ImagePair.h"

#include "TagwoodException.h"
#include "TagwoodReader.h"

#include <algorithm>
#include <cmath>
#include <filesystem>

namespace kx {

namespace {

using Tagwood::StructuredMF;
using Tagwood::TagId;

const uint16_t layoutGroup = 0x0041;
const uint16_t timePointGroup = 0x0021;
const char* const timePointCreator = "Stelmar SFeed: Timepoint Information";
const uint16_t emptyFramesOffset = 0x71;

/// Empty for a tag that is absent, or holds no numbers.
std::vector<float> numbersIn(const boost::shared_ptr<const Tagwood::Tag>& tag)
{
    std::vector<float> numbers;
    try {
        for (uint32_t i = 0; tag && i < tag->numberOfValues(); ++i) {
            numbers.push_back(float(tag->toDouble(i)));
        }
    } catch (const Tagwood::Exception&) {
        return {};
    }
    return numbers;
}

/// The tags that hold for one position of the grid.
class GridFrame : public ImageTags
{
public:
    GridFrame(const ImagePair& pair, const StructuredMF& layout, int page)
        : _pair(pair), _layout(layout), _position{unsigned(page % pair.positions()), unsigned(page / pair.positions())}
    {
    }

    const std::string& name() const override { return _pair.name(); }
    const FileIdentity& identity() const override { return _pair.identity(); }
    int frames() const override { return 1; }
    std::vector<float> numbers(int tag, const std::vector<int>& path = {}) const override
    {
        return numbersIn(find(tag, path));
    }
    std::string text(int tag, const std::vector<int>& path = {}) const override
    {
        const boost::shared_ptr<const Tagwood::Tag> found = find(tag, path);
        return found && isType(found->info().vr(), Tagwood::VRC_STRING) ? found->toString() : std::string();
    }

private:
    boost::shared_ptr<const Tagwood::Tag> find(int tag, const std::vector<int>& path) const
    {
        boost::shared_ptr<const Tagwood::Tag> found =
            _layout.tagForGridPosition(TagId(uint32_t(path.empty() ? tag : path[0])), _position);
        for (size_t i = 1; found && i < path.size(); i += 2) {
            if (uint32_t(path[i]) >= found->numberOfSequenceItems()) {
                return nullptr;
            }
            const TagId inner(uint32_t(i + 1 < path.size() ? path[i + 1] : tag));
            found = found->sequenceItems()[size_t(path[i])]->getTag(inner, Tagwood::ALL_TAGS);
        }
        return found;
    }

    const ImagePair& _pair;
    const StructuredMF& _layout;
    const StructuredMF::Position _position;
};

bool holdsImage(const std::string& name)
{
    try {
        const ImageFile file(name, ImageFile::ForTags);
        return true;
    } catch (const ImageFile::Error&) {
        return false;
    }
}

std::string sizeText(double width, double height, double frames)
{
    return std::to_string(std::lround(width)) + " x " + std::to_string(std::lround(height)) + " x " +
           std::to_string(std::lround(frames));
}

} // namespace

std::unique_ptr<ImagePair> ImagePair::open(const std::string& path, std::string& notice)
{
    namespace fs = std::filesystem;
    const std::string tagFile = fs::path(path).replace_extension(".dcm");
    const std::string pixelFile = fs::path(path).replace_extension(".tif");
    std::error_code ignored;
    if ((path != tagFile && path != pixelFile) || !fs::is_regular_file(tagFile, ignored)) {
        return nullptr;
    }
    std::unique_ptr<ImagePair> pair;
    try {
        const auto reader = Tagwood::Reader::create(Tagwood::Dict::singleton(nullptr));
        const auto tags = reader->readMessage(Tagwood::IOParameter::create(tagFile, false, true, true))->tags();
        if (!tags->findPrivateSlot(layoutGroup, StructuredMF::privateCreator, false) || holdsImage(tagFile)) {
            return nullptr;
        }
        pair = std::make_unique<ImagePair>(tagFile, pixelFile, tags);
    } catch (const Tagwood::Exception&) {
        notice += path == pixelFile ? "; the tag file beside it cannot be read" : "";
        return nullptr;
    }
    if (!fs::exists(pixelFile, ignored)) {
        throw std::runtime_error(tagFile + ": the TIFF file with its voxels is missing: " + pixelFile);
    }
    return pair;
}

ImagePair::ImagePair(
    const std::string& tagFile, const std::string& pixelFile, const boost::shared_ptr<Tagwood::Tree>& tags)
    : _tagFile(tagFile), _pixelFile(pixelFile), _identity(pixelFile), _layout(tags)
{
    const std::vector<unsigned int>& grid = _layout.getGridExtent();
    const auto isUnfit = [](unsigned int size) { return size < 1 || size > UINT16_MAX; };
    if (grid.empty() || grid.size() > 2 || std::any_of(grid.begin(), grid.end(), isUnfit) ||
        _layout.getNumberOfFrames() > INT32_MAX) {
        throw std::runtime_error(tagFile + ": its frames lie on no grid of positions and time points");
    }
}

int ImagePair::extent(size_t dimension) const
{
    return dimension < _layout.getGridDimension() ? int(_layout.getGridExtent()[dimension]) : 1;
}

int ImagePair::frames() const
{
    const double stated = firstOr(numbers(NumberOfFrames), 1);
    return isGrid() ? positions() * timePoints() : stated > 1 ? int(std::min<double>(stated, INT32_MAX)) : 1;
}

std::vector<float> ImagePair::numbers(int tag, const std::vector<int>& path) const
{
    return GridFrame(*this, _layout, 0).numbers(tag, path);
}

std::string ImagePair::text(int tag, const std::vector<int>& path) const
{
    return GridFrame(*this, _layout, 0).text(tag, path);
}

/// The layout alone can be wrong: a frame that is the only one of its time point has handed all its tags upwards.
size_t ImagePair::emptyFrames() const
{
    if (const uint16_t slot = _layout.tagTree()->findPrivateSlot(timePointGroup, timePointCreator, false)) {
        const auto list = _layout.sharedTag(TagId(timePointGroup, uint16_t(slot << 8 | emptyFramesOffset)));
        if (!list || list->info().vr() == Tagwood::LO) {
            return list ? list->numberOfValues() : 0;
        }
    }
    std::vector<StructuredMF::Position> empty;
    _layout.getEmptyFrames(empty);
    return positions() > 1 ? empty.size() : 0;
}

void ImagePair::checkSize(const ImageFile& pixels) const
{
    const std::string found = sizeText(pixels.width(), pixels.height(), pixels.frames());
    const std::string stated =
        sizeText(firstOr(numbers(Columns), pixels.width()), firstOr(numbers(Rows), pixels.height()), frames());
    if (found != stated) {
        throw std::runtime_error(
            _tagFile + ": the sizes disagree: the tags describe " + stated + " voxels, the TIFF file has " + found);
    }
}

std::vector<ImageSlice> ImagePair::slices(const ImageFile& pixels) const
{
    checkSize(pixels);
    if (!isGrid()) {
        return ImageSlice::allOf(*this);
    }
    std::vector<ImageSlice> all;
    for (int page = 0; page < pixels.frames(); ++page) {
        const GridFrame frame(*this, _layout, page);
        ImageSlice slice = ImageSlice::allOf(frame).front();
        slice.frame = page;
        // An empty frame says nothing, and must not count as one whose values mean something else.
        if (page > 0 && all.front().hasPosition && !slice.hasPosition && frame.numbers(RescaleSlope).empty()) {
            slice.slope = all.front().slope;
            slice.intercept = all.front().intercept;
        }
        all.push_back(slice);
    }
    placeOnGrid(all);
    return all;
}

/// The first and the last position place the volume. The root may have moved it to the scanner's origin.
void ImagePair::placeOnGrid(std::vector<ImageSlice>& slices) const
{
    const size_t count = size_t(positions());
    for (const size_t place : {size_t(0), count - 1}) {
        // Where a slice is missing, other time points know its place.
        for (size_t other = place; other < slices.size() && !slices[place].hasPosition; other += count) {
            slices[place].position = slices[other].position;
            slices[place].hasPosition = slices[other].hasPosition;
        }
    }
    ImageSlice& first = slices.front();
    ImageSlice& last = slices[count - 1];
    const std::vector<float> origin = numbersIn(_layout.sharedTag(TagId(uint32_t(ImagePosition))));
    const bool hasOrigin = origin.size() == 3 && std::isfinite(origin[0] + origin[1] + origin[2]);
    Tvec3 way;
    for (size_t i = 0; i < 3; ++i) {
        way[i] = first.hasPosition && last.hasPosition ? last.position[i] - first.position[i] : 0;
        first.position[i] = hasOrigin ? double(origin[i]) : first.position[i];
        last.position[i] = first.position[i] + way[i];
    }
    last.height = way.length();
}

boost::shared_ptr<Tagwood::Tree> ImagePair::takeTags(bool isRescaled)
{
    const boost::shared_ptr<Tagwood::Tree> root = _layout.tagTree();
    for (const TagId& id : {TagId(uint32_t(RescaleSlope)), TagId(uint32_t(RescaleIntercept))}) {
        if (!isRescaled) {
            // Frames that write one number in different ways keep it to themselves.
            if (const auto first = _layout.tagForGridPosition(id, 0, 0, 0); first && !first->isEmpty()) {
                root->setTag(id, first);
            }
            continue;
        }
        root->removeTag(id);
        for (int page = 0; page < positions() * timePoints(); ++page) {
            const StructuredMF::Position position{unsigned(page % positions()), unsigned(page / positions())};
            if (const auto own = _layout.tagForGridPosition_rw(id, position)) {
                own->dropValues();
            }
        }
    }
    return root;
}

} // namespace kx
