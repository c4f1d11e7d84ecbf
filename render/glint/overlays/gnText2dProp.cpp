/*
 * Lays out and draws one text item in device coordinates, in which the viewport spans -1 to 1.
 * Drawing finds the wanted centre for the item's position, measures the lines in pixels converted
 * to device units, and shifts the block into the viewport. Background, connecting line, frame and
 * text then follow in this order, each with its own switch. The layout is made anew for each
 * drawing, so a resized viewport needs no call to a setter.
 */
#include "gnText2dProp.h"

#include "gnAllocate.h"
#include "gnFontRaster.h"
#include "gnGLState.h"

#include <vector>

/// The lines and their place, in device coordinates.
struct gnText2dProp::Block
{
    std::vector<std::string> lines;
    int font = 0;
    // The size of one pixel in device coordinates.
    gnPoint2d pixel;
    float characterWidth = 0;
    // The distance from one baseline to the next, with the further space from _crShift.
    float pitch = 0;
    /// Without the pixel on each side that the frame adds.
    gnPoint2d size;
    gnPoint2d center;

    // Half the outer extent, with the frame's pixel.
    float halfFrame(int axis) const { return size[axis] / 2 + pixel[axis]; }
};

namespace {

std::vector<std::string> printableLines(const std::string& text)
{
    std::vector<std::string> lines;
    // The <= yields a last empty line for an empty text and after a final line break: "a\n" gives
    // "a" and "".
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        lines.push_back(gnFontRaster::toPrintable(text.substr(start, end - start).c_str()));
        start = end + 1;
    }
    return lines;
}

void disableClipPlanes()
{
    // Enabled clip planes also cut raster positions, and would drop text along with the scene's
    // geometry. The caller's attribute guard restores them.
    GLint count = 0;
    glGetIntegerv(GL_MAX_CLIP_PLANES, &count);
    for (int i = 0; i < count; ++i) {
        glDisable(GL_CLIP_PLANE0 + i);
    }
}

} // namespace

gnText2dProp::gnText2dProp(
    const char* text, GN_TEXT_2D_POSITIONS position, GN_TEXT_2D_ALIGNS alignment, float scaleX, float scaleY,
    uint32_t color, uint32_t backgroundColor, uint32_t boxColor, uint32_t lineColor)
    : _color(color), _backgroundColor(backgroundColor), _boxColor(boxColor), _lineColor(lineColor),
      _scale(scaleX, scaleY), _position(position), _alignment(alignment)
{
    setText(text);
}

void gnText2dProp::setText(const char* text)
{
    gnAllocateOrExit("gnText2dProp::setText: Not enough memory.", [&] {
        // An empty string still counts as a text of one empty line and gets its frame; null leaves
        // nothing to draw.
        gnChange(_text, text ? std::optional<std::string>(text) : std::nullopt, _dirty);
    });
}

void gnText2dProp::setFontNum(int number)
{
    if (number > 3) {
        std::fputs(
            "Warning in gnText2dProp:setFontNum: Font number out of range.\nUsing maximum font number.\n", stderr);
    }
    gnChange(_fontNumber, std::min(number, 3), _dirty);
}

uint32_t gnText2dProp::convert(float r, float g, float b, float a)
{
    // The factor just below 256 gives the bytes nearly equal shares and keeps 1 from spilling into
    // the next channel: 0.5 gives 127 and 1 gives 255. Negative values and NaN fail the comparison
    // and give 0.
    const auto byte = [](float value) { return value > 0 ? uint32_t(std::min(value, 1.0f) * 255.9999f) : 0; };
    return byte(r) | byte(g) << 8 | byte(b) << 16 | byte(a) << 24;
}

void gnText2dProp::convert(uint32_t word, float* r, float* g, float* b, float* a)
{
    for (float* channel : {r, g, b, a}) {
        gnStore(channel, float(word & 0xff) / 256);
        word >>= 8;
    }
}

void gnText2dProp::draw(float cx, float cy, float cz, float hx, float hy, float hz)
{
    // Cleared before the test for a text, so that an item without one does not stay dirty.
    _dirty = 0;
    if (!_text) {
        return;
    }
    // Covers the switches for clip planes, lighting and depth test, and the current colour and
    // raster position.
    const gnAttribGuard attributes(GL_ENABLE_BIT | GL_CURRENT_BIT);
    const gnMatrixGuard modelView;
    disableClipPlanes();
    glDisable(GL_LIGHTING);
    if (_alwaysFront) {
        glDisable(GL_DEPTH_TEST);
    }
    // Under identity matrices -1 is the near plane, so -0.999999 is in front of nearly everything
    // without being clipped. Otherwise the text lies halfway between the box's centre and its far
    // end in depth.
    glTranslatef(0, 0, _alwaysFront ? -0.999999f : cz + hz * 0.5f);

    const Block block = layOut(anchor(cx, cy, hx, hy));
    // Background and text lie at one depth, and the text comes last.
    const gnAttribGuard depth(GL_DEPTH_BUFFER_BIT);
    // With depth writes on, a GL_LESS test would reject the text where the background has just
    // been drawn.
    glDepthMask(GL_FALSE);
    // The line leads to the box's centre, not to the anchor.
    drawDecoration(block, {cx, cy});
    if (_drawText) {
        drawLines(block);
    }
}

