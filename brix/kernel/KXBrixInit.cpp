#include "kxBrixVolume.h"
#include "kxModuleLibrary.h"

KX_MODULE_LIBRARY(KXBrix)
{
    kx::BrixVolume::initClass();
}
