#pragma once

#include "kxBaseOp.h"
#include "kxBrixOutput.h"

namespace kx {

/// Gives the volume of a cache file on "outVolume". Setting "filename" opens the file anew; it stays open, and bricks
/// are read from it when somebody needs them.
class BrixVolumeLoad : public Engine
{
    KX_CLASS(BrixVolumeLoad, Engine)
public:
    BrixVolumeLoad();

protected:
    void handleNotification(Field* field) override;
    void activateAttachments() override;

private:
    /// The file that is wanted. The definition's script writes it when the name has a variable.
    std::string path() const;
    void openCacheFile();
    void closeCacheFile();

    StringField* _filename;
    StringField* _trueFilename;
    StringField* _dataInfo;
    BoolField* _isValid;
    IntField* _maxDepth;
    BrixOutput _outVolume;
    NotifyField* _close;
};

} // namespace kx
