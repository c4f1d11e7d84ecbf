#include "kxBrixVolumeSave.h"

#include "bxKXImageLoader.h"
#include "bxVolumeRenderer.h"
#include "kxBrixVolume.h"
#include "kxDicomTree.h"
#include "kxTimeCounter.h"
#include "kxTraceBuffer.h"

#include <sstream>

namespace kx {

KX_CLASS_SOURCE(BrixVolumeSave)

namespace {

/// The last dot of the path's last component, or npos.
size_t findExtension(const std::string& path)
{
    const size_t found = path.find_last_of("./");
    return found != std::string::npos && path[found] == '.' ? found : std::string::npos;
}

std::string withCacheFileExtension(const std::string& path)
{
    return path.substr(0, findExtension(path)) + ".brix";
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
        deriveFilename();
    } else if (field == _filename) {
        _filename->setStringValue(withCacheFileExtension(_filename->getStringValue()));
    }
}

void BrixVolumeSave::deriveFilename()
{
    if (!_automaticFilename->getBoolValue()) {
        return;
    }
    const PagedImg* const image = getUpdatedInImg(0);
    if (!image) {
        _filename->setStringValue("");
        return;
    }
    const auto* const dicom = static_cast<const DicomTreeImagePropertyExtension*>(
        image->getImagePropertyExtensions().getFirstEntryOfType(DicomTreeImagePropertyExtension::getClassTypeId()));
    if (!dicom || !dicom->getDicomTagTree()) {
        return;
    }
    const std::string source = dicom->getFileName().empty() ? _sourceFilename->getStringValue() : dicom->getFileName();
    _sourceFilename->setStringValue(source);
    if (findExtension(source) != std::string::npos) {
        _filename->setStringValue(withCacheFileExtension(source));
    }
}

bool BrixVolumeSave::writeCacheFile(const std::string& filename)
{
    bxKXImageLoader loader(*this, _progress);
    loader.setForce8Bit(_force8Bit->getBoolValue());
    return bxVolumeRenderer::writeCacheFile(loader, _creation.getSettings(), filename);
}

void BrixVolumeSave::saveCacheFile()
{
    KX_TRACE("BrixVolumeSave::saveCacheFile()");
    if (!getUpdatedInImg(0)) {
        return;
    }
    const TimeCounter time;
    // The field may change meanwhile.
    const std::string filename = _filename->getStringValue();
    const bool isWritten = writeCacheFile(filename);

    std::ostringstream took;
    took << "writing took " << time.getRunningTimeInSeconds();
    _status->setStringValue(isWritten ? took.str() : "error when writing volume");
    _progress->setFloatValue(isWritten ? 1 : 0);
    _filenameAfterSuccessfulSave->setStringValue(isWritten ? filename : "");
    (isWritten ? _savingSuccessful : _savingError)->notifyAttachments();
}

} // namespace kx
