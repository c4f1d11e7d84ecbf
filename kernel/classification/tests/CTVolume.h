/*
 * Gives the tests one volume and two ways to classify it: the plain function call and the network.
 * CTVolume owns the voxels and makes the pointer array that both ways need. CTNetwork keeps its
 * own copy of the volume, feeds it to a source module and, after load, regions starts a pass and
 * reads the flags.
 */
#pragma once

#include "BodyRegionClassification.h"
#include "kxCAPI.h"
#include "Mod_CTDataClassification.h"

#include <algorithm>
#include <cstdlib>
#include <memory>
#include <string>
#include <vector>

/// Slices of CT values, and the two ways to have them classified.
struct CTVolume
{
    int width = 0, height = 0;
    std::vector<std::vector<short>> slices;
    kx::Tmat4 toWorld;

    /// As classifyVolume wants it.
    short** newSliceArray()
    {
        // Comes from malloc, so it has to go back through free. classify passes the array on and
        // does not free it, while CTNetwork frees its own. The voxels stay with slices in both
        // cases.
        auto** const array = static_cast<short**>(std::malloc(slices.size() * sizeof(short*)));
        std::transform(slices.begin(), slices.end(), array, [](auto& slice) { return slice.data(); });
        return array;
    }

    BodyRegionResult classify()
    {
        // A call that never writes the result returns this -1 instead of an undefined value.
        BodyRegionResult result = BodyRegionResult(-1);
        BodyRegionClassification::classifyVolume(
            newSliceArray(), width, height, int(slices.size()), toWorld.data(), result);
        return result;
    }

    /// The same patient in the same place, with the slices in the other order.
    CTVolume reversed() const
    {
        CTVolume other = *this;
        std::reverse(other.slices.begin(), other.slices.end());
        // New slice k is old slice n - 1 - k, so z is negated and moved by n - 1: of 4 slices, the
        // new slice 0 maps to the old slice 3.
        kx::Tmat4 mirror;
        mirror[2][2] = -1;
        mirror[2][3] = double(slices.size() - 1);
        other.toWorld = toWorld * mirror;
        return other;
    }
};

/// A network with a volume at its input.
class CTNetwork : public Mod_CTDataClassification
{
public:
    void load(CTVolume volume)
    {
        // Moved in first, because the pointers taken next must point into the slices of the
        // member.
        _volume = std::move(volume);
        _slices.reset(_volume.newSliceArray());
        KXFieldSetIntValue(sourceField("dimX"), _volume.width);
        KXFieldSetIntValue(sourceField("dimY"), _volume.height);
        KXFieldSetIntValue(sourceField("dimZ"), int(_volume.slices.size()));
        KXPointerFieldSetPtr(sourceField("volSlicesPtr"), _slices.get());
        static_cast<kx::MatrixField*>(sourceField("worldMatrix"))->setMatrixValue(_volume.toWorld);
        setInputToInput0(static_cast<kx::OutputConnectorField*>(sourceField("output0")), true);
    }

    /// Starts it and names the flags that are set.
    std::string regions()
    {
        // The flags are read straight afterwards, so the pass has to be finished when touch
        // returns.
        getFieldStartClassification()->touch();
        std::string names;
        // This order is the order of the names in the result, which the tests compare as one
        // string.
        for (const kx::BoolField* flag :
             {getFieldHeadCompleteExists(), getFieldHeadExists(), getFieldNeckExists(), getFieldUpperLungExists(),
              getFieldLowerLungExists(), getFieldLiverExists(), getFieldAbdomenExists(), getFieldLowerBonesExists(),
              getFieldLegsExists()}) {
            if (flag->getBoolValue()) {
                // Cuts the name before "Exists": "liverExists" gives "liver".
                names += (names.empty() ? "" : " ") + flag->getName().substr(0, flag->getName().find("Exists"));
            }
        }
        return names;
    }

    std::string regionsOf(CTVolume volume)
    {
        load(std::move(volume));
        return regions();
    }

private:
    void* sourceField(const char* name) { return KXModuleGetField(_source.get(), name); }

    // Members are destroyed from the last to the first: the source module goes before the pointer
    // array, and that before the voxels it points to.
    CTVolume _volume;
    std::unique_ptr<short*, void (*)(void*)> _slices{nullptr, std::free};
    std::unique_ptr<void, void (*)(void*)> _source{KXCreateModuleFromName("VolSlicesToKX"), KXDeleteModule};
};
