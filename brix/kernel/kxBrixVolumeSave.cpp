#include "kxBrixVolumeSave.h"

#include "bxKXImageLoader.h"
#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxDicomTree.h"
#include "kxTimeCounter.h"
#include "kxTraceBuffer.h"

#include <filesystem>
#include <iomanip>
#include <regex>
#include <sstream>

namespace kx {

KX_CLASS_SOURCE(BrixVolumeSave)

namespace {

/// Null for an image without DICOM tags.
const DicomTreeImagePropertyExtension* findDicomProperties(const PagedImg* image)
{
    const auto* const dicom = image ? static_cast<const DicomTreeImagePropertyExtension*>(
                                          image->getImagePropertyExtensions().getFirstEntryOfType(
                                              DicomTreeImagePropertyExtension::getClassTypeId()))
                                    : nullptr;
    return dicom && dicom->getDicomTagTree() ? dicom : nullptr;
}

/// A path without a file's name stays as it is. What follows a dot is mostly the end of an identifier: without it
/// several series would share a name.
std::string withCacheFileExtension(const std::string& path)
{
    static const std::regex extension("\\.(brix|dcm|dic|dicom|ima|raw|tiff?)$", std::regex::icase);
    const std::string stem = std::regex_replace(path, extension, "");
    const bool hasName = !stem.empty() && stem.back() != '/';
    return hasName ? stem + ".brix" : stem;
}

/// Short, unless a DICOM file beside the source would have the same one.
std::string cacheFileOf(const std::string& source)
{
    const std::string name = withCacheFileExtension(source);
    const std::string stem = name.substr(0, name.rfind('.'));
    for (const char* const extension : {"", ".dcm", ".DCM", ".ima", ".IMA", ".dic", ".dicom"}) {
        std::error_code error;
        if (stem + extension != source && std::filesystem::is_regular_file(stem + extension, error)) {
            return source + ".brix";
        }
    }
    return name;
}

} // namespace

BrixVolumeSave::BrixVolumeSave() : BaseOp(1, 0)
{
    KX_TRACE("BrixVolumeSave::BrixVolumeSave()");
    bxVolumeRenderer::globalInit();
    BrixVolume::updateCacheLimits();

    handleNotificationOff();
    FieldContainer& fields = getFieldContainer();
    _force8Bit = fields.addBool("force8bit");
    _progress = fields.addProgress("progress");
    _save = fields.addNotify("save");
    _savingSuccessful = fields.addNotify("savingSuccessful");
    _savingError = fields.addNotify("savingError");
    _filename = fields.addString("filename");
    _filenameAfterSuccessfulSave = fields.addString("filenameAfterSuccessfulSave");
    _sourceFilename = fields.addString("sourceFilename");
    _creation.addLayout(fields);
    _automaticFilename = fields.addBool("automaticFilename");
    _automaticFilename->setBoolValue(true);
    _creation.addParentComputation(fields);
    _status = fields.addString("status");
    _status->setStringValue("ready.");
    handleNotificationOn();
}

void BrixVolumeSave::handleNotification(Field* field)
{
    KX_TRACE("BrixVolumeSave::handleNotification()");
    if (field == _save) {
        saveCacheFile();
    } else if (field == _automaticFilename || field == getInputField(0) || field == _sourceFilename) {
        deriveFilename(field);
    } else if (field == _filename) {
        _filename->setStringValue(withCacheFileExtension(_filename->getStringValue()));
    }
}

void BrixVolumeSave::deriveFilename(const Field* reason)
{
    if (!_automaticFilename->getBoolValue()) {
        return;
    }
    const std::string formerSource = _sourceFilename->getStringValue();
    const std::string filename = _filename->getStringValue();
    const DicomTreeImagePropertyExtension* const dicom = findDicomProperties(getUpdatedInImg(0));
    const std::string imageSource = dicom ? dicom->getFileName() : "";
    // An image that doesn't know its file may be given one by hand.
    const bool isSourceTyped = formerSource != _lastImageSource;
    const std::string source = dicom && imageSource.empty() && isSourceTyped ? formerSource : imageSource;
    if (source.empty()) {
        // A name that was made for one image would let another one overwrite its volume.
        if (reason != _sourceFilename &&
            (filename == withCacheFileExtension(formerSource) || filename == formerSource + ".brix")) {
            _filename->setStringValue("");
        }
        if (!isSourceTyped) {
            _sourceFilename->setStringValue("");
        }
        return;
    }

    // A name that was typed for this image outlasts its being plugged anew.
    const bool isSameImage = reason == getInputField(0) && (source == formerSource || source == _lastImageSource);
    if (!isSameImage || filename.empty()) {
        _filename->setStringValue(cacheFileOf(source));
    }
    _sourceFilename->setStringValue(source);
    _lastImageSource = imageSource.empty() ? _lastImageSource : imageSource;
}

void BrixVolumeSave::saveCacheFile()
{
    KX_TRACE("BrixVolumeSave::saveCacheFile()");
    // A running save goes on, and the status says so.
    if (_isSaving || !getUpdatedInImg(0)) {
        return;
    }
    const TimeCounter time;
    // The field may change meanwhile.
    const std::string filename = withCacheFileExtension(_filename->getStringValue());
    _isSaving = true;
    _status->setStringValue("writing");
    std::string fault;
    bool isWritten = false;
    {
        bxKXImageLoader loader(*this, _progress);
        loader.setForce8Bit(_force8Bit->getBoolValue());
        isWritten = bxVolumeRenderer::writeCacheFile(loader, _creation.getSettings(), filename, &fault);
        fault = isWritten ? "" : loader.reportFailure(fault);
    }
    _isSaving = false;

    std::ostringstream took;
    took << "writing took " << std::fixed << std::setprecision(1) << time.getRunningTimeInSeconds() << " s";
    _status->setStringValue(isWritten ? took.str() : "error when writing volume: " + fault);
    _progress->setFloatValue(isWritten ? 1 : 0);
    _filenameAfterSuccessfulSave->setStringValue(isWritten ? filename : "");
    (isWritten ? _savingSuccessful : _savingError)->notifyAttachments();
}

} // namespace kx
