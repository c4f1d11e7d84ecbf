#pragma once

#include "ImageVolume.h"
#include "kxBaseOp.h"

#include "TagwoodTree.h"

namespace kx {

/// Gives the image of a file, or the volume of a DICOM series, with its place in the world and its DICOM tags.
///
/// "filename" names a file, one of a series, or the folder of a series; setting it reads the file anew. "status" says
/// what was found or what is wrong.
class ImageLoad : public BaseOp
{
    KX_CLASS(ImageLoad, BaseOp)
public:
    ImageLoad();

protected:
    void handleNotification(Field* field) override;
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    std::string load(const std::string& path);
    void findRange();

    StringField* _filename;
    StringField* _status;
    std::unique_ptr<ImageVolume> _volume;
    boost::shared_ptr<const Tagwood::Tree> _tags;
    double _minValue = 0;
    double _maxValue = 0;
};

} // namespace kx
