#pragma once

#include "BasaltErrors.h"
#include "BasaltExport.h"

#include <cstddef>
#include <cstdint>
#include <cstdio>

/// Reads and writes image files through format modules, which plug-ins bring along.
///
/// To read a file: Basaltinit and BasaltloadModules once; create an image and a format parameter set and a file handle;
/// BasaltnewImageRead, which fills the image parameter set; BasaltreadImage, or blocks of it; BasaltendImageRead;
/// delete sets and file. To write one: fill the image parameter set, name the format in the other, and call
/// BasaltwriteImage.
///
/// Functions that do something return 0 or an error code of BasaltErrors.h, which may be a mere warning:
/// see BasaltisFailure. Functions that read one value return it, and null, 0 or -1 for a bad handle. A null handle is
/// error 103, one of another kind or of an object that no longer exists 102.
///
/// Arrays of positions, sizes and strides have an entry for each image dimension, x first, and then one for the planes.
/// Strides are distances in bytes and may be negative. Of 1-bit data rows start on byte boundaries; their first stride
/// is 1.

class BasaltbaseClass;

/// A parameter set, file, image or format module. Its class is checked with each call.
using Basalthandle = BasaltbaseClass*;

/// One value of a file that is no pixel: an entry of a tag directory.
struct BasalttagDirEntry
{
    int32_t tag;
    int32_t count;
    int32_t type;        ///< BasalttagType
    int32_t bits;        ///< for each element
    int32_t moduleValue; ///< what it means is up to the format
    int32_t formatType;  ///< the format's own code of the type
    void* data;          ///< null when the directory doesn't carry it
};

enum BasalttagType { kBasalttagUnsigned = 0, kBasalttagSigned = 1, kBasalttagFloat = 2, kBasalttagText = 3 };
enum BasaltcolorSpace { kBasaltcolorLuminance = 0, kBasaltcolorInverted = 1, kBasaltcolorRGB = 2 };
enum BasaltdataType { kBasaltdataUnsigned = 0, kBasaltdataSigned = 1, kBasaltdataFloat = 2 };
enum BasaltaccessMode { kBasaltaccessRead = 1, kBasaltaccessWrite = 2 };
enum BasaltpropertyType { kBasaltpropByte, kBasaltpropInt, kBasaltpropFloat, kBasaltpropChar };

enum {
    kBasaltverLibrary = 1,

    kBasaltfmtFlagAnyImageProperty = 0x01,  ///< writing: the module need not know every image property
    kBasaltfmtFlagAnyFormatProperty = 0x02, ///< the same for format properties
    kBasaltfmtFlagReadDirectory = 0x20, ///< reading also stores the ids of the file's tags in the image parameter set
    kBasaltfmtFlagCheckTagDirectory = 0x40, ///< writing: the module must know tag directories
    kBasaltfmtFlagNoImage = 0x100,          ///< only the tags matter
    kBasaltfmtFlagHeaderOnly = 0x400,       ///< the image is neither checked nor made ready to be read
};

/// The property code of four letters, such as Basaltcode("Size").
constexpr int Basaltcode(const char (&letters)[5])
{
    return letters[0] | letters[1] << 8 | letters[2] << 16 | letters[3] << 24;
}

using BasaltallocProc = void* (*)(size_t size);
using BasaltfreeProc = void (*)(void* memory);
/// Sees one property; a result other than 0 ends the scan.
using BasaltscanProc = int (*)(int code, int count, int type, const void* values, void* user);

/// What a file handle of one's own consists of. `user` is what the handle was made with; the results are error codes,
/// of reading 501 at the end of the data.
using BasaltopenProc = int (*)(void* user);
using BasaltreadProc = int (*)(void* buffer, int count, int* done, void* user);
using BasaltwriteProc = int (*)(const void* buffer, int count, int* done, void* user);
/// Origin 0 is the start, from which the offset counts as unsigned, 1 the current position, 2 the end.
using BasaltseekProc = int (*)(int offset, int origin, void* user);
using BasalttellProc = int (*)(uint32_t* position, void* user);
using BasaltcloseProc = int (*)(void* user);

