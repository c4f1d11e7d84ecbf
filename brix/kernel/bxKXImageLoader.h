#pragma once

#include "bxImageLoader.h"
#include "kxBaseOp.h"
#include "kxHost.h"

namespace kx {

/// Hands the image at a module's input 0 to the octree builder, as unsigned values from 0 in one or two bytes.
/// Colours keep their values.
///
/// It lives for one build, during which the host and the listeners of the progress field run. When they stop the
/// build, or change or take away the image, no further box is loaded.
class bxKXImageLoader : public bxImageLoader
{
public:
    /// The progress field may be null.
    bxKXImageLoader(BaseOp& module, ProgressField* progress);
    ~bxKXImageLoader() override;
    bxKXImageLoader(const bxKXImageLoader&) = delete;

    /// Images with several channels have one byte anyway.
    void setForce8Bit(bool on) { _force8Bit = on; }

    bool loadBox(int x, int y, int z, int sizeX, int sizeY, int sizeZ, int t, int u, void* buffer) override;
    bool getImageAttributes(ImageAttributes& attributes) override;
    /// Tells the program's messages why the build has failed, and returns that. Its builder may know, or this object.
    std::string reportFailure(const std::string& buildersFault) const;

private:
    bool hasSameImage() const { return _image && _module.getInImg(0) == _image; }

    BaseOp& _module;
    ProgressField* _progress;
    ImageAttributes _attributes;
    bool _force8Bit = false;
    std::string _fault;
    /// The one that the attributes describe; null once the input has been notified.
    const PagedImg* _image = nullptr;
    /// A module that is handling a field doesn't hear of its input, but a sensor does.
    FieldSensor _inputSensor;
    /// All slices are one request, or the host would never be let in.
    Host::Request _request{true};
};

} // namespace kx
