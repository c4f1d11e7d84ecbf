// A library that brings compressors, as a vendor's would.

#include "kxDataCompressorFactory.h"
#include "kxModuleLibrary.h"

#include <stdexcept>

class RunLengths : public kx::DataCompressor
{
    KX_CLASS(RunLengths, DataCompressor)
public:
    RunLengths()
    {
        _hintNames[0] = "level";
        _hintNames[1] = "longest run";
        _hintNames[2] = "unused";
        _hintSecondNumbers[1] = 255;
    }
    std::string getCompressorName() const override { return "RLE"; }
    std::string getCompressorInfo() const override { return "Counts equal bytes"; }
    std::string getSuffix() const override { return "rle"; }
    uint8_t numUsedHints() const override { return 2; }
};
KX_CLASS_SOURCE(RunLengths)

class Stored : public RunLengths
{
    KX_CLASS(Stored, RunLengths)
public:
    std::string getCompressorName() const override { return "None"; }
};
KX_CLASS_SOURCE(Stored)

class Broken : public RunLengths
{
    KX_CLASS(Broken, RunLengths)
public:
    std::string getCompressorName() const override { throw std::runtime_error("broken"); }
};
KX_CLASS_SOURCE(Broken)

KX_MODULE_LIBRARY(KXTestCompressors)
{
    RunLengths::initClass();
    Stored::initClass();
    Broken::initClass();
    kx::DataCompressorFactory::registerCompressor(RunLengths::getClassTypeId());
    kx::DataCompressorFactory::registerCompressor(Stored::getClassTypeId());
}
