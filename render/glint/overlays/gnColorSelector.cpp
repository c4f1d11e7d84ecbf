/*
 * Draws a colour hexagon, a rectangle in the chosen colour and a grid of colour fields, and turns
 * a point into a new choice. The grid is derived from _layout, so the setters and the assignment
 * rebuild it after changing the layout. Drawing and selection share the hexagon's corners and
 * hues, which keeps the picked colour close to the one shown.
 */
#include "gnColorSelector.h"

#include "gnGLState.h"
#include "gnTriangle2d.h"

namespace {

/// Clockwise from the top, and the first again.
constexpr float hexagonHues[7][3] = {{0, 1, 1}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}, {1, 0, 1}, {0, 0, 1}, {0, 1, 1}};

} // namespace

gnColorSelector& gnColorSelector::operator=(const gnColorSelector& other)
{
    _layout = other._layout;
    _color = other._color;
    createColorFields();
    return *this;
}

void gnColorSelector::setCFAreaSize(float x, float y)
{
    _layout.gridSize = {x, y};
    createColorFields();
}

void gnColorSelector::setColFieldsRoot(int levels)
{
    _layout.levels = levels;
    createColorFields();
}

void gnColorSelector::setNumCFPerRow(int columns)
{
    _layout.columns = columns;
    createColorFields();
}

void gnColorSelector::createColorFields()
{
    _fields = gn2DSelectorList();
    // In 64 bits, because the cube soon outgrows an int: 2000 levels would make 8,000,000,000
    // fields.
    const int64_t levels = _layout.levels;
    const int64_t count = levels * levels * levels;
    const int columns = std::max(_layout.columns, 1);
    const float width = _layout.gridSize.x() / columns;
    // Rows are rounded up: 27 fields in 5 columns need 6.
    const float height = _layout.gridSize.y() / ((count + columns - 1) / columns);
    // The index is read as a number in base levels, whose lowest digit is red. With 3 levels,
    // field 5 has the digits 2, 1 and 0, so red 1, green 0.5 and blue 0. A single level gives
    // black instead of dividing by 0.
    const auto intensity = [levels](int64_t digit) { return float(digit % levels) / std::max<int64_t>(levels - 1, 1); };
    for (int64_t i = 0; i < count; ++i) {
        const gnColor4f color(intensity(i), intensity(i / levels), intensity(i / levels / levels), 1);
        gn2DSelector* field = _fields.addSelector();
        field->setOnColor(color);
        field->setOffColor(color);
        field->setOutlineColor({0.3f, 0.3f, 0.3f, 1});
        field->setPos(_layout.gridOrigin.x() + i % columns * width, _layout.gridOrigin.y() + i / columns * height);
        field->setSize(0.9f * width, 0.9f * height);
    }
}

gnPoint2d gnColorSelector::hexagonCorner(int corner) const
{
    // Corner 6 is corner 0 again. Sine for x and cosine for y start at the top and go clockwise,
    // as hexagonHues does.
    const float angle = corner % 6 * 1.0471976f;
    return {
        _layout.center.x() + _layout.radius * std::sin(angle), _layout.center.y() + _layout.radius * std::cos(angle)};
}

void gnColorSelector::draw() const
{
    glBegin(GL_TRIANGLES);
    for (int sector = 0; sector < 6; ++sector) {
        for (int corner : {sector, sector + 1}) {
            glColor3fv(hexagonHues[corner]);
            glVertex2fv(hexagonCorner(corner).data());
        }
        glColor3f(1, 1, 1);
        glVertex2fv(_layout.center.data());
    }
    glEnd();

    const gnPoint2d& origin = _layout.fieldOrigin;
    glColor3fv(_color.data());
    gnDrawRectangle(
        GL_QUADS, origin.x(), origin.y(), origin.x() + _layout.fieldSize.x(), origin.y() + _layout.fieldSize.y());
    _fields.drawSelectors(false, nullptr);
}

bool gnColorSelector::evaluateSelection(float x, float y)
{
    const gnPoint2d point(x, y);
    const auto distanceTo = [&](const gnPoint2d& other) { return gnVector2d(point, other).length(); };
    // The circle round the hexagon decides: fields count only outside it, and a point between the
    // circle and an edge of the hexagon selects nothing.
    if (distanceTo(_layout.center) > _layout.radius) {
        const gn2DSelector* field = _fields.findSelectorAt(x, y, true);
        if (field) {
            _color = field->getOnColor();
        }
        return field;
    }
    for (int sector = 0; sector < 6; ++sector) {
        const gnPoint2d first = hexagonCorner(sector);
        const gnPoint2d second = hexagonCorner(sector + 1);
        if (!gnTriangle2d(first, second, _layout.center).isHitBy(point)) {
            continue;
        }
        // Squares of a unit vector add up to 1, so the weights do too and no channel leaves 0 to
        // 1. On the first corner the distances are 0, r and r, nearness before scaling is 1, 0.29
        // and 0.29, and the weights become about 0.85, 0.07 and 0.07.
        gnVector3d nearness(1, 1, 1);
        nearness -= gnVector3d(distanceTo(first), distanceTo(second), distanceTo(_layout.center)).norm();
        nearness.normalize();
        const gnVector3d weights = nearness.mult(nearness);
        for (int channel = 0; channel < 3; ++channel) {
            _color[channel] = weights.dot({hexagonHues[sector][channel], hexagonHues[sector + 1][channel], 1});
        }
        _color.a(1);
        return true;
    }
    return false;
}
