#pragma once

#include "kxBase.h"
#include "kxLUTData.h"
#include "kxMath.h"

namespace kx {

/// Leads a function through one row of a table. The function writes an entry's red, green, blue and alpha through
/// `out`, in the table's type, adds one to `pos` and advances, while `pos` is below `end`.
///
/// Channels that the table lacks are written beside it; red stands for luminance.
class KX_EXPORT LUTIterator
{
public:
    LUTIterator(LUTDataBase& data, int row, int layer);
    LUTIterator(const LUTIterator&) = delete;
    LUTIterator& operator=(const LUTIterator&) = delete;

    void advance()
    {
        for (int i = 0; i < 4; ++i) {
            out[i] = static_cast<char*>(out[i]) + _steps[i];
        }
    }

    int pos;
    const int end;
    const int row;
    const int layer;
    void* out[4];

private:
    int _steps[4] = {};
    alignas(16) char _missing[16];
};

/// A rule that gives voxel values their colours. Consumers have it rendered into tables of their own size and type.
class KX_EXPORT LUTFunction : public Base
{
    KX_CLASS(LUTFunction, Base)
public:
    LUTFunction() { changed(); }

    virtual bool isValid() const { return true; }
    virtual int getVisualType() const { return _visualType; }
    /// A relative function spreads over whatever range is asked for; an absolute one knows original values.
    virtual bool isRelative() const { return _isRelative; }
    virtual void setRelative(bool isRelative);
    virtual int getDimensionality() const { return _dimensionality; }
    virtual int getNativeMinIndex() const { return 0; }
    virtual int getNativeMaxIndex() const { return 255; }
    virtual int getHeight() const { return 1; }
    virtual int getDepth() const { return 1; }
    virtual double getNativeMinValue() const { return 0; }
    virtual double getNativeMaxValue() const { return 1; }

    /// Fill a table, the second for the original values lowest to highest. False when the function cannot.
    virtual bool render(LUTDataBase& data);
    virtual bool renderRescaled(LUTDataBase& data, double lowest, double highest);
    /// The voxel type that suits the function best.
    virtual int getRenderType() const { return 6; }

    /// A stamp that no other function has and that is another one after each change.
    unsigned getId() const { return _id; }
    void changed();

protected:
    /// Fill one row.
    virtual bool renderLUTNative(LUTDataBase& data, LUTIterator& iterator) = 0;
    virtual bool renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double lowest, double highest) = 0;

private:
    template <class Row> bool renderRows(LUTDataBase& data, Row row);

    int _visualType = LUTDataBase::RGBA;
    int _dimensionality = 1;
    bool _isRelative = false;
    unsigned _id = 0;
};

/// Colour and opacity that each rise or fall from a start to an end value within `width` around `center`.
class KX_EXPORT LUTFRampPair : public LUTFunction
{
    KX_CLASS(LUTFRampPair, LUTFunction)
public:
    template <class Value> struct Ramp
    {
        double center = 0.5;
        double width = 1;
        Value start{};
        Value end{};
    };

    LUTFRampPair();

    double getRGBCenter() const { return _rgb.center; }
    double getRGBWidth() const { return _rgb.width; }
    const Tvec3& getRGBStart() const { return _rgb.start; }
    const Tvec3& getRGBEnd() const { return _rgb.end; }
    double getAlphaCenter() const { return _alpha.center; }
    double getAlphaWidth() const { return _alpha.width; }
    double getAlphaStart() const { return _alpha.start; }
    double getAlphaEnd() const { return _alpha.end; }

    void setRGBCenter(double value) { set(_rgb.center, value); }
    void setRGBWidth(double value) { set(_rgb.width, value); }
    void setRGBStart(const Tvec3& value) { set(_rgb.start, value); }
    void setRGBEnd(const Tvec3& value) { set(_rgb.end, value); }
    void setAlphaCenter(double value) { set(_alpha.center, value); }
    void setAlphaWidth(double value) { set(_alpha.width, value); }
    void setAlphaStart(double value) { set(_alpha.start, value); }
    void setAlphaEnd(double value) { set(_alpha.end, value); }

protected:
    bool renderLUTNative(LUTDataBase& data, LUTIterator& iterator) override;
    bool renderLUTRescaled(LUTDataBase& data, LUTIterator& iterator, double lowest, double highest) override;

private:
    template <class T> void set(T& member, const T& value)
    {
        member = value;
        changed();
    }

    Ramp<Tvec3> _rgb;
    Ramp<double> _alpha;
};

} // namespace kx
