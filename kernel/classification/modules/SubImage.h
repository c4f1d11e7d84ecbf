#pragma once

#include "ClassifierModule.h"

namespace kx {

/// The part of an image that start ("x") and size ("sx") give, on the axes whose flag ("modifyX") is on. It ends where
/// the image does, and stays in its place in the world.
class SubImage : public ClassifierModule
{
    KX_CLASS(SubImage, BaseOp)
public:
    SubImage();

protected:
    void handleNotification(Field* changed) override;
    void calcOutImageProps(int output) override;
    SubImgBox calcInSubImageBox(int input, const SubImgBox& outBox, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    ImageVector _start;
};

} // namespace kx
