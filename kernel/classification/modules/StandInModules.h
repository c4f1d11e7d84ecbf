#pragma once

#include "kxBaseOp.h"

namespace kx {

struct StandInType;

/// A module whose calculation is not part of Orvane. It has its fields, its images are invalid, its results stay empty.
class StandIn : public BaseOp
{
public:
    explicit StandIn(const char* type);

protected:
    void calcOutImageProps(int output) override;

private:
    explicit StandIn(const StandInType& type);
};

/// Serves slices of signed 16-bit voxels that belong to somebody else as an image.
///
/// "volSlicesPtr" points to `dimZ` slice pointers; touching "update" says that they hold another volume. Both the
/// pointers and the slices must stay until the next update or the end of the module.
class VolSlicesToKX : public BaseOp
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
