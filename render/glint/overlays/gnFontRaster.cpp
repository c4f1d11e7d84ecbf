/*
 * Measures text and prints it with four fixed-pitch bitmap fonts at OpenGL's raster position.
 * Measuring and printing both reduce the text with toPrintable first, so a width without extra
 * spacing agrees with what appears. A label sets the raster position itself and then prints like
 * any other string.
 */
#include "gnFontRaster.h"

#include "gnGLState.h"

namespace {

struct FontCell
{
    short rows;
    short columns;
};

constexpr FontCell fontCells[] = {{13, 8}, {12, 7}, {9, 6}, {7, 6}};

const FontCell& cellOfFont(unsigned font)
{
    // A negative font turns into a huge unsigned number and so also ends at 3.
    return fontCells[std::min(font, 3u)];
}

int continuationBytesAfter(unsigned char lead)
{
    // 0xc3 gives 1, 0xe2 gives 2 and 0xf0 gives 3; ASCII and a stray continuation byte give 0.
    return (lead >= 0xc0) + (lead >= 0xe0) + (lead >= 0xf0);
}

} // namespace

short gnFontRaster::getNumLinesPerChar(short font)
{
    return cellOfFont(font).rows;
}

short gnFontRaster::getNumColumnsPerChar(short font)
{
    return cellOfFont(font).columns;
}

const unsigned char* gnFontRaster::getBitMap(unsigned font, short glyph)
{
    // The limit is the last glyph's number, 94, not a count, hence > and not >=.
    if (glyph < 0 || glyph > getNumChars(0)) {
        return nullptr;
    }
    const unsigned char* const inEachFont[] = {bitMap[glyph], bitMap2[glyph], bitMap3[glyph], bitMap4[glyph]};
    return inEachFont[std::min(font, 3u)];
}

float gnFontRaster::getSizeX(unsigned font, const char* text)
{
    return float(toPrintable(text).size() * cellOfFont(font).columns);
}

float gnFontRaster::getSizeY(unsigned font, const char* text)
{
    return text ? cellOfFont(font).rows : 0;
}

std::string gnFontRaster::toPrintable(const char* text)
{
    std::string printable;
    while (text && *text) {
        const unsigned char code = *text++;
        printable += code >= 32 && code <= 126 ? char(code) : '?';
        // The terminating zero fails the test for a continuation byte, so a character cut short at
        // the end is not read past it.
        for (int rest = continuationBytesAfter(code); rest > 0 && (*text & 0xc0) == 0x80; --rest) {
            ++text;
        }
    }
    return printable;
}

void gnFontRaster::printString(const char* text, int font, int spacing)
{
    const FontCell& cell = cellOfFont(font);
    const gnTightUnpacking unpacking;
    for (char character : toPrintable(text)) {
        // After toPrintable the glyph lies between 0 and 94, so the bitmap is not null here. The
        // origin of 2 rows puts the two lowest rows below the baseline.
        glBitmap(8, cell.rows, 0, 2, float(cell.columns + spacing), 0, getBitMap(font, short(character - 32)));
    }
}

void gnFontRaster::printLabel(float x, float y, const char* text)
{
    glRasterPos2f(x, y);
    GLboolean isInside = GL_TRUE;
    glGetBooleanv(GL_CURRENT_RASTER_POSITION_VALID, &isInside);
    // OpenGL ignores bitmaps while the raster position is invalid. glWindowPos is not clipped by
    // the viewport, so the projected point is set through it, unless its depth lies outside 0 to 1
    // or it is extremely far off.
    if (!isInside) {
        GLdouble modelView[16], projection[16], window[3];
        GLint viewport[4];
        glGetDoublev(GL_MODELVIEW_MATRIX, modelView);
        glGetDoublev(GL_PROJECTION_MATRIX, projection);
        glGetIntegerv(GL_VIEWPORT, viewport);
        const bool isNear = gluProject(x, y, 0, modelView, projection, viewport, window, window + 1, window + 2) &&
                            window[2] >= 0 && window[2] <= 1 && std::hypot(window[0], window[1]) < 1e5;
        if (!isNear) {
            return;
        }
        glWindowPos3dv(window);
    }
    printString(text, 3);
}

void gnFontRaster::moveRasterPos(float right, float up)
{
    glBitmap(0, 0, 0, 0, right, up, nullptr);
}
