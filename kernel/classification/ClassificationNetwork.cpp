/*
 * Holds a fixed image processing network as data: the modules to create, the values for their
 * fields and the connections between them. Mod_CTDataClassification walks networkModules first,
 * applying settings in the order in which they stand, then networkConnections, whose entries refer
 * to modules by number. Modules of one type share a Settings table, and with() adds a field in
 * which they differ. The tables must stay above networkModules, which copies them, because objects
 * in one source file are initialised from top to bottom. Code that runs during static
 * initialisation elsewhere cannot count on either list being filled.
 */
#include "ClassificationNetwork.h"

namespace sortvox {

namespace {

// For module 1, the junction of the image path. It takes the image from SubImage, and its output0
// feeds modules 21, 22 and 24 as well as getFieldOutputPatientOnly.
const Settings bypass = {
    {"ignoreNextNotify", "FALSE"},
    {"noBypass", "FALSE"},
};

// Common to modules 2 to 6, 39 to 42 and 45. The mode is left out because it differs between them,
// so each use has to add it by with(); otherwise the module keeps the mode it was created with.
const Settings combine = {
    {"onlyOneInputConnectedFld", "FALSE"},
    {"arithmeticValueFld", "0"},
    {"debugLevelFld", "0"},
};

// Common to the five CurveFilter modules. The smoothing strength is left out because it differs:
// with() adds 4 for modules 16 and 37, and 3 for modules 35, 36 and 38.
const Settings filter = {
    {"filterMode", "Smooth"},
    {"onlyProcessMarkedInterval", "FALSE"},
    {"markerStart", "0"},
    {"markerEnd", "0"},
    {"parserExpression", "x^2+2*x"},
    {"parserData", "Y-Data"},
    {"parserErrorText", ""},
    {"parserExtValueA", "0"},
    {"parserExtValueB", "0"},
    {"parserExtValueC", "0"},
    {"parserExtValueD", "0"},
    {"enableParserOptimization", "FALSE"},
};

// Common to modules 26 to 34, which all listen to the outputFractionCurves of module 21. The list
// names 12 curves, 0 to 11, and must agree with numInputCurvesFld. The numbers that with() adds in
// selectCurvesFld come from this range, such as 9 and 10 for module 26. The two literals join into
// one string, so the break after "9:" adds nothing to it.
const Settings selection = {
    {"inputCurveIDsFld", "0:Unknown,1:Unknown,2:Unknown,3:Unknown,4:Unknown,5:Unknown,6:Unknown,7:Unknown,8:Unknown,9:"
                         "Unknown,10:Unknown,11:Unknown"},
    {"numInputCurvesFld", "12"},
};

// For modules 43, 44, 46 and 47, which turn a list of curves into one curve. Module 43, for
// instance, gets curves 9 and 10 from module 26 and adds them.
const Settings arithmetic = {
    {"operatorType", "plus"},
};

// For module 17, where the image enters the network. The upper and lower sides have their own
// limits: both voxel ranges end at 1200, but the upper one starts at -600 and the lower one at
// -300.
const Settings contour = {
    {"debugLevel", "0"},           {"upperMinVoxelValue", "-600"}, {"upperMaxVoxelValue", "1200"},
    {"upperMinDepth", "4"},        {"lowerMinVoxelValue", "-300"}, {"lowerMaxVoxelValue", "1200"},
    {"lowerMinDepth", "10"},       {"checkLowerEdge", "TRUE"},     {"lowerEdgeFraction", "80"},
    {"lowerEdgeMinValue", "-900"}, {"checkUpperEdge", "TRUE"},     {"upperEdgeFraction", "90"},
    {"upperEdgeMinValue", "-950"}, {"upperLimitToJumps", "0"},     {"lowerLimitToJumps", "30"},
    {"backgroundValue", "0"},      {"useImgMin", "TRUE"},          {"useSymmetricParam", "FALSE"},
    {"ignoreMaxValues", "TRUE"},   {"useSmoothing", "TRUE"},       {"showUpperContour", "TRUE"},
    {"upperContourValue", "1000"}, {"showLowerContour", "TRUE"},   {"lowerContourValue", "1000"},
};

// Many values from here on are results of the scan with which the network was stored. They are overwritten or not read.

const Settings profile = {
    {"debugLevel", "0"},
    {"autoApply", "FALSE"},
    {"useFewMaterials", "FALSE"},
    {"usePhysicalArea", "TRUE"},
    {"useAverageDiameter", "TRUE"},
    {"normalizeReconBGToZeroMin", "FALSE"},
    {"normalizeAirToZeroMin", "FALSE"},
    {"normalizeLungToZeroMin", "FALSE"},
    {"normalizeYPosition", "TRUE"},
    {"posInWorldCoord", "TRUE"},
    {"axisMode", "sliceNumber"},
    {"axisPosition", "0"},
    {"slicePosition", "0"},
    {"xyDownsample", "3"},
    {"zDownsample", "3"},
    {"smoothing", "3"},
    {"countsAndAveragesOnly", "FALSE"},
    {"useDiffToMeanForHUAverageAndStdDev", "TRUE"},
    {"computationTime", "0.106351988751169"},
    {"internalComputationTime", "0.0377387157400589"},
    {"megaVoxelRate", "18.805478143708"},
    {"internalMegaVoxelRate", "52.9959740489271"},
    {"internalPercentage", "35.4847297010644"},
    {"curveOutputFilename", "C:/OrvaneProfileGraphDebug_curves.dat"},
    {"writeCurvesToFile", "FALSE"},
};

// Endings of field names, in the order of columns 1 to 7 of the statistics below, whose column 0
// holds the beginning. A measure that is added, removed or moved here needs the same change in
// each row, or values land in the wrong fields.
const char* const measures[] = {"MeanHUAverage",   "MeanHUStdDev",       "Volume", "Weight", "Diam",
                                "LocalVarAverage", "LocalVarAboveThresh"};

/// A material and its measures.
const char* const statistics[][8] = {
    {"reconBG", "-1023.97310904569", "0.589283381783685", "12406.9243469238", "-297.432550290481", "27.1061536882189",
     "0.0186946370454808", "0.000655907420285837"},
    {"air", "-949.84075076081", "19.8752899169922", "655.996693700552", "32.9043016594103", "6.23284970337699",
     "22.8338791159696", "337.951101250427"},
    {"lung", "-627.10031340843", "147.993132657783", "1857.87238025665", "692.80002832484", "10.4892338683451",
     "87.18018190250839", "45.1812588946764"},
    {"fat", "-111.790913426599", "35.6427986677303", "7980.67517852783", "7088.50821055922", "21.7398051284435",
     "18.1545490220536", "1.03925279683845"},
    {"water", "-4.76342915379724", "23.7945671525112", "2219.68761062622", "2209.11428594944", "11.4652032564626",
     "28.6076527528985", "5.77071137206499"},
    {"softTissue", "47.385980650436", "8.152366782343661", "2577.19427108765", "2699.31714894982", "12.3540515158571",
     "17.3148645800213", "3.33414389920789"},
    {"enhancedTissue", "74.60358091842301", "10.4870956332185", "1984.62295722961", "2132.68293661185",
     "10.8411370521259", "18.750906855561", "5.00753984894863"},
    {"enhancedVessel", "155.011284406795", "41.2072033549464", "1199.27056789398", "1385.17103897449", "8.427415703302",
     "33.1797178401503", "13.5868706481401"},
    {"bone", "331.788298850836", "53.7916460259016", "723.329786300659", "963.322145605494", "6.54491490094386",
     "100.216558678206", "76.58586176051649"},
    {"hardBone", "820.570650322493", "184.335523738418", "258.811586856842", "471.184778994957", "3.91496322725782",
     "84.4059187423351", "146.312975861305"},
    {"metal", "1283.06976744186", "-0.0930232558139535", "1.40277284383774", "3.20262827035438", "0.288223577385142",
     "28.9767441850069", "2844.11627906873"},
};

// Follows the statistics in the settings of module 21. The limits from maxReconBG to maxHardBone
// rise, and each ends one material where the next begins: fat lies between maxLungValue, -350, and
// maxFatValue, -50, and its stored mean of about -112 falls inside. The input fields agree with
// each other too: with slope 1 and intercept -1024, the input range 0 to 4095 becomes -1024 to
// 3071, as in inHUMin and inHUMax.
const Settings profileRest = {
    {"inputMin", "0"},
    {"inputMax", "4095"},
    {"status", "New input Image"},
    {"inputIntercept", "-1024"},
    {"inputSlope", "1"},
    {"inputType", "unsigned int16"},
    {"inHUMin", "-1024"},
    {"inHUMax", "3071"},
    {"maxReconBG", "-1000"},
    {"maxAirValue", "-910"},
    {"maxLungValue", "-350"},
    {"maxFatValue", "-50"},
    {"maxWaterValue", "30"},
    {"maxSoftTissue", "60"},
    {"maxEnhancedTissue", "100"},
    {"maxContrastedVessels", "250"},
    {"maxBoneValue", "500"},
    {"maxHardBone", "1200"},
    {"minReconBG", "559.105169677734"},
    {"minAirArea", "0.200396118164063"},
    {"minLungDenseArea", "15.8312933349609"},
    {"totalDenseVolume", "16.9449947313666"},
    {"weightOfDenseVolume", "16.9525031739156"},
    {"averageDiamOfDenseVolume", "31.6779120298722"},
    {"q90DiamOfDenseArea", "45.1103140944748"},
    {"offsetForYNormalization", "-157.793402858293"},
    {"minYBoundingBox", "-356.326812744141"},
    {"maxYBoundingBox", "3.17526245117188"},
};

// For module 22, with parameters and outcomes side by side. The stored flags for lower lung and
// liver are TRUE, so the Exists fields say nothing about a scan before the analyzer has run on it.
// As autoUpdateFld is FALSE, script_startClassification touches updateFld to make it run.
const Settings analyze = {
    {"debugLevelFld", "0"},
    {"lungSmoothFld", "30"},
    {"lungMaxDist1Fld", "90"},
    {"lungFractionFld", "8"},
    {"lungPercent1Fld", "0.6000000238"},
    {"lungPercent2Fld", "0.6999999881"},
    {"lungVolumeFld", "1.783830047"},
    {"lowerBonesSmoothFld", "100"},
    {"lowerBonesMinDistFld", "50"},
    {"lowerBonesMaxDistFld", "140"},
    {"lowerBonesFractionFld", "7.5"},
    {"headSmoothFld", "50"},
    {"headMultiFld", "1.5"},
    {"headMinDistFld", "80"},
    {"liverContrast1Fld", "39.82889938"},
    {"liverContrast2Fld", "36.60340118"},
    {"liverPercentage1Fld", "0.8500000238"},
    {"liverPercentage2Fld", "0.75"},
    {"liverIndexFld", "26"},
    {"calcLungFld", "TRUE"},
    {"calcLowerBonesFld", "TRUE"},
    {"calcHeadFld", "TRUE"},
    {"calcLiverFld", "TRUE"},
    {"calcLiver2Fld", "FALSE"},
    {"calcLegsFld", "TRUE"},
    {"headExistsFld", "FALSE"},
    {"headCompleteExistsFld", "FALSE"},
    {"neckExistsFld", "FALSE"},
    {"upperLungExistsFld", "FALSE"},
    {"lowerLungExistsFld", "TRUE"},
    {"abdomenExistsFld", "FALSE"},
    {"lowerBonesExistsFld", "FALSE"},
    {"liverExistsFld", "TRUE"},
    {"legsExistsFld", "FALSE"},
    {"zoomedScanFld", "0"},
    {"airLungRatioFld", "0"},
    {"autoUpdateFld", "FALSE"},
    {"axisModeFld", "sliceNumber"},
};

// For module 23, between the contour search and the junction. Of the modify flags only modifyT is
// TRUE. Before another one is switched on, look at the start and size stored beside it, such as 0
// and 32 for x.
const Settings subImage = {
    {"boxInput", "0 0 0 0 0 0 -1 -1 -1 -1 -1 -1"},
    {"autoApplyBox", "FALSE"},
    {"x", "0"},
    {"sx", "32"},
    {"modifyX", "FALSE"},
    {"y", "0"},
    {"sy", "32"},
    {"modifyY", "FALSE"},
    {"z", "0"},
    {"sz", "32"},
    {"modifyZ", "FALSE"},
    {"c", "0"},
    {"sc", "1"},
    {"modifyC", "FALSE"},
    {"t", "0"},
    {"st", "1"},
    {"modifyT", "TRUE"},
    {"u", "0"},
    {"su", "1"},
    {"modifyU", "FALSE"},
    {"fillValue", "0"},
    {"mode", "VoxelStartSize"},
    {"autoApply", "FALSE"},
};

// For module 24. Positions are stored twice, as single numbers and as a triple. The stored
// worldPos gives way to the posXYZ of module 25 once the two are connected, and voxelZ is what
// getFieldWordVoxelConvertZ hands out.
const Settings convert = {
    {"voxelX", "127.5"},
    {"voxelY", "127.5"},
    {"voxelZ", "27"},
    {"worldX", "-0.7460939884"},
    {"worldY", "-168.7460022"},
    {"worldZ", "-1094"},
    {"voxelPos", "127.5 127.5 27"},
    {"worldPos", "-0.74609375 -168.74609375 -1094"},
    {"voxelMode", "TRUE"},
    {"worldMode", "FALSE"},
    {"intVoxelCoords", "FALSE"},
    {"keepConstant", "Voxel"},
};

// For module 25, which takes the analyzer's markers. The stored selection is item 1, Liver, and
// its posXYZ equals the worldPos stored for module 24, as the two fields are connected.
const Settings container = {
    {"listString", ""},
    {"numItems", "6"},
    {"index", "1"},
    {"persistent", "FALSE"},
    {"listStringEnable", "FALSE"},
    {"ownsList", "FALSE"},
    {"applySelect", "TRUE"},
    {"id", "53"},
    {"name", "Liver"},
    {"actionClass", "Select"},
    {"actionIndex", "1"},
    {"actionId", "53"},
    {"currentIndex", "1"},
    {"overflowMode", "None"},
    {"maxSize", "0"},
    {"posXYZ", "-0.74609375 -168.74609375 -1094"},
    {"posC", "0"},
    {"posT", "0"},
    {"posU", "0"},
    {"vecXYZ", "150 150 0"},
    {"type", "12"},
};

// Appends and keeps the order. A field that is in both tables stays in twice, and the later value
// is applied last. The first table is taken by value, so the shared tables stay unchanged.
Settings operator+(Settings first, const Settings& second)
{
    first.insert(first.end(), second.begin(), second.end());
    return first;
}

// Gives a copy of the common table with one more field at its end. Only the pointer to the value
// is kept, so the text must live as long as networkModules, as a literal does.
Settings with(const Settings& common, const char* field, const char* value)
{
    return common + Settings{{field, value}};
}

// Builds 77 settings, from 11 materials with 7 measures each. The joined names are why
// Setting::field is a std::string and not a pointer to a literal.
Settings statisticsSettings()
{
    Settings settings;
    for (const auto& row : statistics) {
        for (size_t i = 0; i < std::size(measures); ++i) {
            // Column 0 is the material, hence i + 1. For the row of fat and i = 2 this gives
            // fatVolume with row[3], "7980.67517852783".
            settings.push_back({std::string(row[0]) + measures[i], row[i + 1]});
        }
    }
    return settings;
}

} // namespace

// The numbers are the keys by which networkConnections and ModuleNumber find a module, so
// renumbering has to reach all three. They must be unique: a second entry with the same number
// would replace the first pointer in _modules, and the first module would not be deleted. An empty
// table leaves a module with the values it was created with.
const std::vector<NetworkModule> networkModules = {
    {1, "Bypass", bypass},
    {2, "CombineCurves", with(combine, "mode", "Add")},
    {3, "CombineCurves", with(combine, "mode", "Add")},
    {4, "CombineCurves", with(combine, "mode", "Add")},
    {5, "CombineCurves", with(combine, "mode", "Add")},
    {6, "CombineCurves", with(combine, "mode", "Add")},
    {7, "ConcatCurves", {}},
    {8, "ConcatCurves", {}},
    {9, "ConcatCurves", {}},
    {10, "ConcatCurves", {}},
    {11, "ConcatCurves", {}},
    {12, "ConcatCurves", {}},
    {13, "ConcatCurves", {}},
    {14, "ConcatCurves", {}},
    {15, "ConcatCurves", {}},
    {16, "CurveFilter", with(filter, "smoothingStrength", "4")},
    {17, "FindContour2", contour},
    {18, "ConcatCurves", {}},
    {19, "ConcatCurves", {}},
    {20, "ConcatCurves", {}},
    {21, "ProfileGraph", profile + statisticsSettings() + profileRest},
    {22, "ProfileGraphAnalyze", analyze},
    {23, "SubImage", subImage},
    {24, "WorldVoxelConvert", convert},
    {25, "XMarkerListContainer", container},
    {26, "SelectCurves", with(selection, "selectCurvesFld", "9,10")},
    {27, "SelectCurves", with(selection, "selectCurvesFld", "5,6")},
    {28, "SelectCurves", with(selection, "selectCurvesFld", "8")},
    {29, "SelectCurves", with(selection, "selectCurvesFld", "7")},
    {30, "SelectCurves", with(selection, "selectCurvesFld", "9")},
    {31, "SelectCurves", with(selection, "selectCurvesFld", "6")},
    {32, "SelectCurves", with(selection, "selectCurvesFld", "5")},
    {33, "SelectCurves", with(selection, "selectCurvesFld", "9,10,11")},
    {34, "SelectCurves", with(selection, "selectCurvesFld", "9,10,11")},
    {35, "CurveFilter", with(filter, "smoothingStrength", "3")},
    {36, "CurveFilter", with(filter, "smoothingStrength", "3")},
    {37, "CurveFilter", with(filter, "smoothingStrength", "4")},
    {38, "CurveFilter", with(filter, "smoothingStrength", "3")},
    {39, "CombineCurves", with(combine, "mode", "Muliply")},
    {40, "CombineCurves", with(combine, "mode", "Muliply")},
    {41, "CombineCurves", with(combine, "mode", "Muliply")},
    {42, "CombineCurves", with(combine, "mode", "Muliply")},
    {43, "CurveArithmetic", arithmetic},
    {44, "CurveArithmetic", arithmetic},
    {45, "CombineCurves", with(combine, "mode", "Add")},
    {46, "CurveArithmetic", arithmetic},
    {47, "CurveArithmetic", arithmetic},
};

// Each entry is a target followed by its source, so data flows from right to left, and each target
// field stands here once. The input0 of module 17 is absent because setInputToInput0 connects it.
// The axis modes of modules 21 and 22 are each the source of the other. Modules 39 to 42 get one
// curve at both inputs. ConcatCurves takes two inputs, so the curves are gathered in a chain that
// ends in modules 11, 15 and 7, and module 7 feeds the analyzer. Modules 33 and 34 are alike, yet
// both reach module 12.
const std::vector<NetworkConnection> networkConnections = {
    {{16, "inCurves"}, {5, "outCurve"}},
    {{15, "inCurves1"}, {11, "outCurveList"}},
    {{15, "inCurves2"}, {16, "outCurves"}},
    {{5, "inCurve1"}, {2, "outCurve"}},
    {{4, "inCurve1"}, {40, "outCurve"}},
    {{4, "inCurve2"}, {39, "outCurve"}},
    {{2, "inCurve1"}, {6, "outCurve"}},
    {{2, "inCurve2"}, {4, "outCurve"}},
    {{30, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{37, "inCurves"}, {30, "outputCurveList"}},
    {{14, "inCurves1"}, {13, "outCurveList"}},
    {{14, "inCurves2"}, {37, "outCurves"}},
    {{13, "inCurves1"}, {36, "outCurves"}},
    {{13, "inCurves2"}, {35, "outCurves"}},
    {{35, "inCurves"}, {28, "outputCurveList"}},
    {{36, "inCurves"}, {29, "outputCurveList"}},
    {{23, "input0"}, {17, "output0"}},
    {{21, "input0"}, {1, "output0"}},
    {{21, "axisMode"}, {22, "axisModeFld"}},
    {{22, "input0"}, {1, "output0"}},
    {{22, "inCurveList"}, {7, "outCurveList"}},
    {{22, "axisModeFld"}, {21, "axisMode"}},
    {{1, "input0"}, {23, "output0"}},
    {{43, "inCurveList"}, {26, "outputCurveList"}},
    {{47, "inCurveList"}, {34, "outputCurveList"}},
    {{46, "inCurveList"}, {33, "outputCurveList"}},
    {{44, "inCurveList"}, {27, "outputCurveList"}},
    {{42, "inCurve1"}, {32, "outputCurveList"}},
    {{42, "inCurve2"}, {32, "outputCurveList"}},
    {{41, "inCurve1"}, {31, "outputCurveList"}},
    {{41, "inCurve2"}, {31, "outputCurveList"}},
    {{6, "inCurve1"}, {42, "outCurve"}},
    {{6, "inCurve2"}, {41, "outCurve"}},
    {{39, "inCurve1"}, {28, "outputCurveList"}},
    {{39, "inCurve2"}, {28, "outputCurveList"}},
    {{40, "inCurve1"}, {29, "outputCurveList"}},
    {{40, "inCurve2"}, {29, "outputCurveList"}},
    {{9, "inCurves1"}, {40, "outCurve"}},
    {{9, "inCurves2"}, {39, "outCurve"}},
    {{7, "inCurves1"}, {21, "outputFractionCurves"}},
    {{7, "inCurves2"}, {15, "outCurveList"}},
    {{19, "inCurves1"}, {43, "outCurve"}},
    {{19, "inCurves2"}, {18, "outCurveList"}},
    {{18, "inCurves1"}, {44, "outCurve"}},
    {{18, "inCurves2"}, {12, "outCurveList"}},
    {{20, "inCurves1"}, {9, "outCurveList"}},
    {{20, "inCurves2"}, {6, "outCurve"}},
    {{12, "inCurves1"}, {46, "outCurve"}},
    {{12, "inCurves2"}, {47, "outCurve"}},
    {{8, "inCurves1"}, {19, "outCurveList"}},
    {{8, "inCurves2"}, {20, "outCurveList"}},
    {{10, "inCurves1"}, {8, "outCurveList"}},
    {{10, "inCurves2"}, {38, "outCurves"}},
    {{25, "inXMarkerList"}, {22, "outKeyframeXMarkerListFld"}},
    {{24, "input0"}, {1, "output0"}},
    {{24, "worldPos"}, {25, "posXYZ"}},
    {{26, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{27, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{33, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{34, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{29, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{28, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{32, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{31, "inputCurveList"}, {21, "outputFractionCurves"}},
    {{38, "inCurves"}, {3, "outCurve"}},
    {{11, "inCurves1"}, {10, "outCurveList"}},
    {{11, "inCurves2"}, {14, "outCurveList"}},
    {{45, "inCurve1"}, {29, "outputCurveList"}},
    {{45, "inCurve2"}, {28, "outputCurveList"}},
    {{3, "inCurve1"}, {31, "outputCurveList"}},
    {{3, "inCurve2"}, {45, "outCurve"}},
};

} // namespace sortvox
