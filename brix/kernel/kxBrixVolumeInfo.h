#pragma once

#include "kxBaseOp.h"

namespace kx {

/// Describes the volume at "inVolume" in "info".
class BrixVolumeInfo : public Engine
{
    KX_CLASS(BrixVolumeInfo, Engine)
public:
    BrixVolumeInfo();

protected:
    void handleNotification(Field* field) override;
    void activateAttachments() override;

private:
    void describeVolume();

    BoolField* _isValid;
    BaseField* _inVolume;
    StringField* _info;
};

} // namespace kx
