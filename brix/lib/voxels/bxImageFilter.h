#pragma once

#include "bxImage.h"

/// Changes every value of an image by itself, on the caller's thread. Formats that it doesn't know stay as they are.
class BRIXLIB_EXPORT bxImageFilter : public bxReferenceCounted
{
public:
    static int getNumInstances();

    bxImageFilter();
    bxImageFilter(const bxImageFilter&) = delete;
    ~bxImageFilter() override;

    /// False, with nothing written, for images of different or unknown formats.
    virtual bool apply(const bxImage& source, bxImage& destination) = 0;
    virtual void apply(bxImage& image) = 0;
};

/// Multiplies and rounds; results stop at the ends of the type. For the three known layouts.
class BRIXLIB_EXPORT bxScaleFilter : public bxImageFilter
{
public:
    bool apply(const bxImage& source, bxImage& destination) override;
    void apply(bxImage& image) override { apply(image, image); }
    virtual void setScale(float scale) { _scale = scale; }

private:
    float _scale = 1;
};

/// For one channel of one or two bytes.
class BRIXLIB_EXPORT bxClampFilter : public bxImageFilter
{
public:
    /// A negative bound becomes, for good, that end of the first image's declared range.
    bxClampFilter(int lower, int upper) : _lower(lower), _upper(upper) {}

    bool apply(const bxImage& source, bxImage& destination) override;
    void apply(bxImage& image) override { apply(image, image); }

private:
    int _lower;
    int _upper;
};
