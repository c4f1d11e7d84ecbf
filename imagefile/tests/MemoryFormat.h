#pragma once

#include "BasaltmoduleBase.h"
#include "BasaltmoduleEntry.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <string>
#include <vector>

/// An image in memory with a layout of its own, as a format module sees one. 1-bit samples are bytes of 8 here.
struct MemoryImage
{
    std::vector<int> extents; ///< and planes
    int bits = 8;
    int dataType = 0;
    int colorSpace = 0;
    std::vector<int64_t> strides;
    std::vector<unsigned char> data;
    int64_t origin = 0;

    /// What the module asks for; 0 leaves it to the library.
    std::vector<int> unit;
    std::vector<int> unitStrides; ///< empty to take the caller's
    std::vector<int> order;       ///< empty for any
    bool isInverted = false;      ///< accepts only the other shades

    std::map<int, std::string> tags;
    int failingCall = 0; ///< the writeBlock that fails, from 1
};

inline int sampleBytes(int bits)
{
    return bits <= 8 ? 1 : bits <= 16 ? 2 : bits <= 32 ? 4 : 8;
}

/// Calls work(index) for every index within sizes.
template <class Work> void forEachIndex(const std::vector<int>& sizes, const Work& work)
{
    std::vector<int> index(sizes.size());
    for (size_t d = 0; d < sizes.size();) {
        work(index);
        for (d = 0; d < sizes.size() && ++index[d] == sizes[d]; ++d) {
            index[d] = 0;
        }
    }
}

class MemoryModule : public BasaltmoduleBase
{
public:
    explicit MemoryModule(MemoryImage*& image) : _image(*image) {}

    int checkWriteParsets() override
    {
        if (!_image.isInverted) {
            return 0;
        }
        BasaltsetImageAltColor(getImageParset(), 1 - _image.colorSpace);
        return kBasalterrAlternativeColorSpace;
    }
    int getWriteBlockLayout(bool, int* blockSize, int* strides, int* order) override
    {
        std::copy(_image.unit.begin(), _image.unit.end(), blockSize);
        std::copy(_image.unitStrides.begin(), _image.unitStrides.end(), strides);
        std::copy(_image.order.begin(), _image.order.end(), order);
        return 0;
    }
    int writeHeader() override { return 0; }
    int writeBlock(const void* data, const int* position, const int* size, const int* strides) override
    {
        return ++_calls == _image.failingCall
                   ? int(kBasalterrBadImageFormat)
                   : copy(static_cast<char*>(const_cast<void*>(data)), position, size, strides, true);
    }
    int endWrite() override { return 0; }
    int readHeader() override
    {
        const int dimensions = int(_image.extents.size()) - 1;
        BasaltsetImageSizeN(getImageParset(), dimensions, _image.extents.data());
        BasaltsetImagePlanes(getImageParset(), _image.extents.back());
        BasaltsetImageColorSpace(getImageParset(), _image.colorSpace);
        BasaltsetImageDataType(getImageParset(), _image.dataType);
        return BasaltsetImageBitDepth(getImageParset(), _image.bits);
    }
    int getReadBlockLayout(bool isRandom, int* blockSize, int* strides, int* order) override
    {
        return getWriteBlockLayout(isRandom, blockSize, strides, order);
    }
    int readBlock(void* data, const int* position, const int* size, const int* strides) override
    {
        return copy(static_cast<char*>(data), position, size, strides, false);
    }
    int endRead() override { return 0; }

    int getTagList(const BasaltrootPath*, int capacity, int* count, int* ids, int) override
    {
        int i = 0;
        for (const auto& tag : _image.tags) {
            if (ids && i++ < capacity) {
                *ids++ = tag.first;
            }
        }
        if (count) {
            *count = int(_image.tags.size());
        }
        return 0;
    }
    int getTagSize(const BasaltrootPath*, int tag, int* count, int* type, int* bits, int*, int*) override
    {
        if (!_image.tags.count(tag)) {
            return kBasalterrTagNotFound;
        }
        *count = int(_image.tags[tag].size());
        if (type) {
            *type = kBasalttagText;
        }
        *bits = 8;
        return 0;
    }
    int getTagData(const BasaltrootPath*, int tag, int size, int* done, void* buffer) override
    {
        const std::string& text = _image.tags[tag];
        *done = std::min(size, int(text.size()));
        std::copy_n(text.begin(), *done, static_cast<char*>(buffer));
        return 0;
    }

private:
    int copy(char* block, const int* position, const int* size, const int* strides, bool isWriting)
    {
        const int bytes = sampleBytes(_image.bits);
        std::vector<int> sizes(size, size + _image.extents.size());
        if (_image.bits == 1) {
            sizes[0] = (sizes[0] + 7) / 8;
        }
        forEachIndex(sizes, [&](const std::vector<int>& index) {
            int64_t at = _image.origin;
            char* sample = block;
            for (size_t d = 0; d < index.size(); ++d) {
                const int start = d == 0 && _image.bits == 1 ? position[0] / 8 : position[d];
                at += int64_t(start + index[d]) * _image.strides[d];
                sample += int64_t(index[d]) * strides[d];
            }
            char* const stored = reinterpret_cast<char*>(&_image.data[size_t(at)]);
            std::copy_n(isWriting ? sample : stored, bytes, isWriting ? stored : sample);
        });
        return 0;
    }

    MemoryImage& _image;
    int _calls = 0;
};

/// Reads and writes the image that it is told to, whatever the file.
class MemoryFormat : public BasaltmoduleEntry
{
public:
    MemoryFormat() { BasaltaddModule(this); }

    const char* getName() const override { return "Memory"; }
    const char* getAliasList() const override { return "mem  ram "; }
    const char* getInfo() const override { return "for tests"; }
    const char* getCopyright() const override { return "Orvane"; }
    int getFlags() const override { return CanRead | CanWrite; }
    const int* getImageProps() const override
    {
        static const int codes[] = {Basaltcode("Size"), Basaltcode("Plns"), Basaltcode("Colr"), Basaltcode("ACol"),
                                    Basaltcode("DTyp"), Basaltcode("Bits"), Basaltcode("MnMx"), 0};
        return codes;
    }
    const int* getFormatProps() const override
    {
        static const int none[] = {0};
        return none;
    }
    BasaltmoduleBase* createModule() override { return new MemoryModule(image); }
    void deleteModule(BasaltmoduleBase* module) override { delete module; }

    MemoryImage* image = nullptr;
};

/// The handles that every read or write needs.
struct MemoryFile
{
    explicit MemoryFile(int accessMode)
    {
        BasaltnewImageParset(&set);
        BasaltmakeFormatParset(&format, "memory");
        const auto transfer = [](void*, int, int*, void*) { return 0; };
        const auto write = [](const void*, int, int*, void*) { return 0; };
        BasaltnewFileByProc(
            &file, nullptr, nullptr, transfer, write, [](int, int, void*) { return 0; }, nullptr, nullptr, accessMode);
    }
    MemoryFile(const MemoryFile&) = delete;
    MemoryFile& operator=(const MemoryFile&) = delete;
    ~MemoryFile()
    {
        BasaltcloseDeleteFile(file);
        BasaltdeleteImageParset(set);
        BasaltdeleteFormatParset(format);
    }

    Basalthandle set = nullptr, format = nullptr, file = nullptr;
};
