/*
 * Connects one test image after another to the inputs of a single instance, updates its outputs
 * and, if asked, touches fields and requests corner voxels. _multiInImageTests chooses the images,
 * owns the instance and counts the memory, while _tryImage takes one image from connecting to
 * disconnecting. A module without inputs gets no images, only data requests. The crash flag is
 * carried from image to image: once set, the later images are still connected and updated, but
 * without touches and data requests.
 */
#include "kxFamilyTools.h"
#include "kxGeneralTester.h"
#include "kxTestInput.h"

namespace kx {

unsigned GeneralTester::_multiInImageTests(bool touchFields, unsigned imgSizeLimit, bool requestData)
{
    // Indexed by touchFields first and requestData second.
    static const char* const progressTexts[2][2] = {
        {"Testing multiple input images (1) ...", "Testing multiple input images and data requests (1) ..."},
        {"Testing multiple input images with field touching (1) ...",
         "Testing multiple input images with field touching and data requests(1) ..."}};

    const bool isSource = _module->getInputNum() == 0;
    // A module with inputs has work in any case; one without needs both the wish for data and an
    // output to ask.
    const bool hasWork = !isSource || (requestData && _module->getOutputNum() > 0);
    if (!hasWork || !(_enabledTests & MultipleInputImages)) {
        // A skipped test still returns its flag, unless the time is up.
        return isTimeExceeded() ? 0u : MultipleInputImages;
    }

    bool crashed = false;
    family::startCountingWithoutCache();
    if (BaseOp* const instance = createNewInstance(*_module, nullptr)) {
        _showProgress(isSource ? "Testing data requests ..." : progressTexts[touchFields][requestData]);
        if (isSource) {
            requestOutputData(*instance, "The error occured after requesting image corners from output.\n");
        }
        // Lives in this block, so it is destroyed before the counting finishes.
        TestInput source;
        const unsigned numImages = isSource ? 0 : unsigned(source.getNumTestsFld().getIntValue());
        for (unsigned i = 0; i < numImages && !isTimeExceeded(); ++i) {
            // In spite of its name, this is true for the smaller images.
            if (!TestImgState::isBiggerThan(i, imgSizeLimit)) {
                // The same source serves the whole series; the index selects the next image while
                // no input is connected to it.
                source.getTestIdxFld().setIntValue(i);
                _tryImage(source, "test image #" + std::to_string(i), *instance, touchFields, requestData, crashed);
            }
        }
        if (!family::survivesDeletion(instance)) {
            crashed = true;
            family::reportCrash(
                getInfo(), *_module, "\nDeleting an instance after touching all its \nfields failed.\n");
        }
    }
    family::finishCountingWithoutCache();

    // With both options and at least one input, the text reads: after connecting multiple input
    // images, running field touches, requesting output data, and deleting the module. Without
    // inputs the touches are left out, as none were run.
    const std::string occasion = isSource ? "After " : "After connecting multiple input images, \n";
    const std::string steps = std::string(touchFields && !isSource ? "running field touches,\n" : "") +
                              (requestData ? "requesting output data,\n" : "") + "and deleting the module";
    // Errors found by requestOutputData go straight into the infos and do not set this flag, so
    // the leak check still follows them.
    if (!crashed) {
        checkAndAddLeak(*_module, occasion + steps);
    }
    checkAndAddExceeds(*_module, occasion + steps);
    return isTimeExceeded() ? 0u : MultipleInputImages;
}

void GeneralTester::_tryImage(
    BaseOp& source, const std::string& image, BaseOp& instance, bool touchFields, bool requestData, bool& crashed)
{
    const auto report = [&](const std::string& text) {
        crashed = true;
        family::reportCrash(getInfo(), *_module, text);
    };
    const std::string occasion = "The error occured after connecting " + image;

    for (int i = 0; i < instance.getInputNum(); ++i) {
        // Each input is fed by the same source, so a module with several inputs sees the same
        // image on them.
        if (!family::survives([&] { connect(source, instance, i, true); })) {
            report("\nWhen connecting " + image + "\nto input " + std::to_string(i) + " the module crashed.\n");
        }
    }
    if (touchFields && !crashed) {
        _fieldTouchTests(instance, true, occasion + " and before updating image properties.\n", false, crashed);
    }
    // Only a throw counts here; the returned error code is ignored, because a module may reject an
    // image.
    for (int i = 0; i < instance.getOutputNum(); ++i) {
        if (!family::survives([&] { BaseOp::updateImageProps(&instance, i); })) {
            report(
                "\nWhen connecting " + image + "\nand updating output " + std::to_string(i) + " the module crashed.\n");
        }
    }
    if (touchFields && !crashed) {
        _fieldTouchTests(instance, true, occasion + " and after updating image properties.", false, crashed);
    }
    if (requestData && !crashed) {
        requestOutputData(instance, occasion + " and requesting image corners from output.\n");
    }
    // A negative input number disconnects the whole instance. This happens after a crash too, as
    // the instance goes on to the next image or to its deletion.
    if (!family::survives([&] { disconnect(instance, -1); })) {
        report(
            "\nwhen disconnecting " + image + "\nafter updating outputs" +
            (touchFields ? " and running field touches" : "") + ".\n");
    }
}

} // namespace kx
