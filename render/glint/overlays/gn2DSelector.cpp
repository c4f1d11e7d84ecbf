/*
 * Holds the position of a selector inside its limit area, tests points against its rectangle and
 * draws it with immediate OpenGL calls. Position changes go through setPos, and both it and
 * setLimitArea end in limit, so the stored position follows the area at once. Hit test, distance
 * and drawing all start from lowerLeft, which keeps what is drawn and what reacts to a point in
 * the same place whether or not the selector is centred.
 */
#include "gn2DSelector.h"

#include "gnAllocate.h"
#include "gnFontRaster.h"
#include "gnGLState.h"
#include "gnOutputs.h"

void gn2DSelector::setPos(float x, float y)
{
    _position = {x, y};
    limit();
}

// In an area from 10 to 30, u = 0.25 gives 15. Values outside 0 to 1 are allowed and end at the
// border, because setPos limits them.
void gn2DSelector::setNormalizedPos(float u, float v)
{
    float minX, maxX, minY, maxY;
    getLimitArea(&minX, &maxX, &minY, &maxY);
    // The width of the default area is too large for a float.
    setPos(float(minX + (double(maxX) - minX) * u), float(minY + (double(maxY) - minY) * v));
}

// Divides by the extent of the area, so the minimum and maximum must differ on both axes for a
// meaningful result.
void gn2DSelector::getNormalizedPos(float& u, float& v) const
{
    float minX, maxX, minY, maxY;
    getLimitArea(&minX, &maxX, &minY, &maxY);
    u = float((double(_position.x()) - minX) / (double(maxX) - minX));
    v = float((double(_position.y()) - minY) / (double(maxY) - minY));
}

void gn2DSelector::setLimitArea(float minX, float maxX, float minY, float maxY)
{
    _least = {minX, minY};
    _most = {maxX, maxY};
    // The position may lie outside the new area, so it is moved in right away.
    limit();
}

void gn2DSelector::getLimitArea(float* minX, float* maxX, float* minY, float* maxY) const
{
    gnStoreEach({minX, minY}, _least);
    gnStoreEach({maxX, maxY}, _most);
}

void gn2DSelector::limit()
{
    for (int axis = 0; axis < 2; ++axis) {
        // In this order what is not a number ends at the minimum.
        _position[axis] = std::min(std::max(_least[axis], _position[axis]), _most[axis]);
    }
}

void gn2DSelector::setAnnotation(const char* text)
{
    gnAllocateOrExit("Error in gn2DSelector:: Not enough memory.", [&] {
        _annotation = text ? std::optional<std::string>(text) : std::nullopt;
    });
}

void gn2DSelector::setAnnotationPos(PosMode mode, float x, float y)
{
    _annotationMode = mode;
    _pixelSize = {x < 0 ? _pixelSize.x() : x, y < 0 ? _pixelSize.y() : y};
}

gn2DSelector::PosMode gn2DSelector::getAnnotationPos(float* x, float* y) const
{
    gnStoreEach({x, y}, _pixelSize);
    return _annotationMode;
}

gnPoint2d gn2DSelector::lowerLeft() const
{
    // With the default size of 9, a centred selector at 10 reaches from 5.5 to 14.5; otherwise it
    // reaches from 10 to 19.
    return _isCentered ? gnPoint2d(_position.x() - _size.x() / 2, _position.y() - _size.y() / 2) : _position;
}

bool gn2DSelector::isHitBy(float x, float y) const
{
    const gnPoint2d corner = lowerLeft();
    return corner.x() < x && x < corner.x() + _size.x() && corner.y() < y && y < corner.y() + _size.y();
}

float gn2DSelector::dist(float x, float y) const
{
    const gnPoint2d corner = lowerLeft();
    return std::hypot(corner.x() + _size.x() / 2 - x, corner.y() + _size.y() / 2 - y);
}

// Later parts cover earlier ones: the background must come first, and the outline last so that
// text and pictogram don't hide it.
void gn2DSelector::draw() const
{
    const gnPoint2d corner = lowerLeft();
    const auto drawBox = [&](GLenum primitive, const gnColor4f& color) {
        glColor4fv(color.data());
        gnDrawRectangle(primitive, corner.x(), corner.y(), corner.x() + _size.x(), corner.y() + _size.y());
    };
    if (_hasBackground) {
        drawBox(GL_QUADS, _isActive ? _onColor : _offColor);
    }
    if (_annotation) {
        drawAnnotation();
    }
    if (_markerType != NO_MARKER) {
        drawPictogram();
    }
    if (_isOutlined) {
        glLineWidth(1);
        drawBox(GL_LINE_LOOP, _outlineColor);
    }
}

void gn2DSelector::drawQuad(float x, float y) const
{
    // Sets no colour; the rectangle takes whichever one is current in OpenGL.
    gnDrawRectangle(GL_QUADS, x, y, x + 0.1f * _size.x(), y + 0.1f * _size.y());
}

void gn2DSelector::drawAnnotation() const
{
    const float width = gnFontRaster::getSizeX(3, getAnnotation()) * _pixelSize.x();
    const float height = gnFontRaster::getSizeY(3, getAnnotation()) * _pixelSize.y();
    // Offsets count from the lower left corner, and this start value serves RIGHT. A text 20 wide
    // above a box of 9 starts at (9 - 20) / 2 = -5.5, which centres it.
    gnPoint2d offset(_size.x(), _size.y() / 2);
    if (_annotationMode == LEFT) {
        offset.x(-width);
    } else if (_annotationMode == ABOVE || _annotationMode == BELOW) {
        offset = {(_size.x() - width) / 2, _annotationMode == ABOVE ? _size.y() + height : -height};
    }
    glColor4fv(_annotationColor.data());
    gnFontRaster::printLabel(lowerLeft().x() + offset.x(), lowerLeft().y() + offset.y(), getAnnotation());
}
