#pragma once

#include "FileIdentity.h"

#include <string>
#include <vector>

namespace kx {

/// The DICOM tags that go with the frames of a file, wherever they are kept.
class ImageTags
{
public:
    virtual ~ImageTags() = default;

    /// Of the file that holds the voxels.
    virtual const std::string& name() const = 0;
    /// Of that file.
    virtual const FileIdentity& identity() const = 0;
    virtual int frames() const = 0;
    /// False when no tag can be in a sequence that has an item for each frame, or one for all.
    virtual bool hasFunctionalGroups() const { return true; }
    /// A tag at the top, or in an item of nested sequences: pairs of a sequence and an item. Empty when absent.
    virtual std::vector<float> numbers(int tag, const std::vector<int>& path = {}) const = 0;
    virtual std::string text(int tag, const std::vector<int>& path = {}) const = 0;
};

} // namespace kx
