// The pictograms of gn2DSelector, in a box from (0, 0) to (1, 1).

#include "gn2DSelector.h"
#include "gnFailure.h"
#include "gnGLState.h"

#include <map>
#include <string_view>
#include <vector>

namespace {

// One run between glBegin and glEnd. The order of the points counts, because the primitive decides
// which of them are joined.
struct Stroke
{
    GLenum primitive;
    std::vector<gnPoint2d> points;
};

using Pictogram = std::vector<Stroke>;

/// Each letter fills a box of its own from (0, 0) to (1, 1); "a" stands for alpha and ">" for the arrow head.
const Pictogram& strokesOfLetter(char letter)
{
    // A letter without an entry makes at() throw std::out_of_range, so a new word may need new
    // entries first. GL_LINES takes points in pairs, which is why Y names its middle point three
    // times.
    constexpr GLenum strip = GL_LINE_STRIP;
    // clang-format off
    static const std::map<char, Pictogram> letters = {
        {'>', {{strip, {{0, 1}, {1, 0.5f}, {0, 0}}}}},
        {'a', {{strip, {{1, 1}, {0.55f, 0.15f}, {0.3f, 0}, {0, 0.3f}, {0, 0.7f}, {0.3f, 1}, {0.55f, 0.85f}, {1, 0}}}}},
        {'A', {{strip, {{0, 0}, {0, 0.6f}, {0.5f, 1}, {1, 0.6f}, {1, 0}}}, {strip, {{0, 0.4f}, {1, 0.4f}}}}},
        {'B', {{strip, {{0, 0.5f}, {0.7f, 0.5f}, {1, 0.35f}, {1, 0.15f}, {0.7f, 0}, {0, 0}, {0, 1}, {0.7f, 1},
                        {1, 0.85f}, {1, 0.65f}, {0.7f, 0.5f}}}}},
        {'C', {{strip, {{1, 1}, {0.3f, 1}, {0, 0.8f}, {0, 0.2f}, {0.3f, 0}, {1, 0}}}}},
        {'E', {{strip, {{1, 1}, {0, 1}, {0, 0}, {1, 0}}}, {strip, {{0, 0.5f}, {0.8f, 0.5f}}}}},
        {'G', {{strip, {{1, 1}, {0.3f, 1}, {0, 0.8f}, {0, 0.2f}, {0.3f, 0}, {1, 0}, {1, 0.5f}, {0.4f, 0.5f}}}}},
        {'I', {{GL_LINES, {{0.5f, 0}, {0.5f, 1}, {0.2f, 0}, {0.8f, 0}, {0.2f, 1}, {0.8f, 1}}}}},
        {'L', {{strip, {{0, 1}, {0, 0}, {1, 0}}}}},
        {'M', {{strip, {{0, 0}, {0, 1}, {0.5f, 0.5f}, {1, 1}, {1, 0}}}}},
        {'N', {{strip, {{0, 0}, {0, 1}, {1, 0}, {1, 1}}}}},
        {'R', {{strip, {{0, 0}, {0, 1}, {0.7f, 1}, {1, 0.85f}, {1, 0.65f}, {0.7f, 0.5f}, {0, 0.5f}, {1, 0}}}}},
        {'X', {{GL_LINES, {{0, 0}, {1, 1}, {0, 1}, {1, 0}}}}},
        {'Y', {{GL_LINES, {{0, 1}, {0.5f, 0.5f}, {1, 1}, {0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0}}}}},
    };
    // clang-format on
    return letters.at(letter);
}

/// Adds letters that reach from left to right, with gaps of 0.4 letters.
Pictogram withLetters(std::string_view letters, float left, float right, Pictogram pictogram = {})
{
    // A row of n letters takes n widths and n - 1 gaps of 0.4 widths, so 1.4 n - 0.4 widths in
    // all. MAX from 0.1 to 0.9 gives 0.8 / 3.8, about 0.21 per letter, and a single letter gets
    // the whole range.
    const float width = (right - left) / (1.4f * letters.size() - 0.4f);
    for (char letter : letters) {
        // The stroke is copied because the table of letters is shared by later calls and must keep
        // its unit boxes.
        for (Stroke stroke : strokesOfLetter(letter)) {
            for (gnPoint2d& point : stroke.points) {
                // Whatever their width, letters stand between 0.3 and 0.7 of the height.
                point = {left + point.x() * width, 0.3f + point.y() * 0.4f};
            }
            pictogram.push_back(stroke);
        }
        left += 1.4f * width;
    }
    return pictogram;
}

// The marker type is the index into this list, so the order here must match that of MTYPE; type 0
// has no strokes. The half-filled disc takes points 4 to 7 and then 0, from the bottom up the left
// side to the top.
std::vector<Pictogram> makePictograms()
{
    // Clockwise from the top.
    const std::vector<gnPoint2d> disc = {{0.5f, 0.875f}, {0.78f, 0.78f}, {0.875f, 0.5f}, {0.78f, 0.22f},
                                         {0.5f, 0.125f}, {0.22f, 0.22f}, {0.125f, 0.5f}, {0.22f, 0.78f}};
    // The arrow is passed in as the pictogram to start from, and the letters are appended to it.
    // Their ranges must stay apart: this arrow ends at 0.2, and the letters beside it start at
    // 0.25 or later.
    const Pictogram outerArrow = withLetters(">", 0.05f, 0.2f);
    const Pictogram innerArrow = withLetters(">", 0.15f, 0.3f);
    // clang-format off
    return {
        {},
        {{GL_LINE_STRIP, {{0.25f, 0.5f}, {0.5f, 0.25f}, {0.75f, 0.75f}}}},
        {{GL_TRIANGLES, {{0.8f, 0.9f}, {0.8f, 0.1f}, {0.1f, 0.5f}}}},
        {{GL_TRIANGLES, {{0.2f, 0.9f}, {0.2f, 0.1f}, {0.9f, 0.5f}}}},
        {{GL_TRIANGLES, {{0.1f, 0.2f}, {0.5f, 0.9f}, {0.9f, 0.2f}}}},
        {{GL_TRIANGLES, {{0.1f, 0.8f}, {0.5f, 0.1f}, {0.9f, 0.8f}}}},
        {{GL_POLYGON, {{0.4f, 0.3f}, {0.6f, 0.3f}, {0.7f, 0.4f}, {0.7f, 0.6f}, {0.6f, 0.7f}, {0.4f, 0.7f},
                       {0.3f, 0.6f}, {0.3f, 0.4f}}}},
        {{GL_POLYGON, {{0.05f, 0.25f}, {0.25f, 0.25f}, {0.25f, 0.75f}, {0.05f, 0.75f}}},
         {GL_LINE_LOOP, {{0.75f, 0.25f}, {0.95f, 0.25f}, {0.95f, 0.75f}, {0.75f, 0.75f}}},
         {GL_LINES, {{0.3f, 0.5f}, {0.7f, 0.5f}}},
         {GL_LINE_STRIP, {{0.42f, 0.62f}, {0.3f, 0.5f}, {0.42f, 0.38f}}},
         {GL_LINE_STRIP, {{0.58f, 0.62f}, {0.7f, 0.5f}, {0.58f, 0.38f}}}},
        {{GL_LINE_LOOP, disc}, {GL_POLYGON, {disc[4], disc[5], disc[6], disc[7], disc[0]}}},
        {{GL_POLYGON, disc}},
        withLetters("CLR", 0.1f, 0.9f),
        withLetters("MAX", 0.1f, 0.9f),
        withLetters("MIN", 0.1f, 0.9f),
        {{GL_LINES, {{0.2f, 0.2f}, {0.8f, 0.8f}, {0.2f, 0.8f}, {0.8f, 0.2f}}}},
        {{GL_LINES, {{0.2f, 0.35f}, {0.8f, 0.35f}, {0.2f, 0.65f}, {0.8f, 0.65f}}}},
        {{GL_LINES, {{0.35f, 0.2f}, {0.35f, 0.8f}, {0.65f, 0.2f}, {0.65f, 0.8f}}}},
        withLetters("RGB", 0.28f, 0.92f, outerArrow),
        withLetters("GREY", 0.25f, 0.95f, outerArrow),
        withLetters("a", 0.42f, 0.85f, innerArrow),
        withLetters("R", 0.5f, 0.75f, innerArrow),
        withLetters("G", 0.5f, 0.75f, innerArrow),
        withLetters("B", 0.5f, 0.75f, innerArrow),
    };
    // clang-format on
}

} // namespace

