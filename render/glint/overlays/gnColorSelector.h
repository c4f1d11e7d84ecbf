#pragma once

#include "gn2DSelectorList.h"

/// A colour picker for a flat overlay: a hexagon of hues around white, a field that shows the chosen colour, and a
/// grid of fixed colours.
class GLINT_EXPORT gnColorSelector
{
public:
    gnColorSelector() { createColorFields(); }
    gnColorSelector(const gnColorSelector& other) { *this = other; }
    gnColorSelector& operator=(const gnColorSelector& other);
    virtual ~gnColorSelector() = default;

    void setColor(const gnColor4f& color) { _color = color; }
    const gnColor4f& getColor() const { return _color; }

    // The hexagon
    void setCenter(float x, float y) { _layout.center = {x, y}; }
    void setCenterX(float x) { _layout.center.x(x); }
    void setCenterY(float y) { _layout.center.y(y); }
    void getCenter(float& x, float& y) const { _layout.center.get(x, y); }
    float getCenterX() const { return _layout.center.x(); }
    float getCenterY() const { return _layout.center.y(); }
    void setRadius(float radius) { _layout.radius = radius; }
    float getRadius() const { return _layout.radius; }

    // The field of the chosen colour
    void setFieldOrig(float x, float y) { _layout.fieldOrigin = {x, y}; }
    void getFieldOrig(float& x, float& y) const { _layout.fieldOrigin.get(x, y); }
    void setFieldSize(float x, float y) { _layout.fieldSize = {x, y}; }
    void getFieldSize(float& x, float& y) const { _layout.fieldSize.get(x, y); }

    // The grid
    /// Takes effect with createColorFields, which the grid's other setters call.
    void setCFAreaOrig(float x, float y) { _layout.gridOrigin = {x, y}; }
    void getCFAreaOrig(float& x, float& y) const { _layout.gridOrigin.get(x, y); }
    void setCFAreaSize(float x, float y);
    void getCFAreaSize(float& x, float& y) const { _layout.gridSize.get(x, y); }
    /// The number of levels of red, of green and of blue.
    void setColFieldsRoot(int levels);
    int getColFieldsRoot() const { return _layout.levels; }
    void setNumCFPerRow(int columns);
    int getNumCFPerRow() const { return _layout.columns; }
    void createColorFields();

    void draw() const;
    /// Chooses the colour at a point; false if there is none.
    bool evaluateSelection(float x, float y);

private:
    struct Layout
    {
        gnPoint2d center{0.5f, 0.5f};
        float radius = 0.25f;
        gnPoint2d fieldOrigin{0.25f, -0.025f};
        gnPoint2d fieldSize{0.25f, 0.25f};
        gnPoint2d gridOrigin;
        gnPoint2d gridSize{0.2f, 1};
        int levels = 4;
        int columns = 4;
    };

    gnPoint2d hexagonCorner(int corner) const;

    Layout _layout;
    gnColor4f _color{1, 1, 1, 1};
    gn2DSelectorList _fields;
};
