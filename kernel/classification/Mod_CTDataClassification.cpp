/*
 * Builds the network from the tables of ClassificationNetwork, runs it and hands out its fields.
 * The constructor creates and sets up the modules, connects them and attaches a sensor, so that a
 * touch of _startClassification runs the same script as a direct call. Callers check isComplete,
 * set an input, start the classification and then read the getters, in this order. The getters
 * look fields up by module number and name on each call and return null for an incomplete network
 * or a field of another type.
 */
#include "Mod_CTDataClassification.h"

#include "ClassificationNetwork.h"
#include "kxCAPI.h"
#include "kxErrorOutput.h"

#include <utility>

using namespace sortvox;

namespace {

// The void pointer must have been made from a kx::Field*, because the static_cast trusts that. The
// dynamic_cast then gives null for null or for another field type.
template <class F> F* typed(void* field)
{
    return dynamic_cast<F*>(static_cast<kx::Field*>(field));
}

} // namespace

void Mod_CTDataClassification::loadNeededLibraries()
{
    static bool areLoaded = false;
    // The flag is set before loading and shared by all objects, so later calls return at once. It
    // has no lock and relies on calls from one thread.
    if (std::exchange(areLoaded, true)) {
        return;
    }
    for (const char* name : {"KXVenn", "KXBase", "KXBasicModules", "KXCoordUtils1", "KXCurveUtils", "KXProfileGraph"}) {
        KXLoadLibrary(name);
    }
}

Mod_CTDataClassification::Mod_CTDataClassification()
{
    loadNeededLibraries();
    if (!createModules()) {
        // Removes the modules made before the one that failed, so that no half-built network
        // remains.
        deleteModules();
        return;
    }
    for (const NetworkConnection& connection : networkConnections) {
        KXFieldConnectFrom(field(connection.target), field(connection.source));
    }
    _sensor = KXCreateFieldSensor(this, cb_startClassification_0);
    KXFieldSensorAttach(_sensor, static_cast<kx::Field*>(&_startClassification));
}

// Takes things down in reverse. The sensor goes first, so that no change during the teardown can
// start a classification on this object.
Mod_CTDataClassification::~Mod_CTDataClassification()
{
    KXDeleteFieldSensor(_sensor);
    for (const NetworkConnection& connection : networkConnections) {
        KXFieldDisconnect(field(connection.target));
        if (typed<kx::BaseField>(field(connection.target))) {
            // Cleared so that no module keeps a pointer to data of another module that is deleted
            // before it.
            KXBaseFieldSetPtr(field(connection.target), nullptr);
        }
    }
    deleteModules();
}

// Stops at the first type that cannot be created and leaves the cleaning up to the constructor.
bool Mod_CTDataClassification::createModules()
{
    for (const NetworkModule& entry : networkModules) {
        void* const module = KXCreateModuleFromName(entry.type);
        if (!module) {
            kx::KXErrorOutput.printAndNotify(
                KX_ERROR, "KX", "Function=", "Mod_CTDataClassification()", KX_REQUIRED_TYPE_NOT_REGISTERED,
                std::string("No body region can be found: no module library provides ") + entry.type + ".", __FILE__,
                __LINE__);
            return false;
        }
        _modules[entry.number] = module;
        if (entry.settings.empty()) {
            continue;
        }
        KXBeginLoadFields(module);
        for (const Setting& setting : entry.settings) {
            KXFieldSetValue(KXModuleGetField(module, setting.field.c_str()), setting.value);
        }
        KXEndLoadFields(module);
    }
    return true;
}

void Mod_CTDataClassification::deleteModules()
{
    // The map is emptied before the first deletion, so no lookup can find a deleted module.
    for (const auto& [number, module] : std::exchange(_modules, {})) {
        KXDeleteModule(module);
    }
}

void* Mod_CTDataClassification::field(const NetworkField& which) const
{
    // A number that is not in networkModules makes at() throw.
    return isComplete() ? KXModuleGetField(_modules.at(which.module), which.name) : nullptr;
}

