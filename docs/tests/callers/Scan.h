#pragma once

#include "expect.h"

#include <algorithm>
#include <kxCAPI.h>
#include <string>
#include <vector>

/// One of the example scans, read by the module ImageLoad. Needs Orvane::KX.
struct Scan
{
    explicit Scan(const std::string& folder)
    {
        EXPECT(KXInit(1, 8, 23) && KXLoadLibrary("KXImageLoad") == 0);
        void* const module = KXCreateModuleFromName("ImageLoad");
        EXPECT(module);
        KXFieldSetValue(KXModuleGetField(module, "filename"), folder.c_str());
        void* const image = KXModuleGetField(module, "output0");
        int other = 0;
        EXPECT(KXImageGetSize6D(image, &width, &height, &depth, &other, &other, &other) == 0);
        voxels.resize(size_t(width) * height * depth);
        void* buffer = voxels.data();
        const int signed16Bit = 2;
        EXPECT(KXImageGetTile3D(image, &buffer, 0, 0, 0, width, height, depth, signed16Bit) == 0);
        float matrix[16];
        EXPECT(KXImageGetVoxelToWorldMatrix(image, matrix) == 0);
        std::copy_n(matrix, 16, toWorld);
        KXDeleteModule(module);
    }

    int width = 0, height = 0, depth = 0;
    std::vector<short> voxels; ///< CT values, x fastest
    double toWorld[16];        ///< row after row, in millimetres
};
