#include "BasaltmoduleBase.h"

#include "BasaltMemory.h"
#include "BasaltTagConversion.h"

#include <algorithm>

namespace {

template <int Width> void swapUnits(unsigned char* buffer, int size)
{
    for (; size >= Width; size -= Width, buffer += Width) {
        std::reverse(buffer, buffer + Width);
    }
}

bool isInteger(int type)
{
    return type == kBasalttagUnsigned || type == kBasalttagSigned;
}

size_t bytesOf(int bits)
{
    return (size_t(bits) + 7) / 8;
}

} // namespace

bool BasaltmoduleBase::isLittleEndian() const
{
    const uint16_t one = 1;
    return *reinterpret_cast<const unsigned char*>(&one) == 1;
}

void BasaltmoduleBase::swapBytes2(unsigned char* buffer, int size) const
{
    swapUnits<2>(buffer, size);
}

void BasaltmoduleBase::swapBytes4(unsigned char* buffer, int size) const
{
    swapUnits<4>(buffer, size);
}

void BasaltmoduleBase::setFormatParset(Basalthandle set)
{
    _formatParset = set;
    if (BasaltgetFormatFlags(set, &_formatFlags) != 0) {
        _formatFlags = 0;
    }
}

int BasaltmoduleBase::getConditionError()
{
    const int condition = _condition;
    _condition = 0;
    if (condition & ImageIncomplete && !(_formatFlags & kBasaltfmtFlagNoImage)) {
        return kBasalterrImageIncomplete;
    }
    if (condition & TagDataOverflow) {
        return kBasalterrTagDataOverflow;
    }
    return condition & TagDataRoundoff ? kBasalterrTagDataRoundoff : 0;
}

int BasaltmoduleBase::setConditionError(int code)
{
    switch (code) {
    case kBasalterrImageIncomplete:
        setCondition(ImageIncomplete);
        return 0;
    case kBasalterrTagDataOverflow:
        setCondition(TagDataOverflow);
        return 0;
    case kBasalterrTagDataRoundoff:
        setCondition(TagDataRoundoff);
        return 0;
    default:
        return code;
    }
}

int BasaltmoduleBase::getTagList(const BasaltrootPath*, int, int* count, int*, int)
{
    if (count) {
        *count = 0;
    }
    return 0;
}

int BasaltmoduleBase::getTagSize(const BasaltrootPath*, int, int*, int*, int*, int*, int*)
{
    return kBasalterrTagNotFound;
}

int BasaltmoduleBase::getTagData(const BasaltrootPath*, int, int, int*, void*)
{
    return kBasalterrTagNotFound;
}

int BasaltmoduleBase::readTagDirEntries(const BasaltrootPath*, int, int*, BasalttagDirEntry*)
{
    return kBasalterrTagNotFound;
}

/// The tag is stored in the type that is wanted.
int BasaltmoduleBase::readDirectly(
    const BasaltrootPath* path, int tag, int type, int bits, int capacity, int* count, void* buffer)
{
    const int64_t width = int64_t(bytesOf(bits));
    const int size = int(std::min<int64_t>(capacity * width, INT32_MAX / width * width));
    int done = 0;
    const int error = getTagData(path, tag, size, &done, buffer);
    if (error == 0 && type == kBasalttagText && done < size) {
        static_cast<char*>(buffer)[done++] = 0;
    }
    if (count) {
        *count = int(done / width);
    }
    return error;
}

int BasaltmoduleBase::getTagDataAs(
    const BasaltrootPath* path, int tag, int type, int bits, int capacity, int* count, void* buffer)
{
    int stored = 0, storedType = 0, storedBits = 0;
    if (const int error = getTagSize(path, tag, &stored, &storedType, &storedBits, nullptr, nullptr)) {
        return error;
    }
    if (storedType == type && storedBits == bits) {
        return readDirectly(path, tag, type, bits, capacity, count, buffer);
    }

    const bool isText = type == kBasalttagText;
    const bool isStoredText = storedType == kBasalttagText;
    if (!(isText && bits == 8) && !((type == kBasalttagSigned || type == kBasalttagFloat) && bits == 32)) {
        return kBasalterrBadTagType;
    }
    const int wanted = isText ? std::min(capacity / 2 + 1, stored) : isStoredText ? stored : std::min(capacity, stored);
    if (wanted <= 0) {
        const bool isEmptyText = isText && capacity > 0 && buffer;
        if (isEmptyText) {
            *static_cast<char*>(buffer) = 0;
        }
        if (count && (isEmptyText || (!isText && !isStoredText))) {
            *count = isText ? 1 : stored;
        }
        return 0;
    }

    const size_t width = bytesOf(storedBits);
    if (storedBits < 1 || width > size_t(INT32_MAX) / size_t(wanted)) {
        return kBasalterrBadTagSize;
    }
    BasaltVector<unsigned char> data(width * size_t(wanted));
    int done = 0;
    int error = getTagData(path, tag, int(data.size()), &done, data.data());
    if (error) {
        return error;
    }
    const int elements = std::min(wanted, int(size_t(std::max(done, 0)) / width));
    if (isText) {
        return convertDataToString(
            data.data(), elements, storedType, storedBits, capacity, count, static_cast<char*>(buffer));
    }
    if (type == kBasalttagFloat) {
        error = convertDataToFloat(
            data.data(), elements, storedType, storedBits, capacity, count, static_cast<float*>(buffer));
    } else {
        error = convertDataToInt(
            data.data(), elements, storedType, storedBits, capacity, count, static_cast<int32_t*>(buffer));
    }
    if (error == 0 && count && !isStoredText) {
        *count = stored;
    }
    return error;
}

