#pragma once

#include "kxBaseOp.h"

namespace kx {

/// Makes one image of another, a new one whenever a field changes.
class ImageFilter : public BaseOp
{
protected:
    ImageFilter();
    void handleNotification(Field* field) override;
    void activateAttachments() override;
    /// Gives a large picture several pages, so that all processors work on it.
    void calcOutImageProps(int output) override;
};

/// The values around "center" as shades from 0 to 255; those further away than half of "width" are black or white.
class ImageWindow : public ImageFilter
{
    KX_CLASS(ImageWindow, BaseOp)
public:
    ImageWindow();

protected:
    void calcOutImageProps(int output) override;
    void calcInSubImageProps(int input, SubImg* inProps, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    DoubleField* _center;
    DoubleField* _width;
    int _inputType = 0;
};

/// 1 where a value lies from "lower" to "upper", else 0.
class ImageThreshold : public ImageFilter
{
    KX_CLASS(ImageThreshold, BaseOp)
public:
    ImageThreshold();

protected:
    void calcOutImageProps(int output) override;
    void calcInSubImageProps(int input, SubImg* inProps, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    DoubleField* _lower;
    DoubleField* _upper;
    int _inputType = 0;
};

/// Each slice without its noise: a Gaussian mean of the neighbours, "sigma" voxels wide.
class ImageSmooth : public ImageFilter
{
    KX_CLASS(ImageSmooth, BaseOp)
public:
    ImageSmooth();

protected:
    void calcOutImageProps(int output) override;
    SubImgBox calcInSubImageBox(int input, const SubImgBox& outBox, int output) override;
    void calcOutSubImage(SubImg* out, int output, SubImg* in) override;

private:
    DoubleField* _sigma;
    std::vector<float> _weights; ///< from the middle outwards
    ImageVector _extent;
};

} // namespace kx
