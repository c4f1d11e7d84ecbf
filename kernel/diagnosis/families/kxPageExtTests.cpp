/*
 * Updates the outputs of the module itself, not of a new instance, and warns about unusual page
 * extents. The extents of outputs and inputs are collected first and compared afterwards, so that
 * a page taken over from the input need not be blamed on the module. Apart from a crash during the
 * update, findings are warnings.
 */
#include "kxFamilyTools.h"
#include "kxGeneralTester.h"

namespace kx {

namespace {

// A page of 128x128x1x1x1x1 has 16384 voxels and passes; 256x256 with 65536 and 32x32 with 1024
// just miss the limits, which are exclusive.
bool isUsualPageExt(const ImageVector& page)
{
    for (int i = 0; i < 6; ++i) {
        // The limit is checked before the cast, so a large extent is not cut down to an int first.
        if (page[i] > 256 || !BaseTester::isSensiblePagePower(int(page[i]))) {
            return false;
        }
    }
    const KXint64 voxels = page.componentProduct();
    return voxels > 1024 && voxels < 65536 && page.x >= 16 && page.y >= 16 && page.z <= 64 && page.c <= 4 &&
           page.t <= 1 && page.u <= 1;
}

} // namespace

unsigned GeneralTester::_pageExtTests()
{
    _showProgress("Testing page extents...");
    if (!(_enabledTests & PageExtents)) {
        return 0;
    }

    // Stands for an image without a known page, so that the positions in both lists stay equal to
    // the output and input numbers.
    const ImageVector none(-1);
    std::vector<ImageVector> outputs, inputs;
    for (int i = 0; i < _module->getOutputNum(); ++i) {
        // Starts as an error, so an update that throws leaves the output without a page.
        int code = KX_PROPERTY_CALCULATION_ERROR_IN_MODULE;
        if (!family::survives([&] { code = BaseOp::updateImageProps(_module, i); })) {
            family::reportCrash(
                getInfo(), *_module, "\nWhen updating output " + std::to_string(i) + " the module crashed.\n");
        }
        outputs.push_back(code == KX_OK ? _module->getOutImg(i)->getPageExt() : none);
    }
    for (int i = 0; i < _module->getInputNum(); ++i) {
        const PagedImg* const image = _module->getUpdatedInImg(i, false);
        inputs.push_back(image ? image->getPageExt() : none);
    }

    // Pages that a module only hands on are not its choice.
    for (size_t i = 0; i < outputs.size() && !inputs.empty(); ++i) {
        // Reading inputs[0] relies on the loop condition, which also means that a module without
        // inputs gets no warning.
        const ImageVector& page = outputs[i];
        const bool isChosen = page != inputs[0] || (i < inputs.size() && page != inputs[i]);
        if (page != none && isChosen && !isUsualPageExt(page)) {
            getInfo().add(TestInfos::PageExtUnusual, "", TestInfos::TestWarning, _module->whoAmI(true));
        }
    }
    return PageExtents;
}

} // namespace kx