int BasaltmoduleBase::convertDataToInt(
    const void* source, int count, int type, int bits, int capacity, int* done, int32_t* target)
{
    return setConditionError(BasaltTagConversion::toInt(source, count, type, bits, capacity, done, target));
}

int BasaltmoduleBase::convertDataToFloat(
    const void* source, int count, int type, int bits, int capacity, int* done, float* target)
{
    return setConditionError(BasaltTagConversion::toFloat(source, count, type, bits, capacity, done, target));
}

int BasaltmoduleBase::convertDataToString(
    const void* source, int count, int type, int bits, int capacity, int* done, char* target)
{
    return setConditionError(BasaltTagConversion::toString(source, count, type, bits, capacity, done, target));
}

int BasaltmoduleBase::convertDataFromInt(
    const int32_t* source, int count, int type, int bits, int capacity, int* done, void* target)
{
    return setConditionError(BasaltTagConversion::fromInt(source, count, type, bits, capacity, done, target));
}

int BasaltmoduleBase::convertDataFromFloat(
    const float* source, int count, int type, int bits, int capacity, int* done, void* target)
{
    return setConditionError(BasaltTagConversion::fromFloat(source, count, type, bits, capacity, done, target));
}

int BasaltmoduleBase::convertDataFromString(
    const char* source, int count, int type, int bits, int capacity, int* done, void* target)
{
    return setConditionError(BasaltTagConversion::fromString(source, count, type, bits, capacity, done, target));
}

int BasaltmoduleBase::convertData(
    const void* source, int sourceType, int sourceBits, int count, void** target, int targetType, int targetBits,
    int* targetCount)
{
    if (sourceType < 0 || sourceBits < 1 || count < 0 || !target || targetType < 0 || targetBits < 1) {
        return kBasalterrInvalidParameter;
    }
    const bool isSameType = sourceType == targetType || (isInteger(sourceType) && isInteger(targetType));
    if (!source || count == 0 || (sourceBits == targetBits && isSameType)) {
        *target = const_cast<void*>(source);
        if (targetCount) {
            *targetCount = count;
        }
        return 0;
    }

    int width = 0;
    if (const int error = BasaltgetSampleSize(targetBits, &width)) {
        return error;
    }
    const bool isText = targetType == kBasalttagText;
    const bool isFromText = sourceType == kBasalttagText;
    const int64_t capacity = isText == isFromText ? count : isText ? int64_t(count) * 20 : count / 2 + 1;
    if (capacity * width > INT32_MAX) {
        return kBasalterrBadTagSize;
    }

    *target = nullptr;
    const int error = Basaltguard([&] {
        *target = Basaltnew(size_t(capacity * std::max(width, 1)));
        if (sourceType == kBasalttagSigned && sourceBits == 32) {
            return convertDataFromInt(
                static_cast<const int32_t*>(source), count, targetType, targetBits, int(capacity), targetCount,
                *target);
        }
        if (sourceType == kBasalttagFloat && sourceBits == 32) {
            return convertDataFromFloat(
                static_cast<const float*>(source), count, targetType, targetBits, int(capacity), targetCount, *target);
        }
        if (sourceType == kBasalttagText && sourceBits == 8) {
            return convertDataFromString(
                static_cast<const char*>(source), count, targetType, targetBits, int(capacity), targetCount, *target);
        }
        return int(kBasalterrBadTagType);
    });
    if (error) {
        Basaltdelete(*target);
        *target = nullptr;
    }
    return error;
}
