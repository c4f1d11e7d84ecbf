#pragma once

#include "GlintExport.h"
#include "gnColor4f.h"

#include <cfloat>
#include <optional>
#include <string>

/// A small rectangle of a flat overlay that serves as a button or as a point to drag: a background, a pictogram,
/// an outline and an annotation. It lies in the caller's drawing coordinates and never leaves its limit area.
class GLINT_EXPORT gn2DSelector
{
public:
    /// The pictograms. Those named TO_ begin with an arrow head.
    enum MTYPE : int {
        NO_MARKER,
        CHECK_MARK,
        TRIANGLE_LEFT,
        TRIANGLE_RIGHT,
        TRIANGLE_UP,
        TRIANGLE_DOWN,
        DOT,
        INVERSION,
        HALF_DISC,
        COGWHEEL,
        LETTERS_CLR,
        LETTERS_MAX,
        LETTERS_MIN,
        CROSS,
        EQUALS,
        PAUSE,
        TO_RGB,
        TO_GREY,
        TO_ALPHA,
        TO_RED,
        TO_GREEN,
        TO_BLUE
    };
    enum PosMode : int { LEFT, RIGHT, ABOVE, BELOW };

    virtual ~gn2DSelector() = default;

    /// Chooses between the on and the off colour.
    void enable(bool on) { _isActive = on; }
    void toggle() { _isActive = !_isActive; }
    bool isActive() const { return _isActive; }
    void outline(bool on) { _isOutlined = on; }
    bool isOutlined() const { return _isOutlined; }
    void background(bool on) { _hasBackground = on; }
    bool isBackground() const { return _hasBackground; }
    /// Whether the position is the centre or the lower left corner.
    void center(bool on) { _isCentered = on; }
    bool isCentered() const { return _isCentered; }
    /// A list's searches pass over selectors that are not editable.
    void editable(bool on) { _isEditable = on; }
    bool isEditable() const { return _isEditable; }
    void setMarkerType(MTYPE type) { _markerType = type; }
    MTYPE getMarkerType() const { return _markerType; }

    void setPos(float x, float y);
    void setPosX(float x) { setPos(x, getPosY()); }
    void setPosY(float y) { setPos(getPosX(), y); }
    void getPos(float& x, float& y) const { _position.get(x, y); }
    float getPosX() const { return _position.x(); }
    float getPosY() const { return _position.y(); }
    /// 0 to 1 across the limit area.
    void setNormalizedPos(float u, float v);
    void getNormalizedPos(float& u, float& v) const;

    void setSize(float x, float y) { _size = {x, y}; }
    void setSizeX(float x) { _size.x(x); }
    void setSizeY(float y) { _size.y(y); }
    float getSizeX() const { return _size.x(); }
    float getSizeY() const { return _size.y(); }

    virtual void setLimitArea(float minX, float maxX, float minY, float maxY);
    virtual void getLimitArea(float* minX, float* maxX, float* minY, float* maxY) const;
    /// Moves the position into the limit area.
    void limit();

    void setOnColor(const gnColor4f& color) { _onColor = color; }
    void setOffColor(const gnColor4f& color) { _offColor = color; }
    void setMarkerColor(const gnColor4f& color) { _markerColor = color; }
    void setOutlineColor(const gnColor4f& color) { _outlineColor = color; }
    void setAnnotationColor(const gnColor4f& color) { _annotationColor = color; }
    const gnColor4f& getOnColor() const { return _onColor; }
    const gnColor4f& getOffColor() const { return _offColor; }
    const gnColor4f& getMarkerColor() const { return _markerColor; }
    const gnColor4f& getOutlineColor() const { return _outlineColor; }
    const gnColor4f& getAnnotationColor() const { return _annotationColor; }

    /// Copied; null for none.
    void setAnnotation(const char* text);
    const char* getAnnotation() const { return _annotation ? _annotation->c_str() : nullptr; }
    /// x and y are the size of a pixel in drawing coordinates; a negative one keeps the former value.
    void setAnnotationPos(PosMode mode, float x, float y);
    PosMode getAnnotationPos(float* x, float* y) const;

    /// The border does not count.
    bool isHitBy(float x, float y) const;
    /// From the centre.
    float dist(float x, float y) const;

    /// An unknown marker type aborts the process.
    virtual void draw() const;
    /// A filled rectangle of a tenth of the size, from this corner.
    void drawQuad(float x, float y) const;

private:
    gnPoint2d lowerLeft() const;
    void drawAnnotation() const;
    void drawPictogram() const;

    gnPoint2d _position;
    gnPoint2d _size{9, 9};
    gnPoint2d _least{-FLT_MAX, -FLT_MAX};
    gnPoint2d _most{FLT_MAX, FLT_MAX};
    bool _isActive = true;
    bool _isCentered = false;
    bool _isOutlined = true;
    bool _hasBackground = true;
    bool _isEditable = true;
    MTYPE _markerType = NO_MARKER;
    std::optional<std::string> _annotation;
    PosMode _annotationMode = RIGHT;
    gnPoint2d _pixelSize{1, 1};
    gnColor4f _onColor{0.8f, 0.8f, 0.8f, 1};
    gnColor4f _offColor{0.3f, 0.3f, 0.3f, 1};
    gnColor4f _markerColor{1, 0.15f, 0.15f, 1};
    gnColor4f _outlineColor{0.15f, 0.15f, 0.15f, 1};
    gnColor4f _annotationColor{0.8f, 0.8f, 0.8f, 1};
};
