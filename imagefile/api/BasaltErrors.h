/*
 * Numbers the results of the library's functions, where 0 stands for success. The hundreds group
 * them: 1 general, 2 properties, 3 images, 4 formats, 5 files, 6 module parameters, 7 blocks and 8
 * tags. A number must agree with the one in brackets in the text table, since the text is found by
 * it.
 */
#pragma once

/// The numbers of the error table. BasaltgetErrorString gives the texts.
enum BasaltErrorCode : int {
    kBasalterrOutOfMemory = 101,
    kBasalterrInvalidHandle = 102,
    kBasalterrInvalidParameter = 103,
    kBasalterrNotInitialized = 104,
    kBasalterrWrongVersion = 105,
    kBasalterrNotSupported = 106,

    kBasalterrPropertyNotFound = 201,
    kBasalterrInvalidProperty = 202,
    kBasalterrDataTypeMismatch = 203,

    kBasalterrBadDimension = 301,
    kBasalterrBadSize = 302,
    kBasalterrTooFewPlanes = 303,
    kBasalterrTooManyPlanes = 304,
    kBasalterrBadColorSpace = 305,
    kBasalterrBadDataType = 306,
    kBasalterrBadBitDepth = 307,
    kBasalterrBadMinMax = 308,
    kBasalterrBadMinMaxCount = 309,
    kBasalterrBadImageProperty = 310,
    kBasalterrUnknownImageProperty = 311,
    kBasalterrMissingImageProperty = 312,
    kBasalterrAlternativeColorSpace = 313,

    kBasalterrNoFormatName = 401,
    kBasalterrUnknownFormat = 402,
    kBasalterrBadFormatProperty = 403,
    kBasalterrUnknownFormatProperty = 404,

    kBasalterrEndOfFile = 501,
    kBasalterrReadFailure = 502,
    kBasalterrWriteFailure = 503,
    kBasalterrNoReadAccess = 504,
    kBasalterrNoWriteAccess = 505,
    kBasalterrAccessDenied = 506,
    kBasalterrDiskFull = 507,
    kBasalterrSeekFailure = 508,
    kBasalterrTellFailure = 509,
    kBasalterrFileNotOpen = 510,
    kBasalterrFileNotFound = 511,

    // Also the answer when a module reports a block layout that contradicts itself or the image.
    kBasalterrBadModuleParameter = 601,

    // Tells that a module dictates its block order; transferImage takes it as a sign to try again
    // in sequence.
    kBasalterrNoRandomAccess = 701,
    kBasalterrNoSequentialAccess = 702,
    kBasalterrBadBlockPosition = 703,
    kBasalterrBadBlockSize = 704,
    kBasalterrImageIncomplete = 705,
    kBasalterrBadImageFormat = 706,

    kBasalterrTagNotFound = 801,
    kBasalterrTagDataNotAvailable = 802,
    kBasalterrBadTagType = 803,
    kBasalterrBadTagSize = 804,
    kBasalterrTagDataOverflow = 805,
    kBasalterrTagDataRoundoff = 806,

    /// Plug-ins could not be looked for.
    kBasalterrNoPluginDirectory = -999,
};

/// Calls that succeed may still return a warning: the image is incomplete, or tag values lost range or precision.
inline bool BasaltisFailure(int code)
{
    // Code that must go on after a warning asks here and doesn't compare with 0: after a read that
    // gives 705, the block is still handed to the caller.
    return code != 0 && code != kBasalterrImageIncomplete && code != kBasalterrTagDataOverflow &&
           code != kBasalterrTagDataRoundoff;
}
