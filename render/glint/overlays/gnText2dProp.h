#pragma once

#include "GlintExport.h"
#include "gnOutputs.h"
#include "gnPoint.h"

#include <cstdint>
#include <optional>
#include <string>

/// Where the centre of a text lies: at the projection of the annotated box, or in the viewport.
enum GN_TEXT_2D_POSITIONS : int {
    GN_TEXT_2D_USER_RELATIVE = 1,
    GN_TEXT_2D_TOP_RIGHT,
    GN_TEXT_2D_TOP_LEFT,
    GN_TEXT_2D_BOTTOM_RIGHT,
    GN_TEXT_2D_BOTTOM_LEFT,
    GN_TEXT_2D_CENTER,
    GN_TEXT_2D_USER_ABSOLUTE,
    GN_TEXT_2D_VIEWPORT_TOP_RIGHT,
    GN_TEXT_2D_VIEWPORT_TOP_LEFT,
    GN_TEXT_2D_VIEWPORT_BOTTOM_RIGHT,
    GN_TEXT_2D_VIEWPORT_BOTTOM_LEFT,
    GN_TEXT_2D_VIEWPORT_CENTER
};

enum GN_TEXT_2D_ALIGNS : int { GN_TEXT_2D_ALIGN_LEFT = 1, GN_TEXT_2D_ALIGN_RIGHT, GN_TEXT_2D_ALIGN_CENTER };

/// One item of a gnText2d: lines of text with a background, a frame and a line to what they describe.
///
/// Colour words have red in the lowest byte. A setter that changes something marks the item dirty.
class GLINT_EXPORT gnText2dProp
{
public:
    gnText2dProp() = default;
    gnText2dProp(
        const char* text, GN_TEXT_2D_POSITIONS position, GN_TEXT_2D_ALIGNS alignment, float scaleX, float scaleY,
        uint32_t color, uint32_t backgroundColor, uint32_t boxColor, uint32_t lineColor);
    virtual ~gnText2dProp() = default;

    void reset() { *this = gnText2dProp(); }
    void init() { reset(); }
    virtual void markDirty(short dirty) { _dirty = dirty; }
    virtual short isDirty() const { return _dirty; }

    /// Copied; null for none.
    void setText(const char* text);
    const char* getText() const { return _text ? _text->c_str() : nullptr; }
    /// From 0, the smallest, to 3.
    void setFontNum(int number);
    int getFontNum() const { return _fontNumber; }
    void setPosition(GN_TEXT_2D_POSITIONS position) { gnChange(_position, position, _dirty); }
    GN_TEXT_2D_POSITIONS getPosition() const { return _position; }
    void setAlignment(GN_TEXT_2D_ALIGNS alignment) { gnChange(_alignment, alignment, _dirty); }
    GN_TEXT_2D_ALIGNS getAlignment() const { return _alignment; }

    void drawText(short on) { gnChange(_drawText, on, _dirty); }
    short drawText() const { return _drawText; }
    void drawBox(short on) { gnChange(_drawBox, on, _dirty); }
    short drawBox() const { return _drawBox; }
    void drawLine(short on) { gnChange(_drawLine, on, _dirty); }
    short drawLine() const { return _drawLine; }
    void drawBackground(short on) { gnChange(_drawBackground, on, _dirty); }
    short drawBackground() const { return _drawBackground; }
    void alwaysFront(short on) { gnChange(_alwaysFront, on, _dirty); }
    short alwaysFront() const { return _alwaysFront; }

    void setColor(uint32_t word) { gnChange(_color, word, _dirty); }
    void setColor(float r, float g, float b, float a) { setColor(convert(r, g, b, a)); }
    uint32_t getColor() const { return _color; }
    void getColor(float* r, float* g, float* b, float* a) const { convert(_color, r, g, b, a); }

    void setBoxColor(uint32_t word) { gnChange(_boxColor, word, _dirty); }
    void setBoxColor(float r, float g, float b, float a) { setBoxColor(convert(r, g, b, a)); }
    uint32_t getBoxColor() const { return _boxColor; }
    void getBoxColor(float* r, float* g, float* b, float* a) const { convert(_boxColor, r, g, b, a); }

