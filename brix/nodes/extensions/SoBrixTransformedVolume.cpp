#include "SoBrixTransformedVolume.h"

#include "brixMessages.h"

#include <utility>

SO_NODE_SOURCE(SoBrixTransformedVolume)

void SoBrixTransformedVolume::initClass()
{
    SO_NODE_INIT_CLASS(SoBrixTransformedVolume, SoBrixTransformedVolumeSettings, "SoBrixTransformedVolumeSettings");
}

SoBrixTransformedVolume::SoBrixTransformedVolume()
{
    SO_NODE_CONSTRUCTOR(SoBrixTransformedVolume);
}

SoBrixTransformedVolume::~SoBrixTransformedVolume() = default;

bool SoBrixTransformedVolume::loadVolumeDataIntoBrix(SoBrixVolRenBase&)
{
    const brixSource source = enabled.getValue() ? _loader.getSource() : brixSource();
    if (std::exchange(_source, source) == source) {
        return false;
    }
    _volume->clear();
    if (source.kind == brixSource::Image) {
        _loader.prepare(false);
        brixErrorListener errors;
        _volume->loadVolume(_loader);
        const std::string reason = errors.finish();
        if (!_volume->image() && !_loader.isOutdated()) {
            brixReportError("SoBrixTransformedVolume: could not load the image. " + reason);
        }
    }
    return true;
}

void SoBrixTransformedVolume::collectTransformedVolumes(std::vector<bxTransformedVolumePointer>& volumes)
{
    if (enabled.getValue() && _volume->image()) {
        applySettings(*_volume);
        volumes.push_back(_volume);
    }
}
