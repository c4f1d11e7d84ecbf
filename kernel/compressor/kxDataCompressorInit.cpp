#include "kxDataCompressorFactory.h"
#include "kxModuleLibrary.h"

KX_MODULE_LIBRARY(KXDataCompressor)
{
    kx::DataCompressorFactory::initClass();
    kx::DataCompressor::initClass();
}