// Replaces the former input; null just disconnects it. The touch comes after connecting, so that
// it reaches the contour module.
void Mod_CTDataClassification::setInputToInput0(kx::OutputConnectorField* output, bool touch)
{
    void* const input = field({Contour, "input0"});
    KXFieldDisconnect(input);
    _input = output;
    if (!output) {
        return;
    }
    KXFieldConnectFrom(input, static_cast<kx::Field*>(output));
    if (touch) {
        KXFieldTouch(static_cast<kx::Field*>(output));
    }
}

// The curves must be computed before the analyzer is updated, as it reads them. A failure is only
// reported, not returned.
void Mod_CTDataClassification::script_startClassification()
{
    KXFieldTouch(field({Profile, "computeCurves"}));
    KXFieldTouch(field({Analyzer, "updateFld"}));
    const kx::IntField* const outcome = typed<kx::IntField>(field({Analyzer, "errorCode"}));
    if (outcome && outcome->getIntValue() != KX_OK) {
        kx::KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", "Mod_CTDataClassification::script_startClassification()",
            int(outcome->getIntValue()),
            "No body region is found: the scan is invalid, or its analysis was interrupted.", __FILE__, __LINE__);
    }
}

// The user data is the `this` that the constructor gave to the sensor.
void Mod_CTDataClassification::cb_startClassification_0(void* userData, void* /*data*/)
{
    static_cast<Mod_CTDataClassification*>(userData)->script_startClassification();
}

kx::BoolField* Mod_CTDataClassification::getFieldAbdomenExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "abdomenExistsFld"}));
}

kx::FloatField* Mod_CTDataClassification::getFieldAirLungRatio() const
{
    return typed<kx::FloatField>(field({Analyzer, "airLungRatioFld"}));
}

// Connected both ways with the axisMode of the profile module.
kx::EnumField* Mod_CTDataClassification::getFieldAxisMode() const
{
    return typed<kx::EnumField>(field({Analyzer, "axisModeFld"}));
}

// The curves as they leave the profile module, before the curve modules work on them.
kx::BaseField* Mod_CTDataClassification::getFieldBaseOut0() const
{
    return typed<kx::BaseField>(field({Profile, "outputFractionCurves"}));
}

kx::BaseField* Mod_CTDataClassification::getFieldBaseOut1() const
{
    return typed<kx::BaseField>(field({Analyzer, "outKeyframeXMarkerListFld"}));
}

kx::IntField* Mod_CTDataClassification::getFieldDebugLevel() const
{
    return typed<kx::IntField>(field({Analyzer, "debugLevelFld"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldHeadCompleteExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "headCompleteExistsFld"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldHeadExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "headExistsFld"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldLegsExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "legsExistsFld"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldLiverExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "liverExistsFld"}));
}

kx::IntField* Mod_CTDataClassification::getFieldLiverMax() const
{
    return typed<kx::IntField>(field({Analyzer, "liverIndexFld"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldLowerBonesExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "lowerBonesExistsFld"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldLowerLungExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "lowerLungExistsFld"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldNeckExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "neckExistsFld"}));
}

kx::OutputConnectorField* Mod_CTDataClassification::getFieldOutputClassifiedVoxels() const
{
    return typed<kx::OutputConnectorField>(field({Profile, "output0"}));
}

kx::OutputConnectorField* Mod_CTDataClassification::getFieldOutputPatientOnly() const
{
    return typed<kx::OutputConnectorField>(field({Patient, "output0"}));
}

kx::BoolField* Mod_CTDataClassification::getFieldUpperLungExists() const
{
    return typed<kx::BoolField>(field({Analyzer, "upperLungExistsFld"}));
}

// The z in voxels of the marker position that module 25 passes on, so it depends on the marker
// selected there.
kx::FloatField* Mod_CTDataClassification::getFieldWordVoxelConvertZ() const
{
    return typed<kx::FloatField>(field({Converter, "voxelZ"}));
}

kx::IntField* Mod_CTDataClassification::getFieldZoom() const
{
    return typed<kx::IntField>(field({Analyzer, "zoomedScanFld"}));
}
