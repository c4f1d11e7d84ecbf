#pragma once

#include "ClassifierModule.h"
#include "kxHost.h"

namespace kx {

/// The value that marks a voxel as outside the patient: the image's minimum as a CT value.
short outsideValueOf(const ImageProperties& image);

/// One pass over slices of a module's first input, as CT values.
///
/// A pass needs each slice once, so the classifier's modules before it keep no page of it: a volume goes through in
/// the memory of a few slices.
class SliceReader
{
public:
    explicit SliceReader(BaseOp& module);

    /// Without a valid image nothing else may be called.
    bool isValid() const { return _isValid; }
    const MedicalImageProperties& getImage() const { return _image; }
    /// In millimetres.
    double getVoxelSize(int axis) const { return _voxelSize[axis]; }
    /// The largest step up to `most` voxels that is no longer than `millimetres`; at least 1.
    int stepAlong(int axis, double millimetres, int most) const;

    /// Gives an error code, also when the user stops the pass or the image has become another one.
    int read(KXint64 z);
    const short* row(KXint64 y) const { return _voxels.data() + y * _image.getImgExt().x; }

private:
    bool isSameImage() const;

    BaseOp& _module;
    Host::Request _request{true};
    bool _isValid = false;
    MedicalImageProperties _image;
    double _voxelSize[3] = {};
    const OutputConnector* _source = nullptr;
    unsigned _announcements = 0;
    std::vector<short> _voxels;
};

} // namespace kx
