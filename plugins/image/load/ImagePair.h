#pragma once

#include "ImageSlice.h"
#include "TagwoodStructuredMF.h"

#include <memory>

namespace kx {

/// A volume as slicefeeder writes it: a TIFF file with a page for each frame, and beside it a DICOM file without pixels
/// that has the tags of all frames on a grid of positions and time points.
///
/// As ImageTags it gives those of its first frame, so that a pair made of one multi-frame file passes for that file.
class ImagePair : public ImageTags
{
public:
    /// By the name of either file. Null for any other path; `notice` then tells of a tag file that cannot be read.
    /// Throws a std::runtime_error when the TIFF file is missing.
    static std::unique_ptr<ImagePair> open(const std::string& path, std::string& notice);
    ImagePair(const std::string& tagFile, const std::string& pixelFile, const boost::shared_ptr<Tagwood::Tree>& tags);

    const std::string& name() const override { return _pixelFile; }
    const FileIdentity& identity() const override { return _identity; }
    int frames() const override;
    std::vector<float> numbers(int tag, const std::vector<int>& path = {}) const override;
    std::string text(int tag, const std::vector<int>& path = {}) const override;

    const std::string& tagFile() const { return _tagFile; }
    /// Not so when the frames are those of one file, whose functional groups say where they lie.
    bool isGrid() const { return _layout.getNumberOfFrames() > 1; }
    int positions() const { return extent(0); }
    int timePoints() const { return extent(1); }
    /// Slices that were missing, and are zeros.
    size_t emptyFrames() const;

    /// One for each page. Throws a std::runtime_error when the TIFF file is not the one that the tags describe.
    std::vector<ImageSlice> slices(const ImageFile& pixels) const;
    /// The whole tree. For voxels that are rescaled already it loses the tags that would do so again.
    boost::shared_ptr<Tagwood::Tree> takeTags(bool isRescaled);

private:
    int extent(size_t dimension) const;
    void checkSize(const ImageFile& pixels) const;
    void placeOnGrid(std::vector<ImageSlice>& slices) const;

    const std::string _tagFile;
    const std::string _pixelFile;
    const FileIdentity _identity;
    Tagwood::StructuredMF _layout;
};

} // namespace kx
