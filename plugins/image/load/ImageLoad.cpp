#include "ImageLoad.h"

#include "kxDicomTree.h"
#include "kxErrorOutput.h"
#include "kxFileNames.h"
#include "kxFilenameVariables.h"
#include "kxHost.h"
#include "kxModuleLibrary.h"
#include "TagwoodException.h"
#include "TagwoodReader.h"

#include <boost/make_shared.hpp>
#include <cstring>
#include <filesystem>

namespace kx {

KX_CLASS_SOURCE(ImageLoad)

namespace {

/// Such as "64 x 64 x 15 int16, 10 time points".
std::string describe(const ImageVolume& volume)
{
    const ImageVector extent = volume.extent();
    std::string text = std::to_string(extent.x) + " x " + std::to_string(extent.y);
    if (extent.z > 1) {
        text += " x " + std::to_string(extent.z);
    }
    text += std::string(" ") + KXNameFromDataType(volume.voxelType());
    if (extent.c > 1) {
        text += ", " + std::to_string(extent.c) + " channels";
    }
    if (extent.t > 1) {
        text += ", " + std::to_string(extent.t) + " time points";
    }
    return text + volume.notice();
}

/// The reader puts U+FFFD for what it cannot convert.
std::string describeDamagedTexts(const Tagwood::Tree& tags)
{
    std::string names;
    const auto all = tags.getTags(Tagwood::ALL_TAGS);
    for (const auto& [id, tag] : *all) {
        if (tag->info().isCodedString() && tag->toString().find("\ufffd") != std::string::npos) {
            names += (names.empty() ? "" : ", ") + tag->info().name();
        }
    }
    return names.empty() ? names : "; characters that cannot be read in " + names;
}

/// Relative names begin in the current folder, which every file dialog changes. A name that leads nowhere stays as it
/// is.
std::string wholePathOf(const std::string& name)
{
    std::error_code ignored;
    return std::filesystem::exists(name, ignored) ? std::filesystem::absolute(name).string() : name;
}

/// Ends a reading that nobody wants any more.
struct Stop
{
};

void report(KXMessageType type, const std::string& message, const char* handling)
{
    KXErrorOutput.printAndNotify(type, "KX", "Function=", "ImageLoad::load()", message, handling, __FILE__, __LINE__);
}

} // namespace

ImageLoad::ImageLoad() : BaseOp(0, 1)
{
    handleNotificationOff();
    _filename = getFieldContainer().addString("filename");
    _trueFilename = getFieldContainer().addString("trueFilename");
    _status = getFieldContainer().addString("status");
    _slice = getFieldContainer().addInt("slice");
    _timePoint = getFieldContainer().addInt("timePoint");
    handleNotificationOn();
}

void ImageLoad::handleNotification(Field* field)
{
    if (field == _filename && hasFilenameVariable(_filename->getStringValue())) {
        // Until the script has set it anew.
        _trueFilename->setStringValue("");
    }
    if (field == _filename || (field == _trueFilename && path() != _loadedName)) {
        update();
    }
}

std::string ImageLoad::path() const
{
    const std::string name = _filename->getStringValue();
    return fileNameOfText(hasFilenameVariable(name) ? _trueFilename->getStringValue() : name);
}

void ImageLoad::activateAttachments()
{
    BaseOp::activateAttachments();
    if (path() != _loadedName) {
        update();
    }
}

void ImageLoad::update()
{
    // The host may come in meanwhile. It finds the old image, and may give another name or delete the module.
    const ModuleUse use(*this);
    std::string name;
    Contents contents;
    do {
        name = path();
        contents = name.empty() ? Contents() : load(name);
    } while (name != path());
    _loadedName = name;
    _contents = std::move(contents);
    // Listeners of the next fields may ask for voxels, which would not fit the old size.
    getOutputField(0)->getConnector().invalidate();
    const int named = _contents.volume ? _contents.volume->namedSlice() : -1;
    const int slices = _contents.volume ? int(_contents.volume->extent().z) : 1;
    _slice->setIntValue(named < 0 ? -1 : named % slices);
    _timePoint->setIntValue(named < 0 ? -1 : named / slices);
    getOutputField(0)->notifyAttachments();
    // Whoever hears of this finds the new image.
    _status->setStringValue(_contents.status);
}

void ImageLoad::showProgress(const std::string& file, const char* work, double done)
{
    const std::string status = std::string(work) + ' ' + std::to_string(int(done * 100)) + " %";
    if (!Host::getDefaultHost().letHostIn(*this, status.c_str()) || file != path()) {
        throw Stop();
    }
}

ImageLoad::Contents ImageLoad::load(const std::string& path)
{
    const Host::Request request(false);
    Contents contents;
    try {
        contents = openVolume(path);
        if (!contents.volume->leftOut().empty()) {
            // A batch shows no status.
            report(KX_WARNING, path + contents.volume->leftOut(), "The image may lack slices.");
        }
        if (contents.volume->isDicom()) {
            readTags(contents);
            contents.status += describeDamagedTexts(*contents.tags);
        }
    } catch (const Stop&) {
        contents.status = path + ": reading was stopped";
    } catch (const Tagwood::Exception& exception) {
        report(KX_WARNING, exception.toString(), "The image has no tags.");
        contents.status += "; its tags cannot be read";
    } catch (const std::exception& exception) {
        contents = Contents();
        report(KX_ERROR, exception.what(), "There is no image.");
        contents.status = exception.what();
    }
    return contents;
}

ImageLoad::Contents ImageLoad::openVolume(const std::string& path)
{
    // Who reads an open file again means the same one.
    const bool isOpen = _contents.volume && path == _loadedName;
    const std::string wholePath = isOpen ? _contents.wholePath : wholePathOf(path);
    const auto open = [&](ImageVolume::Scope scope) {
        Contents contents;
        contents.wholePath = wholePath;
        contents.volume = std::make_unique<ImageVolume>(
            wholePath, scope, [&](double done) { showProgress(path, "looks through the folder:", done); });
        findRange(contents, path);
        contents.status = describe(*contents.volume);
        return contents;
    };
    try {
        return open(ImageVolume::WholeSeries);
    } catch (const ImageFile::Error& error) {
        if (std::error_code ignored; std::filesystem::is_directory(wholePath, ignored)) {
            throw;
        }
        const std::string file = std::filesystem::path(wholePath).filename();
        if (error.code == kBasalterrBadImageFormat && strcasecmp(file.c_str(), "DICOMDIR") == 0) {
            throw std::runtime_error(path + ": a list of contents; choose an image, or the folder in DicomExample");
        }
        Contents alone = open(ImageVolume::FileAlone);
        alone.status += std::string("; this file alone, for its series cannot be read: ") + error.what();
        return alone;
    }
}

void ImageLoad::readTags(Contents& contents)
{
    ImageVolume& volume = *contents.volume;
    const auto dict = Tagwood::Dict::singleton(nullptr);
    boost::shared_ptr<Tagwood::Tree> tags;
    if (ImagePair* const pair = volume.pair()) {
        tags = pair->takeTags(volume.isRescaled());
    } else {
        const auto file = Tagwood::IOParameter::create(volume.firstFile(), false, true, true);
        tags = Tagwood::Reader::create(dict)->readMessage(file)->tags();
        volume.checkFirstFile();
        if (volume.isRescaled()) {
            tags->removeTag(Tagwood::TagId(uint32_t(RescaleSlope)));
            tags->removeTag(Tagwood::TagId(uint32_t(RescaleIntercept)));
        }
    }
    if (const std::optional<ImageRange>& window = volume.window()) {
        for (const auto& [id, number] :
             {std::pair(WindowCenter, (window->lowest + window->highest) / 2),
              std::pair(WindowWidth, window->highest - window->lowest)}) {
            const auto tag = boost::make_shared<Tagwood::Tag>(dict->tagInfo(Tagwood::TagId(uint32_t(id))));
            tag->addValue(number);
            tags->addTag(tag);
        }
    }
    contents.tags = tags;
}

/// Headers don't tell, and whoever shows the image wants to know.
void ImageLoad::findRange(Contents& contents, const std::string& path)
{
    ImageVolume& volume = *contents.volume;
    const ImageVector extent = volume.extent();
    const size_t count = size_t(extent.x * extent.y * extent.c);
    // Left as it comes: fresh memory costs as much time as reading the file.
    std::unique_ptr<char[]> slice(new char[count * size_t(KXSizeOf(volume.voxelType()))]);
    ImageRange range = ImageRange::ofNone(volume.voxelType());
    for (KXint64 i = 0; i < extent.z * extent.t; ++i) {
        showProgress(path, "reads:", double(i) / double(extent.z * extent.t));
        const KXint64 z = i % extent.z, t = i / extent.z;
        if (const std::optional<ImageRange> known = volume.knownRange(z, t)) {
            range.widenTo(*known);
            continue;
        }
        volume.readSlice(z, t, slice.get());
        range.widenTo(ImageRange::of(slice.get(), count, volume.voxelType()));
        if (extent.z * extent.t == 1) {
            contents.voxels = std::move(slice);
        }
    }
    const bool isEmpty = range.lowest > range.highest;
    contents.minValue = isEmpty ? 0 : range.lowest;
    contents.maxValue = isEmpty ? 0 : range.highest;
}

void ImageLoad::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    if (!_contents.volume) {
        image.setOutOfDate();
        return;
    }
    const ImageVector extent = _contents.volume->extent();
    image.setImgExt(extent);
    image.setPageExt({extent.x, extent.y, 1, extent.c, 1, 1});
    image.setDataType(_contents.volume->voxelType());
    image.setMinVoxelValue(_contents.minValue);
    image.setMaxVoxelValue(_contents.maxValue);
    image.setToWorldMatrix(_contents.volume->toWorld());
    if (_contents.tags) {
        image.getImagePropertyExtensions().append(
            new DicomTreeImagePropertyExtension(_contents.tags, _contents.volume->firstFile()));
    }
}

void ImageLoad::calcOutSubImage(SubImg* out, int /*output*/, SubImg* /*in*/)
{
    const ImageVector position = out->getBox().first;
    if (const std::unique_ptr<char[]> voxels = std::move(_contents.voxels)) {
        const ImageVector extent = out->getBox().getExtent();
        std::memcpy(
            out->getData(), voxels.get(), size_t(extent.x * extent.y * extent.c * KXSizeOf(out->getDataType())));
        return;
    }
    try {
        _contents.volume->readSlice(position.z, position.t, out->getData());
    } catch (const std::exception& exception) {
        // Who sees no picture may have no log to look at.
        _status->setStringValue(exception.what());
        throw;
    }
}

} // namespace kx

KX_MODULE_LIBRARY(KXImageLoad)
{
    kx::ImageLoad::initClass();
}
