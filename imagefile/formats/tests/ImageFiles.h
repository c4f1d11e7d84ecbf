#pragma once

#include "Basalt.h"

#include <string>
#include <vector>

/// The library with its plug-ins.
inline void loadImageFormats()
{
    Basaltinit(kBasaltverLibrary);
    BasaltloadModules(nullptr, nullptr);
}

/// An image file that is open for reading, until the end of the block.
struct OpenImage
{
    explicit OpenImage(const std::string& name, int flags = 0)
    {
        BasaltnewImageParset(&set);
        BasaltnewFormatParset(&format);
        BasaltsetFormatFlags(format, flags);
        BasaltnewFileByName(&file, name.c_str(), kBasaltaccessRead);
        result = BasaltnewImageRead(&image, file, set, format);
    }
    OpenImage(const OpenImage&) = delete;
    OpenImage& operator=(const OpenImage&) = delete;
    ~OpenImage()
    {
        if (image) {
            BasaltendImageRead(image);
        }
        BasaltcloseDeleteFile(file);
        BasaltdeleteImageParset(set);
        BasaltdeleteFormatParset(format);
    }

    int property(const char (&code)[5]) const
    {
        int value = -1;
        BasaltgetIntProperty(set, Basaltcode(code), &value);
        return value;
    }
    /// Extents and planes.
    std::vector<int> size() const
    {
        int extents[8] = {};
        int dimensions = 0;
        BasaltgetImageSizeN(set, 8, &dimensions, extents);
        extents[dimensions] = property("Plns");
        return {extents, extents + dimensions + 1};
    }
    /// Of samples without gaps, the planes of a pixel side by side; behind them the size of all.
    std::vector<int64_t> denseStrides() const
    {
        const std::vector<int> extents = size();
        int sample = 0;
        BasaltgetSampleSize(property("Bits"), &sample);
        std::vector<int64_t> strides{sample ? int64_t(sample) * extents.back() : 1};
        for (size_t i = 0; i + 1 < extents.size(); ++i) {
            strides.push_back(i == 0 && sample == 0 ? (extents[0] + 7) / 8 : strides.back() * extents[i]);
        }
        strides.insert(strides.end() - 1, sample);
        return strides;
    }
    int read(std::vector<unsigned char>& samples) const
    {
        const std::vector<int64_t> dense = denseStrides();
        const std::vector<int> strides(dense.begin(), dense.end() - 1);
        samples.resize(size_t(dense.back()), 0xcd);
        return BasaltreadImage(image, samples.data(), size().data(), strides.data());
    }

    Basalthandle set = nullptr, format = nullptr, file = nullptr, image = nullptr;
    int result;
};