extern "C" {

// Library, memory, errors

/// Also gives the default allocator back its place and initialises new format modules.
BASALT_EXPORT int Basaltinit(int version);
BASALT_EXPORT int BasaltinitSetAlloc(int version, BasaltallocProc alloc, BasaltfreeProc release);
BASALT_EXPORT void Basaltterminate();
/// Throws BasaltexBadAlloc.
BASALT_EXPORT void* Basaltnew(size_t size);
BASALT_EXPORT void Basaltdelete(void* memory);

BASALT_EXPORT const char* const* BasaltgetErrorStrings();
/// Null for a code without text.
BASALT_EXPORT const char* BasaltgetErrorString(int code);
/// Looks in a table of one's own: rows that carry their code in brackets, and an empty row at the end.
BASALT_EXPORT const char* BasaltgetUserErrorString(int code, const char* const* table);
/// The letters of a property code, until the next call.
BASALT_EXPORT const char* BasaltlongChar2Str(int code);

// Format modules

/// Loads all plug-ins of a folder, by default "Basalt_*.so" beside this library. Names ending in "_d.so" are left out.
BASALT_EXPORT int BasaltloadModules(const char* directory, const char* pattern);
/// Does not own the module. The last one added is asked first.
BASALT_EXPORT int BasaltaddModule(Basalthandle module);
BASALT_EXPORT int BasaltremoveModule(Basalthandle module);
BASALT_EXPORT Basalthandle BasaltfindModuleByName(const char* name);
BASALT_EXPORT Basalthandle BasaltfindModuleByAlias(const char* name);
/// Returns how many there are.
BASALT_EXPORT int BasaltgetAllModules(int max, Basalthandle* modules);
BASALT_EXPORT const char* BasaltgetModuleName(Basalthandle module);
BASALT_EXPORT const char* BasaltgetModuleAliasList(Basalthandle module);
BASALT_EXPORT const char* BasaltgetModuleInfo(Basalthandle module);
BASALT_EXPORT const char* BasaltgetModuleCopyright(Basalthandle module);
BASALT_EXPORT int BasaltgetModuleFlags(Basalthandle module);
BASALT_EXPORT const int* BasaltgetModuleImageProps(Basalthandle module);
BASALT_EXPORT const int* BasaltgetModuleFormatProps(Basalthandle module);

// Files

/// Named files are UTF-8. A file that is written takes its name's place when it is closed without an error before.
BASALT_EXPORT int BasaltnewFileByName(Basalthandle* file, const char* name, int accessMode);
/// The stream stays the caller's.
BASALT_EXPORT int BasaltnewFileByCFile(Basalthandle* file, FILE* stream, int accessMode);
BASALT_EXPORT int BasaltnewFileByProc(
    Basalthandle* file, void* user, BasaltopenProc open, BasaltreadProc read, BasaltwriteProc write,
    BasaltseekProc seek, BasalttellProc tell, BasaltcloseProc close, int accessMode);
BASALT_EXPORT int BasaltcloseDeleteFile(Basalthandle file);
BASALT_EXPORT int BasaltgetFileStatus(Basalthandle file);
BASALT_EXPORT int BasaltgetFileAccessMode(Basalthandle file);

// Parameter sets

BASALT_EXPORT int BasaltnewImageParset(Basalthandle* set);
BASALT_EXPORT int BasaltnewFormatParset(Basalthandle* set);
BASALT_EXPORT int BasaltdeleteImageParset(Basalthandle set);
BASALT_EXPORT int BasaltdeleteFormatParset(Basalthandle set);
/// After an error the set may exist all the same, and is the caller's.
BASALT_EXPORT int BasaltmakeFormatParset(Basalthandle* set, const char* name);
BASALT_EXPORT int
BasaltmakeImageParset2D(Basalthandle* set, int width, int height, int colorSpace, int dataType, int bitDepth);

BASALT_EXPORT int BasaltsetIntProperty(Basalthandle set, int code, int value);
BASALT_EXPORT int BasaltsetFloatProperty(Basalthandle set, int code, float value);
BASALT_EXPORT int BasaltsetIntAProperty(Basalthandle set, int code, int count, const int* values);
BASALT_EXPORT int BasaltsetFloatAProperty(Basalthandle set, int code, int count, const float* values);
BASALT_EXPORT int BasaltsetByteAProperty(Basalthandle set, int code, int count, const unsigned char* values);
BASALT_EXPORT int BasaltsetIntVProperty(Basalthandle set, int code, int count, ...);
BASALT_EXPORT int BasaltsetFloatVProperty(Basalthandle set, int code, int count, ...);
BASALT_EXPORT int BasaltsetCharProperty(Basalthandle set, int code, const char* text);

/// Getters give the number of stored elements in `count` and copy no more than `maxCount` of them.
BASALT_EXPORT int BasaltgetIntProperty(Basalthandle set, int code, int* value);
BASALT_EXPORT int BasaltgetFloatProperty(Basalthandle set, int code, float* value);
BASALT_EXPORT int BasaltgetIntAProperty(Basalthandle set, int code, int maxCount, int* count, int* values);
BASALT_EXPORT int BasaltgetFloatAProperty(Basalthandle set, int code, int maxCount, int* count, float* values);
BASALT_EXPORT int BasaltgetByteAProperty(Basalthandle set, int code, int maxCount, int* count, unsigned char* values);
BASALT_EXPORT int BasaltgetCharProperty(Basalthandle set, int code, int maxCount, int* count, char* text);
BASALT_EXPORT int BasaltgetIntVProperty(Basalthandle set, int code, int maxCount, int* count, ...);
BASALT_EXPORT int BasaltgetFloatVProperty(Basalthandle set, int code, int maxCount, int* count, ...);
/// An absent property gives the default. One out of range is stored all the same, and `error` returned.
BASALT_EXPORT int
BasaltgetIntPropCheck(Basalthandle set, int code, int* value, int defaultValue, int minimum, int maximum, int error);
BASALT_EXPORT int BasaltgetFloatPropCheck(
    Basalthandle set, int code, float* value, float defaultValue, float minimum, float maximum, int error);

BASALT_EXPORT int BasaltgetPropertyType(Basalthandle set, int code, int* type);
BASALT_EXPORT int BasaltdeleteProperty(Basalthandle set, int code);
/// The property that was set last comes first.
BASALT_EXPORT int BasaltscanParset(Basalthandle set, BasaltscanProc callback, int* result, void* user);
BASALT_EXPORT int BasaltcopyParset(Basalthandle source, Basalthandle destination);

BASALT_EXPORT int BasaltsetFormatName(Basalthandle set, const char* name);
/// Cuts the name to the buffer.
BASALT_EXPORT int BasaltgetFormatName(Basalthandle set, char* buffer, int size);
BASALT_EXPORT int BasaltsetFormatFlags(Basalthandle set, int flags);
BASALT_EXPORT int BasaltgetFormatFlags(Basalthandle set, int* flags);
BASALT_EXPORT int BasalttestFormatFlags(Basalthandle set, int mask);
BASALT_EXPORT int BasaltraiseFormatFlags(Basalthandle set, int mask);
BASALT_EXPORT int BasaltunsetFormatFlags(Basalthandle set, int mask);
/// The part of a file's name behind its last dot, which names a format too.
BASALT_EXPORT int BasaltgetFilenameFormat(const char* fileName, const char** format);

BASALT_EXPORT int BasaltsetImageSize(Basalthandle set, int dimensions, ...);
BASALT_EXPORT int BasaltsetImageSizeN(Basalthandle set, int dimensions, const int* extents);
BASALT_EXPORT int BasaltgetImageSize(Basalthandle set, int maxDimensions, int* dimensions, ...);
BASALT_EXPORT int BasaltgetImageSizeN(Basalthandle set, int maxDimensions, int* dimensions, int* extents);
BASALT_EXPORT int BasaltgetImageDim(Basalthandle set, int* dimensions);
BASALT_EXPORT int BasaltgetImageWidth(Basalthandle set, int* width);
BASALT_EXPORT int BasaltgetImageHeight(Basalthandle set, int* height);
BASALT_EXPORT int BasaltgetImageDepth(Basalthandle set, int* depth);
BASALT_EXPORT int BasaltsetImagePlanes(Basalthandle set, int planes);
BASALT_EXPORT int BasaltgetImagePlanes(Basalthandle set, int* planes);
BASALT_EXPORT int BasaltsetImageColorSpace(Basalthandle set, int colorSpace);
BASALT_EXPORT int BasaltgetImageColorSpace(Basalthandle set, int* colorSpace);
BASALT_EXPORT int BasaltsetImageDataType(Basalthandle set, int dataType);
BASALT_EXPORT int BasaltgetImageDataType(Basalthandle set, int* dataType);
BASALT_EXPORT int BasaltsetImageBitDepth(Basalthandle set, int bitDepth);
BASALT_EXPORT int BasaltgetImageBitDepth(Basalthandle set, int* bitDepth);
BASALT_EXPORT int BasaltsetImageAltColor(Basalthandle set, int colorSpace);
BASALT_EXPORT int BasaltgetImageAltColor(Basalthandle set, int* colorSpace);
BASALT_EXPORT int BasaltsetImageVoxelSizeUnit(Basalthandle set, int unit);
BASALT_EXPORT int BasaltgetImageVoxelSizeUnit(Basalthandle set, int* unit);
BASALT_EXPORT int BasaltsetImageComment(Basalthandle set, const char* text);
BASALT_EXPORT int BasaltgetImageComment(Basalthandle set, int maxLength, int* length, char* text);
/// The least and the greatest value of each plane, in pairs.
BASALT_EXPORT int BasaltsetImageMinMax(Basalthandle set, int planes, ...);
BASALT_EXPORT int BasaltsetImageMinMaxN(Basalthandle set, int planes, const int* values);
BASALT_EXPORT int BasaltgetImageMinMax(Basalthandle set, int planes, int* count, ...);
BASALT_EXPORT int BasaltgetImageMinMaxN(Basalthandle set, int planes, int* count, int* values);
BASALT_EXPORT int BasaltsetImageVoxelSize(Basalthandle set, int dimensions, ...);
BASALT_EXPORT int BasaltsetImageVoxelSizeN(Basalthandle set, int dimensions, const float* sizes);
BASALT_EXPORT int BasaltgetImageVoxelSize(Basalthandle set, int maxDimensions, int* count, ...);
BASALT_EXPORT int BasaltgetImageVoxelSizeN(Basalthandle set, int maxDimensions, int* count, float* sizes);
BASALT_EXPORT int BasaltsetImageTagList(Basalthandle set, int count, const int* tags);
BASALT_EXPORT int BasaltgetImageTagList(Basalthandle set, int maxCount, int* count, int* tags);
BASALT_EXPORT int BasaltsetImageTagDir(Basalthandle set, int count, const BasalttagDirEntry* entries);
BASALT_EXPORT int BasaltgetImageTagDir(Basalthandle set, int maxCount, int* count, BasalttagDirEntry* entries);
/// An image being read whose tags go into the file that is written from this set.
BASALT_EXPORT int BasaltsetBaseImage(Basalthandle set, Basalthandle image);
BASALT_EXPORT int BasaltgetBaseImage(Basalthandle set, Basalthandle* image);

// Rules of image properties

/// In bytes; 0 for 1-bit data.
BASALT_EXPORT int BasaltgetSampleSize(int bitDepth, int* bytes);
BASALT_EXPORT int BasaltgetDataRange(int dataType, int bitDepth, int* minimum, int* maximum);
BASALT_EXPORT int BasaltgetMinPlanes(int colorSpace, int* planes);
BASALT_EXPORT int BasaltgetImageTotalMinMax(Basalthandle set, int* minimum, int* maximum);

// Reading and writing

/// File and sets stay the caller's and must outlive the image.
BASALT_EXPORT int
BasaltnewImageRead(Basalthandle* image, Basalthandle file, Basalthandle imageSet, Basalthandle formatSet);
BASALT_EXPORT int BasaltnewImageRead2D(
    Basalthandle* image, const char* fileName, int* width, int* height, int* planes, int* colorSpace, int* dataType,
    int* bitDepth);
/// Also deletes images of nested tag directories, which must go before the image itself.
BASALT_EXPORT int BasaltendImageRead(Basalthandle image);
BASALT_EXPORT int
BasaltnewImageWrite(Basalthandle* image, Basalthandle file, Basalthandle imageSet, Basalthandle formatSet);
BASALT_EXPORT int BasaltwriteImageHeader(Basalthandle image);
BASALT_EXPORT int BasaltendImageWrite(Basalthandle image);

/// How the caller's buffer lies in memory, and how large the blocks of the following calls are. Starts from the front.
BASALT_EXPORT int BasaltsetBufferLayout(Basalthandle image, int randomAccess, const int* blockSize, const int* strides);
/// What the format would like best. In: the caller's wish, or 0. An order that starts below 0 means any order.
BASALT_EXPORT int BasaltgetBufferLayout(Basalthandle image, int randomAccess, int* blockSize, int* strides, int* order);
BASALT_EXPORT int BasaltreadImageBlock(Basalthandle image, void* data, const int* position, const int* size);
BASALT_EXPORT int BasaltwriteImageBlock(Basalthandle image, const void* data, const int* position, const int* size);
/// 703 after the last block.
BASALT_EXPORT int BasaltgetNextBlockPos(Basalthandle image, int* position);
/// Moves a position on by one step; 703 when it is back at the start.
BASALT_EXPORT int
BasaltblockIncrement(int lastDimension, const int* size, const int* step, const int* order, int* position);

BASALT_EXPORT int BasaltreadImage(Basalthandle image, void* data, const int* size, const int* strides);
/// Without strides the pixels lie densely, with their planes side by side.
BASALT_EXPORT int
BasaltreadImage2D(Basalthandle image, void* data, int width, int height, int planes, const int* strides);
BASALT_EXPORT int BasaltwriteImage(
    Basalthandle file, const void* data, const int* strides, Basalthandle imageSet, Basalthandle formatSet);
BASALT_EXPORT int BasaltwriteImage2D(
    const char* fileName, const void* data, int width, int height, int colorSpace, int dataType, int bitDepth);

/// Inverts the first plane of an image in memory and says so in the set.
BASALT_EXPORT int BasaltinvertImage(void* data, const int* strides, Basalthandle imageSet);
/// Does that when 0 is the image's brightest value.
BASALT_EXPORT int BasaltforceLuminanceImage(void* data, const int* strides, Basalthandle imageSet);

// Tags. A handle is a format module or an image where a function asks for names and types.

BASALT_EXPORT int
BasaltgetDefaultTagType(Basalthandle handle, int tag, int* type, int* bits, int* moduleValue, int* formatType);
BASALT_EXPORT int BasaltgetTagName(Basalthandle handle, int tag, const char** name);
BASALT_EXPORT int BasaltgetTagByName(Basalthandle handle, const char* name, int* tag);
BASALT_EXPORT Basalthandle BasaltgetImageModule(Basalthandle image);

/// One nested tag directory of an image; what the two numbers mean is up to the format.
BASALT_EXPORT int BasaltnewChildImageRead(Basalthandle* child, Basalthandle parent, int first, int second);
/// The data of the entries belong to the image.
BASALT_EXPORT int BasaltreadImageTagDir(Basalthandle image, int maxCount, int* count, BasalttagDirEntry* entries);
BASALT_EXPORT int
BasaltgetTagSize(Basalthandle image, int tag, int* count, int* type, int* bits, int* moduleValue, int* formatType);
/// Without a buffer `done` receives the size.
BASALT_EXPORT int BasaltgetTagData(Basalthandle image, int tag, int size, int* done, void* buffer);
BASALT_EXPORT int BasaltgetTagDataAsInt(Basalthandle image, int tag, int capacity, int* count, int* values);
BASALT_EXPORT int BasaltgetTagDataAsFloat(Basalthandle image, int tag, int capacity, int* count, float* values);
BASALT_EXPORT int BasaltgetTagDataAsString(Basalthandle image, int tag, int capacity, int* count, char* text);
/// Adds or replaces. The data stay the caller's until the image is written.
BASALT_EXPORT int
BasaltaddImageTagEntry(Basalthandle imageSet, int tag, int count, int type, int bits, int formatType, const void* data);
}