    void setBackgroundColor(uint32_t word) { gnChange(_backgroundColor, word, _dirty); }
    void setBackgroundColor(float r, float g, float b, float a) { setBackgroundColor(convert(r, g, b, a)); }
    uint32_t getBackgroundColor() const { return _backgroundColor; }
    void getBackgroundColor(float* r, float* g, float* b, float* a) const { convert(_backgroundColor, r, g, b, a); }

    void setLineColor(uint32_t word) { gnChange(_lineColor, word, _dirty); }
    void setLineColor(float r, float g, float b, float a) { setLineColor(convert(r, g, b, a)); }
    uint32_t getLineColor() const { return _lineColor; }
    void getLineColor(float* r, float* g, float* b, float* a) const { convert(_lineColor, r, g, b, a); }

    /// An offset in half extents of the box, or with GN_TEXT_2D_USER_ABSOLUTE device coordinates.
    void setUserPos(float x, float y) { gnChange(_userPos, {x, y}, _dirty); }
    void setUserPosX(float x) { setUserPos(x, getUserPosY()); }
    void setUserPosY(float y) { setUserPos(getUserPosX(), y); }
    void getUserPos(float* x, float* y) const { gnStoreEach({x, y}, _userPos); }
    float getUserPosX() const { return _userPos.x(); }
    float getUserPosY() const { return _userPos.y(); }

    /// y is further space between lines, as a fraction of their height; x has no effect.
    void setCRShift(float x, float y) { gnChange(_crShift, {x, y}, _dirty); }
    void setCRShiftX(float x) { setCRShift(x, getCRShiftY()); }
    void setCRShiftY(float y) { setCRShift(getCRShiftX(), y); }
    void getCRShift(float* x, float* y) const { gnStoreEach({x, y}, _crShift); }
    float getCRShiftX() const { return _crShift.x(); }
    float getCRShiftY() const { return _crShift.y(); }

    /// Factors on the half extents of the box, for the positions at its corners.
    void setScale(float x, float y) { gnChange(_scale, {x, y}, _dirty); }
    void setScaleX(float x) { setScale(x, getScaleY()); }
    void setScaleY(float y) { setScale(getScaleX(), y); }
    void getScale(float* x, float* y) const { gnStoreEach({x, y}, _scale); }
    float getScaleX() const { return _scale.x(); }
    float getScaleY() const { return _scale.y(); }

    /// Space on each side of the text, in characters and lines.
    void setBorderExt(float x, float y) { gnChange(_borderExt, {x, y}, _dirty); }
    void setBorderExtX(float x) { setBorderExt(x, getBorderExtY()); }
    void setBorderExtY(float y) { setBorderExt(getBorderExtX(), y); }
    void getBorderExt(float* x, float* y) const { gnStoreEach({x, y}, _borderExt); }
    float getBorderExtX() const { return _borderExt.x(); }
    float getBorderExtY() const { return _borderExt.y(); }

    static uint32_t convert(float r, float g, float b, float a);
    /// Divides the bytes by 256.
    static void convert(uint32_t word, float* r, float* g, float* b, float* a);

    /// Draws for a box with this centre and these half extents in device coordinates. Both matrices are the identity.
    void draw(float cx, float cy, float cz, float hx, float hy, float hz);

private:
    struct Block;

    gnPoint2d anchor(float cx, float cy, float hx, float hy) const;
    Block layOut(const gnPoint2d& wantedCenter) const;
    void drawDecoration(const Block& block, const gnPoint2d& target) const;
    void drawLines(const Block& block) const;

    short _dirty = 1;
    short _drawText = 1;
    short _drawBox = 1;
    short _drawLine = 1;
    short _drawBackground = 1;
    short _alwaysFront = 1;
    int _fontNumber = 1;
    std::optional<std::string> _text;
    uint32_t _color = 0xffffff80;
    uint32_t _backgroundColor = 0x44444444;
    uint32_t _boxColor = 0x80808080;
    uint32_t _lineColor = 0x80808080;
    gnPoint2d _crShift;
    gnPoint2d _scale{1, 1};
    gnPoint2d _userPos;
    gnPoint2d _borderExt;
    GN_TEXT_2D_POSITIONS _position = GN_TEXT_2D_CENTER;
    GN_TEXT_2D_ALIGNS _alignment = GN_TEXT_2D_ALIGN_LEFT;
};
