#pragma once

#include "kxBaseOp.h"
#include "kxBrixCreationFields.h"
#include "kxBrixOutput.h"

namespace kx {

/// Builds the octree of its input image in memory when "update" is touched, and gives it on "outVolume". During a
/// build there is no volume.
class BrixImageToVolume : public BaseOp
{
    KX_CLASS(BrixImageToVolume, BaseOp)
public:
    BrixImageToVolume();

protected:
    void handleNotification(Field* field) override;
    /// Undo may keep a removed module for long, but not its volume.
    void deactivateAttachments() override;

private:
    void readVolumeFromKX();

    BoolField* _force8Bit;
    ProgressField* _progress;
    BrixCreationFields _creation;
    StringField* _status;
    BrixOutput _outVolume;
    NotifyField* _update;
    /// The host and listeners run meanwhile, and may ask for another build.
    bool _isBuilding = false;
};

} // namespace kx
