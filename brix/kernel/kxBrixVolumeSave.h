#pragma once

#include "kxBaseOp.h"
#include "kxBrixCreationFields.h"

namespace kx {

/// Builds the octree of its input image straight into a cache file when "save" is touched. The image may be larger
/// than memory, and may come from that very file. After a failure an older file is as it was.
class BrixVolumeSave : public BaseOp
{
    KX_CLASS(BrixVolumeSave, BaseOp)
public:
    BrixVolumeSave();

protected:
    void handleNotification(Field* field) override;

private:
    void saveCacheFile();
    /// After that field has changed.
    void deriveFilename(const Field* reason);

    BoolField* _force8Bit;
    ProgressField* _progress;
    NotifyField* _save;
    NotifyField* _savingSuccessful;
    NotifyField* _savingError;
    StringField* _filename;
    StringField* _filenameAfterSuccessfulSave;
    StringField* _sourceFilename;
    BrixCreationFields _creation;
    BoolField* _automaticFilename;
    StringField* _status;
    /// The file that the last DICOM image knew as its own.
    std::string _lastImageSource;
    /// The host and listeners run meanwhile, and may ask for another save.
    bool _isSaving = false;
};

} // namespace kx
