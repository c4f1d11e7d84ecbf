#pragma once

#include "ClassifierModule.h"

namespace kx {

/// Keeps the patient and takes away the table and the air around.
///
/// In each column of a slice the patient reaches from the first run of "upperMinDepth" voxels above
/// "upperMinVoxelValue", seen from the front, to the first run of "lowerMinDepth" above "lowerMinVoxelValue", seen from
/// the back. The front is where world y is smaller. No contour is ever drawn, as it would count as bone.
class FindContour2 : public ClassifierModule
{
    KX_CLASS(FindContour2, BaseOp)
public:
    FindContour2();

protected:
    void handleNotification(Field* changed) override;
    void calcOutImageProps(int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    short _outside = 0;
};

} // namespace kx
