/*
 * Joins two sources for each point of the curves: the areas of the materials, taken from the
 * curves, and the shape of the slice, read from the image. findBodyRegions turns this list into
 * regions, each with the index of its middle, from which the markers are made. Results are
 * collected in a Findings and reach the fields through show, which runs once with empty findings
 * and again when the analysis succeeded.
 */
#include "ProfileGraphAnalyze.h"

#include "BodyRules.h"
#include "ProfileGraph.h"

#include <numeric>

namespace kx {

KX_CLASS_SOURCE(ProfileGraphAnalyze)

namespace {

/// In the order of BodyRegion; what the names of the flags begin with, and the names of the markers.
const char* const regionNames[NumBodyRegions] = {"head",  "headComplete", "neck",       "upperLung", "lowerLung",
                                                 "liver", "abdomen",      "lowerBones", "legs"};

/// The curves of the materials come first; the network puts their sums and products behind them.
constexpr size_t numCurves = 24;
// Lies behind the 12 curves of ProfileGraph, so it is one of those that the network adds.
constexpr size_t allBoneCurve = 14;

// The number of curves is tested before the lambda looks at curves[0], so an empty list is refused
// without being read. Only the last x is compared with the number of slices, which covers the
// others as long as x grows.
bool fitTogether(const Curves& curves, KXint64 numSlices)
{
    const auto fits = [&](const CurveData& curve) {
        const int size = curve.getNumPoints();
        return size > 0 && size == curves[0].getNumPoints() && curve.getX(size - 1) < float(numSlices);
    };
    return curves.size() == numCurves && std::all_of(curves.begin(), curves.end(), fits);
}

// The order of the sums is that of the members of SliceAreas. Both ends of a range count: Water to
// EnhancedVessel adds the curves 5 to 8.
SliceAreas areasAt(const Curves& curves, int point)
{
    const auto sum = [&](size_t first, size_t last) {
        float area = 0;
        for (size_t curve = first; curve <= last; ++curve) {
            area += curves[curve].getY(point);
        }
        return area;
    };
    return {sum(AllDense, AllDense),         sum(Lung, Lung),     sum(Fat, Fat), sum(Water, EnhancedVessel),
            sum(allBoneCurve, allBoneCurve), sum(HardBone, Metal)};
}

float totalOf(const CurveData& curve)
{
    const std::vector<float> values = yValues(curve);
    return std::accumulate(values.begin(), values.end(), 0.f);
}

} // namespace

// The initial values are what the fields show when nothing was found.
struct ProfileGraphAnalyze::Findings
{
    std::vector<XMarker> markers;
    int liverSlice = -1;
    float airLungRatio = 0;
    bool isZoomed = false;
};

ProfileGraphAnalyze::ProfileGraphAnalyze() : ClassifierModule(1, 0), _markers(*this, "outKeyframeXMarkerListFld")
{
    addFields<BaseField>("inCurveList outCurve");
    addFields<NotifyField>("updateFld");
    getFieldContainer().addEnum("axisModeFld", axisModes, 1);
    for (const std::string region : regionNames) {
        addFields<BoolField>(region + "ExistsFld");
    }
    addFields<BoolField>(
        "autoUpdateFld calcHeadFld calcLegsFld calcLiver2Fld calcLiverFld calcLowerBonesFld calcLungFld");
    addFields<IntField>("debugLevelFld errorCode liverIndexFld zoomedScanFld");
    addFields<FloatField>(
        "airLungRatioFld headMinDistFld headMultiFld headSmoothFld liverContrast1Fld liverContrast2Fld "
        "liverPercentage1Fld liverPercentage2Fld lowerBonesFractionFld lowerBonesMaxDistFld "
        "lowerBonesMinDistFld lowerBonesSmoothFld lungFractionFld lungMaxDist1Fld lungPercent1Fld "
        "lungPercent2Fld lungSmoothFld lungVolumeFld");
    handleNotificationOn();
}

void ProfileGraphAnalyze::handleNotification(Field* changed)
{
    if (changed->getName() != "updateFld") {
        return;
    }
    show(Findings()); // whatever happens, nothing stays of another scan
    Findings findings;
    const int code = analyze(findings);
    field<IntField>("errorCode").setIntValue(code);
    // A pass that failed may already have set isZoomed, so its findings are dropped as a whole.
    if (code == KX_OK) {
        show(findings);
    }
}

int ProfileGraphAnalyze::analyze(Findings& findings)
{
    SliceReader reader(*this);
    if (!reader.isValid()) {
        return KX_POINTER_TO_INPUT_IMAGE_IS_INVALID;
    }
    const ImageVector extent = reader.getImage().getImgExt();
    const Tmat4& toWorld = reader.getImage().getToWorldMatrix();
    const CurveList* const list = objectAt<CurveList>("inCurveList");
    if (!list || !fitTogether(list->items, extent.z)) {
        return KX_ERROR_DUE_TO_PREVIOUS_ERROR;
    }
    const Curves curves = list->items; // the host may change the list while slices are read

    std::vector<float> sliceNumbers = xValues(curves[AllDense]);
    // In slices: the numbers 0, 4 and 8 give 4, which makes 10 mm with voxels of 2.5 mm. A single
    // point stands for the whole scan. This is taken before the lists are turned round, as it
    // would be negative afterwards.
    const double step = sliceNumbers.size() > 1 ? sliceNumbers[1] - sliceNumbers[0] : double(extent.z);
    std::vector<BodySlice> slices;
    for (int point = 0; point < int(sliceNumbers.size()); ++point) {
        if (const int code = reader.read(KXint64(sliceNumbers[size_t(point)]))) {
            return code;
        }
        slices.push_back({areasAt(curves, point), shapeOf(reader)});
        findings.isZoomed |= slices.back().shape.touchesBorder;
    }
    // The slices are put in the order of growing world z. Both lists are turned, so that one index
    // still fits both.
    if (toWorld[2][2] < 0) {
        std::reverse(slices.begin(), slices.end());
        std::reverse(sliceNumbers.begin(), sliceNumbers.end());
    }

    for (const auto& [region, middle] : findBodyRegions(slices, step * reader.getVoxelSize(2))) {
        // The middle of the slice in voxels, 255.5 for 512 columns. The index counts points of the
        // curves, so sliceNumbers has to turn it into a slice of the image.
        const Tvec3 voxel(double(extent.x - 1) / 2, double(extent.y - 1) / 2, sliceNumbers[middle]);
        findings.markers.push_back(
            {toWorld.transformPoint(voxel), regionNames[region], int(findings.markers.size()) + 1, region});
        if (region == Liver) {
            findings.liverSlice = int(sliceNumbers[middle]);
        }
    }
    const float lung = totalOf(curves[Lung]);
    // Both totals are sums over the same slices, so their spacing cancels out. A scan without lung
    // gives 0 and no division by 0.
    findings.airLungRatio = lung > 0 ? totalOf(curves[Air]) / lung : 0;
    return KX_OK;
}

void ProfileGraphAnalyze::show(const Findings& findings)
{
    // Goes through the regions and not through the markers, so that the flags of regions that were
    // not found are cleared.
    for (int region = 0; region < NumBodyRegions; ++region) {
        const auto isIt = [=](const XMarker& marker) { return marker.type == region; };
        field<BoolField>(std::string(regionNames[region]) + "ExistsFld")
            .setBoolValue(std::any_of(findings.markers.begin(), findings.markers.end(), isIt));
    }
    field<IntField>("liverIndexFld").setIntValue(findings.liverSlice);
    field<IntField>("zoomedScanFld").setIntValue(findings.isZoomed);
    field<FloatField>("airLungRatioFld").setFloatValue(findings.airLungRatio);
    _markers.set(findings.markers);
}

} // namespace kx
