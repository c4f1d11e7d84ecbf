#include "kxBrixCacheManager.h"
#include "kxBrixImageToVolume.h"
#include "kxBrixVolume.h"
#include "kxBrixVolumeInfo.h"
#include "kxBrixVolumeLoad.h"
#include "kxBrixVolumeSave.h"
#include "kxBrixVolumeToOrthoImages.h"
#include "kxModuleLibrary.h"
#include "kxTraceBuffer.h"

namespace {

int KXBrixInit()
{
    KX_TRACE("KXBrixInit()");
    kx::BrixVolume::initClass();
    kx::BrixVolumeInfo::initClass();
    kx::BrixVolumeLoad::initClass();
    kx::BrixVolumeSave::initClass();
    kx::BrixVolumeToImage::initClass();
    kx::BrixVolumeToOrthoImages::initClass();
    kx::BrixImageToVolume::initClass();
    kx::BrixCacheManager::initClass();
    return 1;
}

} // namespace

KX_MODULE_LIBRARY(KXBrix)
{
    KXBrixInit();
}
