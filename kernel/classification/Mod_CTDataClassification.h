#pragma once

#include "kxConnectors.h"
#include "kxFields.h"
#include "SortvoxExport.h"

#include <map>

namespace sortvox {
struct NetworkField;
}

/// A fixed network of 47 kernel modules that tells which body regions an image of CT values shows.
///
/// Connect an image, start it, read the fields; all of that as often as needed, on the thread that called KXInit. The
/// answer is a rule of thumb, tried on few scans, and not for diagnosis. The fields belong to the network.
class SORTVOX_EXPORT Mod_CTDataClassification
{
public:
    /// Reports an error when a module cannot be created.
    Mod_CTDataClassification();
    ~Mod_CTDataClassification();
    Mod_CTDataClassification(const Mod_CTDataClassification&) = delete;
    Mod_CTDataClassification& operator=(const Mod_CTDataClassification&) = delete;

    /// Once in a process; the constructor calls it too.
    static void loadNeededLibraries();
    /// When not, the network does nothing and the fields of its modules are null.
    bool isComplete() const { return !_modules.empty(); }

    /// Null disconnects. With `touch` the output announces a new image.
    void setInputToInput0(kx::OutputConnectorField* output, bool touch);
    kx::OutputConnectorField* getInputToInput0() const { return _input; }

    /// Returns when the fields hold the findings. An invalid image or an interruption is reported and finds nothing.
    void script_startClassification();
    /// Touching it does the same.
    kx::NotifyField* getFieldStartClassification() { return &_startClassification; }

    kx::BoolField* getFieldHeadExists() const;
    kx::BoolField* getFieldHeadCompleteExists() const;
    kx::BoolField* getFieldNeckExists() const;
    kx::BoolField* getFieldUpperLungExists() const;
    kx::BoolField* getFieldLowerLungExists() const;
    kx::BoolField* getFieldLiverExists() const;
    kx::BoolField* getFieldAbdomenExists() const;
    kx::BoolField* getFieldLowerBonesExists() const;
    kx::BoolField* getFieldLegsExists() const;

    /// The volume of air in the patient over that of lung.
    kx::FloatField* getFieldAirLungRatio() const;
    /// The number of the liver's middle slice, or -1.
    kx::IntField* getFieldLiverMax() const;
    /// 1 when the patient touches the border of a slice.
    kx::IntField* getFieldZoom() const;
    /// A CurveList: for each material its area in cm² over the slice number.
    kx::BaseField* getFieldBaseOut0() const;
    /// An XMarkerList with the middle of each region found; null without any.
    kx::BaseField* getFieldBaseOut1() const;
    /// The slice of the second marker; it means nothing when there are fewer.
    kx::FloatField* getFieldWordVoxelConvertZ() const;
    /// The image with its minimum in place of the table and the air around the patient.
    kx::OutputConnectorField* getFieldOutputPatientOnly() const;
    /// The number of each voxel's material, 0 outside the patient.
    kx::OutputConnectorField* getFieldOutputClassifiedVoxels() const;
    kx::EnumField* getFieldAxisMode() const;
    kx::IntField* getFieldDebugLevel() const;

private:
    static void cb_startClassification_0(void* userData, void* data);

    bool createModules();
    void deleteModules();
    void* field(const sortvox::NetworkField& which) const;

    void* _sensor = nullptr;
    std::map<int, void*> _modules; ///< by number
    kx::OutputConnectorField* _input = nullptr;
    kx::NotifyField _startClassification{"startClassification"};
};
