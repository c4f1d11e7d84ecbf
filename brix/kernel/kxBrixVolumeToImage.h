#pragma once

#include "bxVolumeDataInterface.h"
#include "kxBaseOp.h"
#include "kxBrixOutput.h"

namespace kx {

/// Gives one level of the volume at "inVolume" as an image, and its histogram as a curve on "outHistogram".
///
/// The level lies "nodeHeight" halvings above the full resolution. The image has the values of the volume's source,
/// or the four bytes of each gradient side by side along x.
class BrixVolumeToImage : public BaseOp
{
    KX_CLASS(BrixVolumeToImage, BaseOp)
public:
    explicit BrixVolumeToImage(int numInputs = 0, int numOutputs = 1);

protected:
    void handleNotification(Field* field) override;
    void activateAttachments() override;
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;
    /// Tells the readers of all outputs that the images are new ones.
    virtual void touchImageFields();

    void updateHistogram();
    /// Whether that changed "nodeHeight".
    bool autoAdjustNodeHeight();

    bool showsGradients() const { return _showsGradients; }
    /// Fills memory with a box of the level's voxels, x fastest, each of so many bytes. After a failure it is zeros.
    void readBox(const SubImgBox& box, void* voxels, int voxelSize);

private:
    void takeVolume();
    void renewImages();
    /// For each volume the first failure.
    void reportOnce(const std::string& failure);

    BoolField* _isValid;
    IntField* _maxDepth;
    IntField* _nodeHeight;
    BoolField* _automaticNodeHeight;
    IntField* _limit;
    BrixOutput _outHistogram;
    BaseField* _inVolume;
    EnumField* _outputImageType;

    // What the outputs show. It changes only together with their properties, whatever the fields hold meanwhile.
    bxVolumeDataInterface _volume;
    int _height = 0;
    bool _showsGradients = false;
    bool _hasReportedFailure = false;
};

} // namespace kx
