#pragma once

#include "Basalt.h"

#include <array>
#include <string>

/// Writes a TIFF file slice by slice. All results are 0 or error codes of the image file library.
class basaltOutImage
{
public:
    basaltOutImage() = default;
    basaltOutImage(const basaltOutImage&) = delete;
    basaltOutImage& operator=(const basaltOutImage&) = delete;
    ~basaltOutImage() { close(); }

    /// The image has two or three dimensions, and its parameter set must outlive the writing. There is a stride for
    /// each dimension and one for the planes.
    int open(const std::string& fileName, Basalthandle imageSet, const int* stride, int compression);
    /// In ascending order.
    int writeSlice(int index, const void* data);
    int close();

private:
    int chooseFormat(int compression);
    int start(const std::string& fileName, Basalthandle imageSet, const int* stride, int compression);

    Basalthandle _file = nullptr;
    Basalthandle _formatSet = nullptr;
    Basalthandle _writer = nullptr;
    std::array<int, 4> _blockSize{};
};
