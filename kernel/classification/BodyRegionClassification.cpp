/*
 * Answers one question about a CT volume handed over as raw slices. classifyVolume checks its
 * arguments, feeds them to a VolSlicesToKX module, connects that module to a
 * Mod_CTDataClassification network, runs it and lets resultOf reduce the network's flags to one
 * value. The result is set to BODY_REGION_NONE before the first check, so an early return leaves
 * that answer.
 */
#include "BodyRegionClassification.h"

#include "kxCAPI.h"
#include "kxErrorOutput.h"
#include "Mod_CTDataClassification.h"

#include <cstdlib>
#include <memory>

namespace {

void reportRefusal(int code, const std::string& reason)
{
    kx::KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", "BodyRegionClassification::classifyVolume()", code,
        "No body region can be found: " + reason + ".", __FILE__, __LINE__);
}

/// False when there is no matrix with an inverse.
bool readMatrix(const double* numbers, kx::Tmat4& matrix)
{
    // The null test must come first, as all_of reads 16 numbers. NaN and infinity are refused
    // before an inverse is tried.
    if (!numbers || !std::all_of(numbers, numbers + 16, [](double number) { return std::isfinite(number); })) {
        return false;
    }
    std::copy_n(numbers, 16, matrix.data());
    bool isInvertible = false;
    matrix.inverse(&isInvertible);
    return isInvertible;
}

// Needs a complete network, as the getters give null otherwise. Head wins: head and neck together
// give BODY_REGION_HEAD, neck alone gives BODY_REGION_OTHER.
BodyRegionResult resultOf(const Mod_CTDataClassification& network)
{
    if (network.getFieldHeadExists()->getBoolValue() || network.getFieldHeadCompleteExists()->getBoolValue()) {
        return BODY_REGION_HEAD;
    }
    for (const kx::BoolField* flag :
         {network.getFieldNeckExists(), network.getFieldUpperLungExists(), network.getFieldLowerLungExists(),
          network.getFieldLiverExists(), network.getFieldAbdomenExists(), network.getFieldLowerBonesExists(),
          network.getFieldLegsExists()}) {
        if (flag->getBoolValue()) {
            return BODY_REGION_OTHER;
        }
    }
    return BODY_REGION_NONE;
}

} // namespace

void BodyRegionClassification::initKX()
{
    KXInit(1, 8, 23);
    KXLoadLibrary("kxBoneSegHelper");
    Mod_CTDataClassification::loadNeededLibraries();
}

void BodyRegionClassification::classifyVolume(
    short** slices, int dimX, int dimY, int dimZ, const double* worldMatrix, BodyRegionResult& result)
{
    // Takes ownership before the first return. Being declared first, it is destroyed last, after
    // the source module that was given the pointer.
    const std::unique_ptr<void, void (*)(void*)> sliceArray(slices, std::free);
    result = BODY_REGION_NONE;
    if (dimX < 1 || dimY < 1 || dimZ < 1) {
        return reportRefusal(KX_BAD_IMAGE_DIMENSION, "a size of the volume is below 1");
    }
    // Relies on the size check above, since dimZ bounds the search.
    if (!slices || std::count(slices, slices + dimZ, nullptr)) {
        return reportRefusal(KX_BAD_POINTER_OR_0, "slices are null");
    }
    kx::Tmat4 matrix;
    if (!readMatrix(worldMatrix, matrix)) {
        return reportRefusal(KX_BAD_PARAMETER, "the world matrix is missing or has no inverse");
    }

    // A module can be created by name only once its library is loaded, and the network's
    // constructor would do that too late for the source.
    Mod_CTDataClassification::loadNeededLibraries();
    // Declared before the network, so that the network connected to its output is destroyed first.
    const std::unique_ptr<void, void (*)(void*)> source(KXCreateModuleFromName("VolSlicesToKX"), KXDeleteModule);
    if (!source) {
        return reportRefusal(KX_REQUIRED_TYPE_NOT_REGISTERED, "no module library provides VolSlicesToKX");
    }
    Mod_CTDataClassification network;
    if (!network.isComplete()) {
        return; // it has said why
    }
    const auto field = [&](const char* name) { return static_cast<kx::Field*>(KXModuleGetField(source.get(), name)); };
    KXFieldSetIntValue(field("dimX"), dimX);
    KXFieldSetIntValue(field("dimY"), dimY);
    KXFieldSetIntValue(field("dimZ"), dimZ);
    KXPointerFieldSetPtr(field("volSlicesPtr"), slices);
    static_cast<kx::MatrixField*>(field("worldMatrix"))->setMatrixValue(matrix);
    // Touched last, so that the update finds all five fields set.
    KXFieldTouch(field("update"));

    network.setInputToInput0(static_cast<kx::OutputConnectorField*>(field("output0")), true);
    network.script_startClassification();
    result = resultOf(network);
}
