#pragma once

#include <optional>

/// What the command line can set for a run, beside its folders and tag rules.
struct runOptions
{
    static constexpr int defaultCompression = 1;
    static constexpr int lzwCompression = 5;
    static constexpr int packBitsCompression = 32773;
    static constexpr int splitAlways = -1;

    int verbosity = 0;
    bool excludeDuplicates = true;
    int minFiles = 3;
    bool recursive = false;
    bool tiffOnly = false;
    int tiffCompression = defaultCompression;
    bool assessMinMax = true;
    bool geometryCheck = true;
    bool uidFileNames = false;
    bool deleteConverted = false;
    bool deleteIgnored = false;
    int newerThanSeconds = 0; ///< 0 for no check
    bool separateSeries = false;
    bool listOnly = false;
    bool firstLarge4d = false;
    std::optional<double> geometryTolerance; ///< in mm; without one it goes by the size of the voxels
    int maxBridgedGap = 5;                   ///< in slices, those of all time points counted
    bool suppressPrivateTags = false;
    int minTimePoints = 0; ///< shorter time series are split
    bool folderPerPatient = false;
    bool folderPerStudyDate = false;
    bool folderPerStudyUid = false;
    bool folderPerSopUid = false;
    bool groupProjectionImages = true;
    bool anonymize = false;
    bool useContentTime = false;
};
