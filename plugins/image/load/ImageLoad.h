#pragma once

#include "ImageVolume.h"
#include "kxBaseOp.h"

#include "TagwoodTree.h"

namespace kx {

/// Gives the image of a file, or the volume of a DICOM series, with its place in the world and its DICOM tags.
///
/// "filename" names a file, either one of a pair that slicefeeder wrote, one of a series, or the folder of a series;
/// setting it reads the file anew. A name with a variable, such as "$(NETWORK)/series", is read from "trueFilename",
/// which the definition's script fills. "status" says what was found or what is wrong. A long reading shows its
/// progress, and can be stopped, as a computation does. Of a file in a series "slice" and "timePoint" say where it
/// lies.
///
/// Voxels have the values that the files store, and the tags RescaleSlope and RescaleIntercept say what they mean.
/// Where one pair of these does not hold for all slices, the voxels are what they mean and there are no such tags.
class ImageLoad : public BaseOp
{
    KX_CLASS(ImageLoad, BaseOp)
public:
    ImageLoad();

protected:
    void handleNotification(Field* field) override;
    void activateAttachments() override;
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    struct Contents
    {
        std::string wholePath;
        std::unique_ptr<ImageVolume> volume; ///< null when there is no image
        boost::shared_ptr<const Tagwood::Tree> tags;
        double minValue = 0;
        double maxValue = 0;
        /// The voxels of a single slice, from the search for their range until somebody wants them.
        std::unique_ptr<char[]> voxels;
        std::string status;
    };

    /// The file that is wanted.
    std::string path() const;
    void update();
    Contents load(const std::string& path);
    Contents openVolume(const std::string& path);
    void readTags(Contents& contents);
    void findRange(Contents& contents, const std::string& path);
    void showProgress(const std::string& file, const char* work, double done);

    StringField* _filename;
    StringField* _trueFilename;
    StringField* _status;
    IntField* _slice;
    IntField* _timePoint;
    std::string _loadedName;
    Contents _contents;
};

} // namespace kx
