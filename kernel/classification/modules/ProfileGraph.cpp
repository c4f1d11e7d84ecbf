/*
 * Sorts CT values into materials by limits held in fields, and uses this in two ways: for curves
 * of area over the slices and for an image of material numbers. Both look values up in a table
 * from materialTable, which is built anew for each measurement and each time the image's
 * properties are calculated. A measurement starts with the notification of a field, reads slices
 * through a SliceReader, counts samples and gives curves when the last slice went through. The
 * image is made page by page and needs calcOutImageProps to have filled the shared _pageMaterials
 * first.
 */
#include "ProfileGraph.h"

#include "kxUtilsAPI.h"
#include "SliceReader.h"

#include <climits>
#include <numeric>

namespace kx {

KX_CLASS_SOURCE(ProfileGraph)

namespace {

/// For the materials from 1 on: what their statistics' names begin with, and the field of their highest CT value.
const struct
{
    const char* name;
    // Null for the last entry, which takes the values above the limit before it.
    const char* limit;
} materials[] = {
    {"reconBG", "maxReconBG"},
    {"air", "maxAirValue"},
    {"lung", "maxLungValue"},
    {"fat", "maxFatValue"},
    {"water", "maxWaterValue"},
    {"softTissue", "maxSoftTissue"},
    {"enhancedTissue", "maxEnhancedTissue"},
    {"enhancedVessel", "maxContrastedVessels"},
    {"bone", "maxBoneValue"},
    {"hardBone", "maxHardBone"},
    {"metal", nullptr}};

// Samples lie no further apart than this, however high the downsampling fields are set, unless the
// voxels themselves are larger.
constexpr double longestStep = 6; // millimetres

/// Results that are not computed. A network is stored with those of some other scan, which must not stay.
std::string statisticsNames()
{
    std::string names = "averageDiamOfDenseVolume computationTime inHUMax inHUMin inputMax inputMin "
                        "internalComputationTime internalMegaVoxelRate internalPercentage maxYBoundingBox "
                        "megaVoxelRate minAirArea minLungDenseArea minReconBG minYBoundingBox offsetForYNormalization "
                        "q90DiamOfDenseArea totalDenseVolume weightOfDenseVolume";
    // Eleven materials with seven measures give 77 names, such as lungVolume. The constructor and
    // handleNotification both take the list from here, so a name added here is created and also
    // set to 0.
    for (const auto& material : materials) {
        for (const char* measure :
             {"Diam", "LocalVarAboveThresh", "LocalVarAverage", "MeanHUAverage", "MeanHUStdDev", "Volume", "Weight"}) {
            names.append(" ").append(material.name).append(measure);
        }
    }
    return names;
}

} // namespace

ProfileGraph::ProfileGraph() : ClassifierModule(1, 2), _curves(*this, "outputFractionCurves")
{
    addFields<BaseField>(
        "outputAverageCurves outputClassificationMarkerlist outputLocalVarAboveThreshCurves "
        "outputLocalVariationAverageCurves outputLogOfXYStdDevQuotients "
        "outputStdDevCurves outputXPosAverageCurves outputXPosStdDevCurves outputXYCG_StdDevMarkerlist "
        "outputYPosAverageCurves outputYPosStdDevCurves");
    addFields<NotifyField>("computeCurves");
    getFieldContainer().addEnum("axisMode", axisModes, 1);
    addFields<BoolField>("autoApply countsAndAveragesOnly normalizeAirToZeroMin normalizeLungToZeroMin "
                         "normalizeReconBGToZeroMin normalizeYPosition posInWorldCoord useAverageDiameter "
                         "useDiffToMeanForHUAverageAndStdDev useFewMaterials usePhysicalArea writeCurvesToFile");
    addFields<FloatField>(
        "axisPosition debugLevel inputIntercept inputSlope slicePosition smoothing xyDownsample zDownsample");
    addFields<FloatField>(statisticsNames());
    for (const auto& material : materials) {
        addFields<FloatField>(material.limit ? material.limit : "");
    }
    addFields<StringField>("coarseNoiseLevel curveOutputFilename inputType noiseLevelClass patientAreaSizeClass "
                           "patientMaxSize status");
    handleNotificationOn();
}

void ProfileGraph::handleNotification(Field* changed)
{
    const auto isItsLimit = [&](const auto& material) {
        return material.limit && changed->getName() == material.limit;
    };
    if (changed == getInputField(0)) {
        field<StringField>("status").setStringValue("New input Image");
        _curves.set({});
    } else if (changed->getName() == "computeCurves") {
        for (const std::string& name : Tools::separate(statisticsNames(), " ")) {
            field<FloatField>(name).setFloatValue(0);
        }
        Curves curves;
        field<StringField>("status").setStringValue(KXGetErrorCodeDescription(measure(curves)));
        _curves.set(std::move(curves));
    } else if (std::any_of(std::begin(materials), std::end(materials), isItsLimit)) {
        // The image follows a changed limit at once; the curves wait for the next computeCurves.
        getOutputField(0)->notifyAttachments();
    }
}

std::vector<uint8_t> ProfileGraph::materialTable(short outside) const
{
    // One entry for each pattern of 16 bits, so that a negative value has a place too: -1000 is
    // found at 64536.
    std::vector<uint8_t> table(1 << 16);
    int value = SHRT_MIN;
    for (uint8_t material = 1; material < NumMaterials; ++material) {
        const char* const limit = materials[material - 1].limit;
        // The value goes on from where the material before stopped: with limits of -950 for air
        // and -400 for lung, lung gets -949 to -400. A limit below an earlier one leaves its
        // material without values. As an int, the value can pass SHRT_MAX, which ends the last
        // loop.
        for (const int last = limit ? count(limit, SHRT_MIN, SHRT_MAX) : SHRT_MAX; value <= last; ++value) {
            table[uint16_t(value)] = value > outside ? material : 0;
        }
    }
    return table;
}

int ProfileGraph::measure(Curves& curves)
{
    SliceReader slices(*this);
    if (!slices.isValid()) {
        return KX_POINTER_TO_INPUT_IMAGE_IS_INVALID;
    }
    const ImageVector extent = slices.getImage().getImgExt();
    const std::vector<uint8_t> materialOf = materialTable(outsideValueOf(slices.getImage()));
    const int xStep = slices.stepAlong(0, longestStep, count("xyDownsample", 1));
    const int yStep = slices.stepAlong(1, longestStep, count("xyDownsample", 1));
    const int zStep = slices.stepAlong(2, longestStep, count("zDownsample", 1));
    // In cm²: with voxels of 0.75 mm and steps of 8, a sample stands for 6 mm by 6 mm, which is
    // 0.36 cm².
    const double sampleArea = xStep * slices.getVoxelSize(0) * yStep * slices.getVoxelSize(1) / 100;

    std::vector<float> sliceNumbers, areas[NumMaterials];
    for (KXint64 z = 0; z < extent.z; z += zStep) {
        if (const int code = slices.read(z)) {
            return code;
        }
        KXint64 counts[NumMaterials] = {};
        for (KXint64 y = 0; y < extent.y; y += yStep) {
            const short* const row = slices.row(y);
            for (KXint64 x = 0; x < extent.x; x += xStep) {
                ++counts[materialOf[uint16_t(row[x])]];
            }
        }
        // Samples outside the patient were counted here, as their material is 0 like AllDense; the
        // sum from Fat to Metal replaces them.
        counts[AllDense] = std::accumulate(counts + Fat, counts + NumMaterials, KXint64(0));
        sliceNumbers.push_back(float(z));
        for (int material = 0; material < NumMaterials; ++material) {
            areas[material].push_back(float(double(counts[material]) * sampleArea));
        }
    }
    // Filled after the last slice, so a failed read leaves the list empty and not with curves of
    // half a scan.
    for (const std::vector<float>& area : areas) {
        curves.push_back(makeCurve(sliceNumbers, area));
    }
    return KX_OK;
}

void ProfileGraph::calcOutImageProps(int output)
{
    PagedImg& image = *getOutImg(output);
    if (output != 0) {
        image.setOutOfDate();
        return;
    }
    const int unsignedInt8 = 1;
    // Comes before the new range is set, since outsideValueOf reads the minimum that
    // setMinVoxelValue replaces.
    _pageMaterials = materialTable(outsideValueOf(image));
    image.setDataType(unsignedInt8);
    image.setMinVoxelValue(0);
    image.setMaxVoxelValue(Metal);
}

void ProfileGraph::calcInSubImageProps(int /*input*/, SubImg* inProps, int /*output*/)
{
    // calcOutSubImage takes its input for 16-bit values, so the page has to be asked for in that
    // type.
    inProps->setDataType(ctValueType);
}

void ProfileGraph::calcOutSubImage(SubImg* out, int /*output*/, SubImg* in)
{
    // Read as unsigned, so that the bits of a negative CT value are an index into the table.
    const auto* const values = static_cast<const uint16_t*>(in->getData());
    std::transform(values, values + out->getNumVoxels(), static_cast<uint8_t*>(out->getData()), [this](uint16_t value) {
        return _pageMaterials[value];
    });
}

} // namespace kx
