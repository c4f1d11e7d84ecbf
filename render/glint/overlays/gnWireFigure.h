#pragma once

#include "GlintExport.h"

#include <array>
#include <cstdint>

/// Lines that span an axis-aligned box, drawn in the current transformation and line state.
class GLINT_EXPORT gnWireFigure
{
public:
    gnWireFigure() = default;
    gnWireFigure(float x1, float x2, float y1, float y2, float z1, float z2) : _extends{x1, x2, y1, y2, z1, z2} {}
    virtual ~gnWireFigure() = default;

    virtual void markDirty(short dirty) { _dirty = dirty; }
    virtual short isDirty() const { return _dirty; }
    virtual void setVisibility(short visible);
    virtual unsigned short getVisibility() const { return _visibility; }
    virtual void setExtends(float x1, float x2, float y1, float y2, float z1, float z2);
    virtual void getExtends(float* x1, float* x2, float* y1, float* y2, float* z1, float* z2) const;

    /// A packed word, red lowest. A hidden figure leaves the current colour alone.
    virtual void draw(uint32_t color);
    virtual void draw(float r, float g, float b, float a);
    virtual void draw();

protected:
    /// x1, x2, y1, y2, z1, z2
    using Extends = std::array<float, 6>;

    virtual void drawLines(const Extends& extends) const = 0;

private:
    short _dirty = 1;
    short _visibility = 1;
    Extends _extends{-1, 1, -1, 1, -1, 1};
};
