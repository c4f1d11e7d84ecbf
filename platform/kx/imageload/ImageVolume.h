#pragma once

#include "ImageFile.h"
#include "kxMath.h"
#include "kxSubImgBox.h"

#include <memory>

namespace kx {

/// An image file, or the files of a DICOM series as one volume: slices along z, and along t what was taken again.
class ImageVolume
{
public:
    /// The path of an image file, of any file of a series, or of the folder that holds one. Throws a
    /// std::runtime_error.
    explicit ImageVolume(const std::string& path);

    const ImageVector& extent() const { return _extent; }
    int voxelType() const { return _voxelType; }
    /// Voxel (0, 0, 0) reaches from there to (1, 1, 1). Of DICOM images this is the patient's coordinate system.
    const Tmat4& toWorld() const { return _toWorld; }
    /// What users should know of how the volume was put together.
    const std::string& notice() const { return _notice; }
    bool isDicom() const { return _isDicom; }
    const std::string& firstFile() const { return _slices.front().file; }

    /// All channels of a slice, one after another.
    void readSlice(KXint64 z, KXint64 t, void* voxels);

private:
    /// A frame of a file with what is needed to find its place.
    struct Slice
    {
        std::string file;
        int frame = 0;
        float instance = 0;
        std::vector<float> position, orientation;
        double height = 0; ///< along the series' normal
    };

    void takeFile(ImageFile& file);
    void takeSeries(const std::string& folder, const ImageFile* wanted);
    static void addSlices(const ImageFile& file, std::vector<Slice>& slices);
    void sortSlices();
    void placeSlices(const ImageFile& first);

    std::vector<Slice> _slices;
    ImageVector _extent;
    int _voxelType = 1;
    Tmat4 _toWorld;
    std::string _notice;
    bool _isDicom = false;
    std::unique_ptr<ImageFile> _open;
};

} // namespace kx