void gn2DSelector::drawPictogram() const
{
    // Built on the first call and then kept for all selectors.
    static const std::vector<Pictogram> pictograms = makePictograms();
    // The cast turns a negative type into a huge number, so this one test covers both ends of the
    // list.
    if (size_t(_markerType) >= pictograms.size()) {
        gnAbort("Error in gn2DSelector::draw(): No such marker type %d.\n", int(_markerType));
    }
    const gnPoint2d corner = lowerLeft();
    const gnAttribGuard lines(GL_LINE_BIT);
    if (_markerType == CHECK_MARK) {
        // The check mark grows thicker with the selector: 16 by 16 gives a width of 4. The lower
        // limit matters because OpenGL rejects a width of 0.
        glLineWidth(std::max(1.0f, (_size.x() + _size.y()) / 8));
    }
    glColor4fv(_markerColor.data());
    for (const Stroke& stroke : pictograms[_markerType]) {
        glBegin(stroke.primitive);
        for (const gnPoint2d& point : stroke.points) {
            // With the corner at (10, 20) and a size of 16 by 8, the point (0.5, 0.5) becomes (18,
            // 24).
            glVertex2f(corner.x() + point.x() * _size.x(), corner.y() + point.y() * _size.y());
        }
        glEnd();
    }
    // The marker type is part of the loop condition, so other types draw no teeth. They sit 45
    // degrees apart, tooth 0 at 0.87 of the width and tooth 4 at 0.03.
    for (int tooth = 0; _markerType == COGWHEEL && tooth < 8; ++tooth) {
        const float angle = tooth * float(M_PI / 4);
        drawQuad(
            corner.x() + (0.45f + 0.42f * std::cos(angle)) * _size.x(),
            corner.y() + (0.45f + 0.42f * std::sin(angle)) * _size.y());
    }
}