gnPoint2d gnText2dProp::anchor(float cx, float cy, float hx, float hy) const
{
    const auto atBox = [&](float x, float y) { return gnPoint2d(cx + _scale.x() * hx * x, cy + _scale.y() * hy * y); };
    // Ordered like the enumerators, which start at 1: GN_TEXT_2D_TOP_RIGHT is 2 and finds entry 1.
    // A new position needs its entry at the matching place. The viewport's corners are wanted
    // centres that layOut pulls inwards until the frame fits.
    const gnPoint2d anchors[] = {
        atBox(_userPos.x(), _userPos.y()),
        atBox(1, 1),
        atBox(-1, 1),
        atBox(1, -1),
        atBox(-1, -1),
        {cx, cy},
        _userPos,
        {1, 1},
        {-1, 1},
        {1, -1},
        {-1, -1},
        {0, 0}};
    // A number outside the enumeration is treated as the box's centre.
    const bool isKnown = _position >= GN_TEXT_2D_USER_RELATIVE && _position <= GN_TEXT_2D_VIEWPORT_CENTER;
    return anchors[(isKnown ? _position : GN_TEXT_2D_CENTER) - 1];
}

gnText2dProp::Block gnText2dProp::layOut(const gnPoint2d& wantedCenter) const
{
    GLint viewport[4];
    glGetIntegerv(GL_VIEWPORT, viewport);

    Block block;
    block.lines = printableLines(*_text);
    // The numbering runs against gnFontRaster's: 3, the largest here, is 0 there. A negative
    // number gives more than 3, which there means the smallest.
    block.font = 3 - _fontNumber;
    // A viewport 800 pixels wide gives 2 / 800 = 0.0025.
    block.pixel = {2.0f / viewport[2], 2.0f / viewport[3]};
    block.characterWidth = gnFontRaster::getNumColumnsPerChar(short(block.font)) * block.pixel.x();
    block.pitch = (1 + _crShift.y()) * gnFontRaster::getNumLinesPerChar(short(block.font)) * block.pixel.y();
    size_t longest = 0;
    for (const std::string& line : block.lines) {
        longest = std::max(longest, line.size());
    }
    // Ten characters with a border of 1 on each side take 12 cells; at 6 columns and 0.0025 a
    // pixel this is 0.18.
    block.size = {
        (2 * _borderExt.x() + longest) * block.characterWidth, (2 * _borderExt.y() + block.lines.size()) * block.pitch};
    for (int axis = 0; axis < 2; ++axis) {
        const float limit = 1 - block.halfFrame(axis);
        // Not std::clamp, which needs ordered limits: a block larger than the viewport has a
        // negative limit. With a half frame of 1.2 a wanted centre of 0 becomes -0.2, so the right
        // edge meets the viewport's and the left one runs out.
        block.center[axis] = wantedCenter[axis] > limit ? limit : std::max(wantedCenter[axis], -limit);
    }
    return block;
}

void gnText2dProp::drawDecoration(const Block& block, const gnPoint2d& target) const
{
    const float left = block.center.x() - block.halfFrame(0);
    const float right = block.center.x() + block.halfFrame(0);
    const float bottom = block.center.y() - block.halfFrame(1);
    const float top = block.center.y() + block.halfFrame(1);
    if (_drawBackground) {
        gnUseColor(_backgroundColor);
        gnDrawRectangle(GL_QUADS, left, bottom, right, top);
    }
    if (_drawLine) {
        // The line starts in the middle of the side that faces the target. Left and right go
        // first, so they also serve a target beyond a corner; for a target within the frame the
        // line starts at the centre.
        gnPoint2d start = block.center;
        if (target.x() < left || target.x() > right) {
            start.x(target.x() < left ? left : right);
        } else if (target.y() < bottom || target.y() > top) {
            start.y(target.y() < bottom ? bottom : top);
        }
        gnUseColor(_lineColor);
        gnDrawFlat(GL_LINES, {start, target});
    }
    if (_drawBox) {
        // Through the centres of the outermost pixels: a line on the viewport's edge would be lost.
        const gnPoint2d inset(block.pixel.x() / 2, block.pixel.y() / 2);
        gnUseColor(_boxColor);
        gnDrawRectangle(GL_LINE_LOOP, left + inset.x(), bottom + inset.y(), right - inset.x(), top - inset.y());
    }
}

void gnText2dProp::drawLines(const Block& block) const
{
    // glRasterPos takes over the current colour for the bitmaps that follow, so the colour must be
    // set before it.
    gnUseColor(_color);
    // Half the width between the borders. The longest line fills it, so the three alignments
    // differ only for shorter lines.
    const float halfRoom = block.size.x() / 2 - _borderExt.x() * block.characterWidth;
    for (size_t i = 0; i < block.lines.size(); ++i) {
        const float width = block.lines[i].size() * block.characterWidth;
        const float offset = _alignment == GN_TEXT_2D_ALIGN_RIGHT    ? halfRoom - width
                             : _alignment == GN_TEXT_2D_ALIGN_CENTER ? -width / 2
                                                                     : -halfRoom;
        const float x = block.center.x() + offset;
        // The baseline: down from the top by the border and i + 1 lines, then up by the two glyph
        // rows that lie below it.
        const float y =
            block.center.y() + block.size.y() / 2 - (i + 1 + _borderExt.y()) * block.pitch + 2 * block.pixel.y();
        // The negated comparison also skips NaN, which a plain >= 1000 would let through.
        if (!(std::hypot(x, y) < 1000)) {
            continue;
        }
        // From the corner's pixel, so that a line which starts outside the viewport still shows.
        glRasterPos2f(block.pixel.x() / 4 - 1, block.pixel.y() / 4 - 1);
        // Rounded to whole pixels: x = 0 in a viewport 800 pixels wide moves 1 / 0.0025 = 400 to
        // the right.
        gnFontRaster::moveRasterPos(std::round((x + 1) / block.pixel.x()), std::round((y + 1) / block.pixel.y()));
        gnFontRaster::printString(block.lines[i].c_str(), block.font);
    }
}
