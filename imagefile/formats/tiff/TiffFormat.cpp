#include "BasaltmoduleEntry.h"
#include "TiffModule.h"

namespace {

class TiffFormat : public BasaltmoduleEntry
{
public:
    TiffFormat() { BasaltaddModule(this); }

    const char* getName() const override { return "TIFF"; }
    const char* getAliasList() const override { return "tif"; }
    const char* getInfo() const override { return "TIFF images and volumes"; }
    const char* getCopyright() const override { return "Orvane"; }
    int getFlags() const override { return CanRead | CanWrite; }
    const int* getImageProps() const override
    {
        // The range of values is of use to the caller only, and so are the distance and the order of pages.
        static const int codes[] = {
            Basaltcode("Size"),
            Basaltcode("Plns"),
            Basaltcode("Colr"),
            Basaltcode("ACol"),
            Basaltcode("DTyp"),
            Basaltcode("Bits"),
            Basaltcode("MnMx"),
            Basaltcode("Cmnt"),
            Basaltcode("VxSz"),
            Basaltcode("Axes"),
            0};
        return codes;
    }
    /// Compression as TIFF numbers it, 0 for none; planar configuration; width and height of tiles, without which the
    /// image is written in strips.
    const int* getFormatProps() const override
    {
        static const int codes[] = {Basaltcode("Comp"), Basaltcode("PCnf"), Basaltcode("PgSz"), 0};
        return codes;
    }
    BasaltmoduleBase* createModule() override { return new TiffModule; }
    void deleteModule(BasaltmoduleBase* module) override { delete module; }
};

TiffFormat tiffFormat;

} // namespace
