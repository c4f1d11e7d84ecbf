#pragma once

#include "ClassifierModule.h"

namespace kx {

/// Serves slices of signed 16-bit voxels that belong to somebody else as an image.
///
/// "volSlicesPtr" points to `dimZ` slice pointers; touching "update" says that they hold another volume. Both the
/// pointers and the slices must stay until the next update or the end of the module.
class VolSlicesToKX : public ClassifierModule
{
    KX_CLASS(VolSlicesToKX, BaseOp)
public:
    VolSlicesToKX();

protected:
    void handleNotification(Field* field) override;
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    IntField* _dims[3];
    PointerField* _slices;
    MatrixField* _worldMatrix;
    NotifyField* _update;
};

} // namespace kx
