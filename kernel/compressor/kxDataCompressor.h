#pragma once

#include "kxBase.h"
#include "KXDataCompressorExport.h"

#include <cstdint>
#include <string>

namespace kx {

/// What all data compressors share: the voxel type of their data, up to ten named hints, and a description.
///
/// Compressors live in other libraries and are created by name through DataCompressorFactory; the caller owns them.
class KXDATACOMPRESSOR_EXPORT DataCompressor : public Base
{
    KX_CLASS(DataCompressor, Base)
public:
    /// Further values, and the meaning of a hint's two numbers, are the derived class's.
    enum HintType : int32_t { Unspecified = 0 };
    static constexpr uint8_t MaxHints = 10;

    /// The name in the registry.
    virtual std::string getCompressorName() const = 0;
    virtual std::string getCompressorInfo() const = 0;
    virtual std::string getVendor() const { return std::string(); }
    virtual std::string getSuffix() const { return std::string(); }
    virtual bool isLossy() const { return false; }

    virtual int getDataType() const { return _dataType; }
    virtual void setDataType(int dataType) { _dataType = dataType; }
    /// In bytes.
    virtual uint32_t getVoxelSize() const { return _voxelSize; }
    virtual void setVoxelSize(uint32_t voxelSize) { _voxelSize = voxelSize; }

    /// Only so many hints, from index 0 on, are found by name.
    virtual uint8_t numUsedHints() const { return 0; }
    /// Touches nothing for an index from MaxHints on.
    virtual void
    getHint(uint8_t index, HintType& type, std::string& value, std::string& name, double& first, double& second) const;
    /// Both return a kernel error code.
    virtual int setHint(const std::string& name, const std::string& value);
    virtual int setHint(uint8_t index, std::string value);
    /// -1 when there is none of exactly that name.
    virtual int findHint(const std::string& name) const;

protected:
    /// Sorts a buffer in place: byte 0 of all voxels, then byte 1 of all, and so on. Bytes behind the last whole voxel
    /// stay. Gives 0; or -1, with the buffer unchanged, for null, for a voxel size of 0 and for lack of memory.
    static int reorderBytePlanes(unsigned char* buffer, uint32_t size, uint32_t voxelSize);
    static int unReorderBytePlanes(unsigned char* buffer, uint32_t size, uint32_t voxelSize);

    int _dataType = 1;
    uint32_t _voxelSize = 1;
    HintType _hintTypes[MaxHints] = {};
    std::string _hintValues[MaxHints];
    std::string _hintNames[MaxHints];
    double _hintFirstNumbers[MaxHints] = {};
    double _hintSecondNumbers[MaxHints] = {};
};

} // namespace kx
