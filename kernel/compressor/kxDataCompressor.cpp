#include "kxDataCompressor.h"

#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <algorithm>
#include <memory>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(DataCompressor)

namespace {

int transposeBytes(unsigned char* buffer, size_t rows, size_t columns)
{
    if (rows < 2 || columns < 2) {
        return 0;
    }
    const std::unique_ptr<void, void (*)(void*)> copy(KXMemDup(buffer, rows * columns, KX_MEMORY_RETURN_NULL), KXFree);
    if (!copy) {
        return -1;
    }
    const auto* source = static_cast<const unsigned char*>(copy.get());
    for (size_t row = 0; row < rows; ++row) {
        for (size_t column = 0; column < columns; ++column) {
            buffer[column * rows + row] = *source++;
        }
    }
    return 0;
}

} // namespace

int DataCompressor::reorderBytePlanes(unsigned char* buffer, uint32_t size, uint32_t voxelSize)
{
    return buffer && voxelSize ? transposeBytes(buffer, size / voxelSize, voxelSize) : -1;
}

int DataCompressor::unReorderBytePlanes(unsigned char* buffer, uint32_t size, uint32_t voxelSize)
{
    return buffer && voxelSize ? transposeBytes(buffer, voxelSize, size / voxelSize) : -1;
}

void DataCompressor::getHint(
    uint8_t index, HintType& type, std::string& value, std::string& name, double& first, double& second) const
{
    KX_TRACE("DataCompressor::getHint( )");
    if (index >= MaxHints) {
        return;
    }
    try {
        type = _hintTypes[index];
        value = _hintValues[index];
        name = _hintNames[index];
        first = _hintFirstNumbers[index];
        second = _hintSecondNumbers[index];
    } catch (...) {
        KXPrintAndNotifyFatal(__FILE__, __LINE__, KX_UNKNOWN_EXCEPTION);
    }
}

int DataCompressor::setHint(const std::string& name, const std::string& value)
{
    KX_TRACE("DataCompressor::setHint( )");
    try {
        const int index = findHint(name);
        if (index < 0 || index >= MaxHints) {
            return KX_BAD_PARAMETER;
        }
        _hintValues[index] = value;
        return KX_OK;
    } catch (...) {
        return KX_UNKNOWN_EXCEPTION;
    }
}

int DataCompressor::setHint(uint8_t index, std::string value)
{
    KX_TRACE("DataCompressor::setHint( )");
    if (index >= MaxHints) {
        return KX_BAD_INDEX;
    }
    _hintValues[index] = std::move(value);
    return KX_OK;
}

int DataCompressor::findHint(const std::string& name) const
{
    KX_TRACE("DataCompressor::findHint( )");
    const std::string* const end = _hintNames + std::min(numUsedHints(), MaxHints);
    const std::string* const found = std::find(_hintNames, end, name);
    return found == end ? -1 : int(found - _hintNames);
}

} // namespace kx
