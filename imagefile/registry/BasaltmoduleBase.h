#pragma once

#include "BasaltbaseClass.h"

class BasaltfileHandleBase;
class BasaltrootPath;

/// Reads or writes one image file. A format plug-in derives from it.
///
/// The library calls, to read: readHeader, getReadBlockLayout and readBlock for each block, endRead; to write:
/// checkWriteParsets, writeHeader, getWriteBlockLayout, writeBlock, endWrite. It may delete the module at any time
/// before the end. Arrays have an entry for each image dimension and one for the planes.
class BASALT_EXPORT BasaltmoduleBase : public BasaltbaseClass
{
public:
    enum Condition { ImageIncomplete = 64, TagDataOverflow = 16, TagDataRoundoff = 4 };

    BasaltmoduleBase() : BasaltbaseClass(ModuleInstance) {}
    BasaltmoduleBase(const BasaltmoduleBase&) = delete;
    BasaltmoduleBase& operator=(const BasaltmoduleBase&) = delete;

protected:
    virtual bool isLittleEndian() const;
    /// A rest of less than a whole number stays as it is.
    virtual void swapBytes2(unsigned char* buffer, int size) const;
    virtual void swapBytes4(unsigned char* buffer, int size) const;

public:
    /// The most important condition, as its error code. Clears all.
    virtual int getConditionError();

    /// Whether the image can be written; 313 when only in its alternative colour space.
    virtual int checkWriteParsets() = 0;
    /// What blocks are read or written. Block sizes and strides come with the caller's wishes; a size of 0 leaves the
    /// choice to the library. `order` names the dimensions from the fastest one when the blocks must come in sequence.
    virtual int getWriteBlockLayout(bool isRandom, int* blockSize, int* strides, int* order) = 0;
    virtual int writeHeader() = 0;
    virtual int writeBlock(const void* data, const int* position, const int* size, const int* strides) = 0;
    virtual int endWrite() = 0;
    /// Describes the image in the image parameter set; 402 when the file is of another format.
    virtual int readHeader() = 0;
    virtual int getReadBlockLayout(bool isRandom, int* blockSize, int* strides, int* order) = 0;
    virtual int readBlock(void* data, const int* position, const int* size, const int* strides) = 0;
    virtual int endRead() = 0;

    /// The path is null for the top of the file, here and below.
    virtual int getTagList(const BasaltrootPath* path, int capacity, int* count, int* tags, int flag);
    virtual int getTagSize(
        const BasaltrootPath* path, int tag, int* count, int* type, int* bits, int* moduleValue, int* formatType);
    virtual int getTagData(const BasaltrootPath* path, int tag, int size, int* done, void* buffer);
    /// As 32-bit integers, 32-bit floating point numbers or text.
    virtual int
    getTagDataAs(const BasaltrootPath* path, int tag, int type, int bits, int capacity, int* count, void* buffer);
    virtual int readTagDirEntries(const BasaltrootPath* path, int capacity, int* count, BasalttagDirEntry* entries);

    /// Lost range or precision becomes a condition here, and the call succeeds.
    virtual int
    convertDataToInt(const void* source, int count, int type, int bits, int capacity, int* done, int32_t* target);
    virtual int
    convertDataToFloat(const void* source, int count, int type, int bits, int capacity, int* done, float* target);
    virtual int
    convertDataToString(const void* source, int count, int type, int bits, int capacity, int* done, char* target);
    virtual int
    convertDataFromInt(const int32_t* source, int count, int type, int bits, int capacity, int* done, void* target);
    virtual int
    convertDataFromFloat(const float* source, int count, int type, int bits, int capacity, int* done, void* target);
    virtual int
    convertDataFromString(const char* source, int count, int type, int bits, int capacity, int* done, void* target);
    /// Release the target with Basaltdelete, unless it is the source itself, which needed no conversion.
    virtual int convertData(
        const void* source, int sourceType, int sourceBits, int count, void** target, int targetType, int targetBits,
        int* targetCount);

    Basalthandle getImageParset() const { return _imageParset; }
    void setImageParset(Basalthandle set) { _imageParset = set; }
    Basalthandle getFormatParset() const { return _formatParset; }
    void setFormatParset(Basalthandle set);
    BasaltfileHandleBase* getFileHandle() const { return _fileHandle; }
    void setFileHandle(BasaltfileHandleBase* file) { _fileHandle = file; }
    int getFormatFlags() const { return _formatFlags; }

    int getCondition() const { return _condition; }
    void setCondition(int bits) { _condition |= bits; }
    void unsetCondition(int bits) { _condition &= ~bits; }
    void clearCondition() { _condition = 0; }
    /// Turns the code of a warning into a condition and 0.
    int setConditionError(int code);

private:
    int readDirectly(const BasaltrootPath* path, int tag, int type, int bits, int capacity, int* count, void* buffer);

    Basalthandle _imageParset = nullptr;
    Basalthandle _formatParset = nullptr;
    BasaltfileHandleBase* _fileHandle = nullptr;
    int _formatFlags = 0;
    int _condition = 0;
};
