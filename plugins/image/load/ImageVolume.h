#pragma once

#include "ImagePair.h"
#include "kxMath.h"
#include "kxSubImgBox.h"

#include <functional>
#include <memory>

namespace kx {

/// An image file, or the files of a DICOM series as one volume: slices along z, and along t what was taken again.
class ImageVolume
{
public:
    enum Scope { WholeSeries, FileAlone };
    /// Called between two steps of long work with the share that is done, from 0 to 1. It may throw.
    using Progress = std::function<void(double done)>;

    /// The whole path of an image file, of either file of a pair, of any file of a series, or of the folder that holds
    /// one: slices are read later, when the current folder may be another.
    /// Throws a std::runtime_error.
    ImageVolume(const std::string& path, Scope scope, const Progress& progress);

    const ImageVector& extent() const { return _extent; }
    int voxelType() const;
    /// The slices differ in what their stored values mean, so the voxels are floats with that meaning.
    bool isRescaled() const { return _isRescaled; }
    /// The slices' window of middling width, when the tags of the first file state another one or none.
    const std::optional<ImageRange>& window() const { return _window; }
    /// Voxel (0, 0, 0) reaches from there to (1, 1, 1). Of DICOM images this is the patient's coordinate system.
    const Tmat4& toWorld() const { return _toWorld; }
    /// What users should know of how the volume was put together.
    const std::string& notice() const { return _notice; }
    /// The part of the notice about damaged or locked files in a series' folder.
    const std::string& leftOut() const { return _leftOut; }
    bool isDicom() const { return _isDicom; }
    const std::string& firstFile() const { return _pair ? _pair->tagFile() : _slices.front().file; }
    /// Where the named file of a series lies among all slices of all time points; -1 when that is not one slice.
    int namedSlice() const { return _namedSlice; }
    /// Throws when the path leads to another file by now.
    void checkFirstFile() const { checkUnchanged(_slices.front()); }
    /// Null unless the volume is a TIFF file with a DICOM file of tags.
    ImagePair* pair() const { return _pair.get(); }

    /// Of the voxels of a slice, when finding the series has shown them.
    std::optional<ImageRange> knownRange(KXint64 z, KXint64 t) const;
    /// All channels of a slice, one after another.
    void readSlice(KXint64 z, KXint64 t, void* voxels);

private:
    void takeSeries(const std::string& folder, ImageFile* wanted, const Progress& progress);
    void takePair();
    void sortSlices();
    void arrange(std::vector<std::vector<ImageSlice>> places);
    void arrangeSegments(const std::vector<std::vector<ImageSlice>>& places);
    void findWindow(const std::optional<ImageRange>& stated);
    void placeSlices(const ImageTags& first);
    /// What a file without DICOM tags tells of its frames.
    void placeStack();
    void checkDistances();
    static void checkUnchanged(const ImageSlice& slice);
    void open(const ImageSlice& slice);
    void readRescaled(const ImageSlice& slice, float* voxels);

    std::unique_ptr<ImagePair> _pair;
    std::vector<ImageSlice> _slices;
    ImageVector _extent;
    int _storedType = 1;
    bool _isRescaled = false;
    std::optional<ImageRange> _window;
    Tmat4 _toWorld;
    std::string _notice;
    std::string _leftOut;
    int _namedSlice = -1;
    bool _isDicom = false;
    std::unique_ptr<ImageFile> _open;
};

} // namespace kx
