/*
 * Builds module classes that have connectors and fields but calculate no images. A table gives for
 * each type its numbers of inputs and outputs and the names of its fields by kind. The macro
 * KX_STAND_IN makes a class that passes its own name to StandIn, whose constructor finds the
 * entry, gives the counts to BaseOp and creates the fields. ProfileGraphAnalyze is written out, as
 * it also reacts to a field. A type is thus named in three places that have to agree: the table,
 * its class and the list of initClass calls at the end.
 */
#include "StandInModules.h"

#include "kxModuleLibrary.h"

#include <sstream>

// Modules whose calculations are not part of Orvane. A network that was made for them can be built, set and connected;
// their images are invalid and their results stay empty.

namespace kx {

// Decides which class of field newField makes: Object is a plain BaseField, and Axis an
// enumeration with a single entry.
enum StandInFieldKind { Object, Notify, Axis, Bool, Int, Float, Vec3f, Box, String };

struct StandInFieldGroup
{
    StandInFieldKind kind;
    // Separated by white space, at which the constructor of StandIn splits them.
    const char* names;
};

struct StandInType
{
    // What typeOf looks for, so it has to be spelled exactly like the class.
    const char* name;
    // These count images. A type that works on curves or markers alone has 0 of both, like
    // ConcatCurves, and passes its objects through fields.
    int numInputs, numOutputs;
    std::vector<StandInFieldGroup> fields;
};

namespace {

// Neighbouring string literals are joined with nothing between them, so a piece that goes on in
// the next line has to end with a blank. Without it two names become one, such as
// "airVolumeairWeight". The order of the types is free, as they are found by name.
const StandInType standInTypes[] = {
    {"Bypass",
     1,
     1,
     {
         {Bool, "ignoreNextNotify noBypass"},
     }},
    {"CombineCurves",
     0,
     0,
     {
         {Object, "inCurve1 inCurve2 outCurve"},
         {Bool, "onlyOneInputConnectedFld"},
         {Int, "debugLevelFld"},
         {Float, "arithmeticValueFld"},
         {String, "mode"},
     }},
    {"ConcatCurves",
     0,
     0,
     {
         {Object, "inCurves1 inCurves2 outCurveList"},
     }},
    {"CurveFilter",
     0,
     0,
     {
         {Object, "inCurves outCurves"},
         {Bool, "enableParserOptimization onlyProcessMarkedInterval"},
         {Float, "markerEnd markerStart parserExtValueA parserExtValueB parserExtValueC parserExtValueD "
                 "smoothingStrength"},
         {String, "filterMode parserData parserErrorText parserExpression"},
     }},
    {"FindContour2",
     1,
     1,
     {
         {Bool, "checkLowerEdge checkUpperEdge ignoreMaxValues showLowerContour showUpperContour useImgMin "
                "useSmoothing useSymmetricParam"},
         {Float, "backgroundValue debugLevel lowerContourValue lowerEdgeFraction lowerEdgeMinValue "
                 "lowerLimitToJumps lowerMaxVoxelValue lowerMinDepth lowerMinVoxelValue upperContourValue "
                 "upperEdgeFraction upperEdgeMinValue upperLimitToJumps upperMaxVoxelValue upperMinDepth "
                 "upperMinVoxelValue"},
     }},
    {"ProfileGraph",
     1,
     2,
     {
         {Object, "outputAverageCurves outputClassificationMarkerlist outputFractionCurves "
                  "outputLocalVarAboveThreshCurves outputLocalVariationAverageCurves outputLogOfXYStdDevQuotients "
                  "outputStdDevCurves outputXPosAverageCurves outputXPosStdDevCurves outputXYCG_StdDevMarkerlist "
                  "outputYPosAverageCurves outputYPosStdDevCurves"},
         {Notify, "computeCurves"},
         {Axis, "axisMode"},
         {Bool, "autoApply countsAndAveragesOnly normalizeAirToZeroMin normalizeLungToZeroMin "
                "normalizeReconBGToZeroMin normalizeYPosition posInWorldCoord useAverageDiameter "
                "useDiffToMeanForHUAverageAndStdDev useFewMaterials usePhysicalArea writeCurvesToFile"},
         {Float, "airDiam airLocalVarAboveThresh airLocalVarAverage airMeanHUAverage airMeanHUStdDev airVolume "
                 "airWeight averageDiamOfDenseVolume axisPosition boneDiam boneLocalVarAboveThresh "
                 "boneLocalVarAverage boneMeanHUAverage boneMeanHUStdDev boneVolume boneWeight computationTime "
                 "debugLevel enhancedTissueDiam enhancedTissueLocalVarAboveThresh enhancedTissueLocalVarAverage "
                 "enhancedTissueMeanHUAverage enhancedTissueMeanHUStdDev enhancedTissueVolume enhancedTissueWeight "
                 "enhancedVesselDiam enhancedVesselLocalVarAboveThresh enhancedVesselLocalVarAverage "
                 "enhancedVesselMeanHUAverage enhancedVesselMeanHUStdDev enhancedVesselVolume enhancedVesselWeight "
                 "fatDiam fatLocalVarAboveThresh fatLocalVarAverage fatMeanHUAverage fatMeanHUStdDev fatVolume "
                 "fatWeight hardBoneDiam hardBoneLocalVarAboveThresh hardBoneLocalVarAverage hardBoneMeanHUAverage "
                 "hardBoneMeanHUStdDev hardBoneVolume hardBoneWeight inHUMax inHUMin inputIntercept inputMax "
                 "inputMin inputSlope internalComputationTime internalMegaVoxelRate internalPercentage lungDiam "
                 "lungLocalVarAboveThresh lungLocalVarAverage lungMeanHUAverage lungMeanHUStdDev lungVolume "
                 "lungWeight maxAirValue maxBoneValue maxContrastedVessels maxEnhancedTissue maxFatValue "
                 "maxHardBone maxLungValue maxReconBG maxSoftTissue maxWaterValue maxYBoundingBox megaVoxelRate "
                 "metalDiam metalLocalVarAboveThresh metalLocalVarAverage metalMeanHUAverage metalMeanHUStdDev "
                 "metalVolume metalWeight minAirArea minLungDenseArea minReconBG minYBoundingBox "
                 "offsetForYNormalization q90DiamOfDenseArea reconBGDiam reconBGLocalVarAboveThresh "
                 "reconBGLocalVarAverage reconBGMeanHUAverage reconBGMeanHUStdDev reconBGVolume reconBGWeight "
                 "slicePosition smoothing softTissueDiam softTissueLocalVarAboveThresh softTissueLocalVarAverage "
                 "softTissueMeanHUAverage softTissueMeanHUStdDev softTissueVolume softTissueWeight "
                 "totalDenseVolume waterDiam waterLocalVarAboveThresh waterLocalVarAverage waterMeanHUAverage "
                 "waterMeanHUStdDev waterVolume waterWeight weightOfDenseVolume xyDownsample zDownsample"},
         {String, "coarseNoiseLevel curveOutputFilename inputType noiseLevelClass patientAreaSizeClass "
                  "patientMaxSize status"},
     }},
    {"ProfileGraphAnalyze",
     1,
     0,
     {
         {Object, "inCurveList outCurve outKeyframeXMarkerListFld"},
         {Notify, "updateFld"},
         {Axis, "axisModeFld"},
         {Bool, "abdomenExistsFld autoUpdateFld calcHeadFld calcLegsFld calcLiver2Fld calcLiverFld "
                "calcLowerBonesFld calcLungFld headCompleteExistsFld headExistsFld legsExistsFld liverExistsFld "
                "lowerBonesExistsFld lowerLungExistsFld neckExistsFld upperLungExistsFld"},
         {Int, "debugLevelFld liverIndexFld zoomedScanFld"},
         {Float, "airLungRatioFld headMinDistFld headMultiFld headSmoothFld liverContrast1Fld liverContrast2Fld "
                 "liverPercentage1Fld liverPercentage2Fld lowerBonesFractionFld lowerBonesMaxDistFld "
                 "lowerBonesMinDistFld lowerBonesSmoothFld lungFractionFld lungMaxDist1Fld lungPercent1Fld "
                 "lungPercent2Fld lungSmoothFld lungVolumeFld"},
     }},
    {"SubImage",
     1,
     1,
     {
         {Notify, "apply applyBox"},
         {Bool, "autoApply autoApplyBox modifyC modifyT modifyU modifyX modifyY modifyZ"},
         {Float, "c fillValue sc st su sx sy sz t u x y z"},
         {Box, "boxInput"},
         {String, "fullSize mode"},
     }},
    {"WorldVoxelConvert",
     1,
     0,
     {
         {Bool, "intVoxelCoords voxelMode worldMode"},
         {Float, "voxelX voxelY voxelZ worldX worldY worldZ"},
         {Vec3f, "voxelPos worldPos"},
         {String, "keepConstant"},
     }},
    {"XMarkerListContainer",
     0,
     0,
     {
         {Object, "inXMarkerList outXMarkerList"},
         {Notify, "add delete deleteAll insert update"},
         {Bool, "applySelect listStringEnable ownsList persistent"},
         {Float, "actionId actionIndex currentIndex id index maxSize numItems posC posT posU type"},
         {Vec3f, "posXYZ vecXYZ"},
         {String, "actionClass listString name overflowMode"},
     }},
    {"SelectCurves",
     0,
     0,
     {
         {Object, "inputCurveList outputCurveList"},
         {Float, "numInputCurvesFld"},
         {String, "inputCurveIDsFld selectCurvesFld"},
     }},
    {"CurveArithmetic",
     0,
     0,
     {
         {Object, "inCurveList outCurve"},
         {String, "operatorType"},
     }},
};

// Gives a reference into the table, so the lists of fields are not copied. The name has to be in
// the table, as the search ends at a match and nowhere else: "ConcatCurves" passes two entries and
// stops at the third. A new class therefore needs its entry here.
const StandInType& typeOf(const char* name)
{
    const StandInType* type = standInTypes;
    // Compared through a std::string, since != between two char pointers would compare addresses
    // and not text.
    while (std::string(type->name) != name) {
        ++type;
    }
    return *type;
}

// Makes a new field on each call, which the constructor of StandIn hands to the module's
// container.
Field* newField(StandInFieldKind kind, const std::string& name)
{
    // Static, so that the names outlive the call that makes the field.
    static const char* const axisModes[] = {"sliceNumber"};
    switch (kind) {
    case Object:
        return new BaseField(name);
    case Notify:
        return new NotifyField(name);
    case Axis:
        // The 1 is the number of names in axisModes and has to change with it.
        return new EnumField(name, axisModes, 1);
    case Bool:
        return new BoolField(name);
    case Int:
        return new IntField(name);
    case Float:
        return new FloatField(name);
    case Vec3f:
        return new Vec3fField(name);
    case Box:
        return new SubImgBoxField(name);
    case String:
        // Leaves the switch for the return below, so that the function has a result on each path.
        break;
    }
    return new StringField(name);
}

} // namespace

// BaseOp needs both counts before the body of a constructor runs, so the entry is found first and
// passed on to the other constructor.
StandIn::StandIn(const char* type) : StandIn(typeOf(type)) {}

StandIn::StandIn(const StandInType& type) : BaseOp(type.numInputs, type.numOutputs)
{
    for (const StandInFieldGroup& group : type.fields) {
        std::istringstream names(group.names);
        // Ends when the stream has no further word: "apply applyBox" with the kind Notify gives
        // two NotifyFields.
        for (std::string name; names >> name;) {
            getFieldContainer().addField(newField(group.kind, name), true);
        }
    }
}

void StandIn::calcOutImageProps(int output)
{
    // Depends neither on the output nor on the type, so both images of ProfileGraph stay invalid
    // however its fields are set.
    getOutImg(output)->setOutOfDate();
}

// #Name turns the name of the class into text, so KX_STAND_IN(Bypass) calls StandIn("Bypass") and
// the two cannot differ. The backslashes join the lines into one, so a comment with two slashes
// inside would swallow the rest of the macro.
#define KX_STAND_IN(Name)                                                                                              \
    class Name : public StandIn                                                                                        \
    {                                                                                                                  \
        KX_CLASS(Name, BaseOp)                                                                                         \
    public:                                                                                                            \
        Name() : StandIn(#Name) {}                                                                                     \
    };                                                                                                                 \
    KX_CLASS_SOURCE(Name)

// Some of these are also names of the classifier's modules in the same namespace, such as
// ProfileGraph and SelectCurves. The language allows one definition of a class in a program, so
// the two sets must not be linked together. A type that needs no behaviour of its own takes one
// line here.
KX_STAND_IN(Bypass)
KX_STAND_IN(CombineCurves)
KX_STAND_IN(ConcatCurves)
KX_STAND_IN(CurveFilter)
KX_STAND_IN(FindContour2)
KX_STAND_IN(ProfileGraph)
KX_STAND_IN(SubImage)
KX_STAND_IN(WorldVoxelConvert)
KX_STAND_IN(XMarkerListContainer)
KX_STAND_IN(SelectCurves)
KX_STAND_IN(CurveArithmetic)

/// Answers "found nothing" when it is asked, so that nobody takes the values that a network was stored with for a
/// result.
class ProfileGraphAnalyze : public StandIn
{
    KX_CLASS(ProfileGraphAnalyze, BaseOp)
public:
    // Written by hand and not made by #Name, so it has to be kept equal to the name in the table.
    ProfileGraphAnalyze() : StandIn("ProfileGraphAnalyze") {}

protected:
    void handleNotification(Field* field) override
    {
        // A request for an analysis resets the flags; a change of another field leaves them as
        // they are.
        if (field->getName() != "updateFld") {
            return;
        }
        // What the names of the nine flags begin with. Each has to give a field of the table's
        // entry, as "headComplete" gives "headCompleteExistsFld".
        for (const char* region :
             {"head", "headComplete", "neck", "upperLung", "lowerLung", "abdomen", "lowerBones", "liver", "legs"}) {
            // The flag is set by text, so the field need not be cast to a BoolField first.
            getFieldContainer().getField(std::string(region) + "ExistsFld")->setStringValue("FALSE");
        }
    }
};
KX_CLASS_SOURCE(ProfileGraphAnalyze)

} // namespace kx

// Each class made above has its call here, and a new one needs its own as well.
KX_MODULE_LIBRARY(KXStandIn)
{
    kx::VolSlicesToKX::initClass();
    kx::Bypass::initClass();
    kx::CombineCurves::initClass();
    kx::ConcatCurves::initClass();
    kx::CurveFilter::initClass();
    kx::FindContour2::initClass();
    kx::ProfileGraph::initClass();
    kx::ProfileGraphAnalyze::initClass();
    kx::SubImage::initClass();
    kx::WorldVoxelConvert::initClass();
    kx::XMarkerListContainer::initClass();
    kx::SelectCurves::initClass();
    kx::CurveArithmetic::initClass();
}
