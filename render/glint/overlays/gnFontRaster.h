#pragma once

#include "GlintExport.h"

#include <string>

/// The four built-in bitmap fonts, from the largest (0) to the smallest (3). Any other number means font 3.
class GLINT_EXPORT gnFontRaster
{
public:
    /// The glyphs of the codes 32 to 126: a byte a row, from the bottom; the two lowest rows lie below the baseline.
    static const unsigned char bitMap[95][14];
    static const unsigned char bitMap2[95][12];
    static const unsigned char bitMap3[95][9];
    static const unsigned char bitMap4[95][7];

    static short getNumFonts() { return 4; }
    static short getFirstChar(short) { return 32; }
    /// The number of the last glyph.
    static short getNumChars(short) { return 94; }
    static short getNumLinesPerChar(short font);
    static short getNumColumnsPerChar(short font);
    /// Glyphs count from 0, the space. Null outside the table.
    static const unsigned char* getBitMap(unsigned font, short glyph);

    /// The size of one line in pixels; 0 for null.
    static float getSizeX(unsigned font, const char* text);
    static float getSizeY(unsigned font, const char* text);

    /// The text as it is printed: one "?" stands for each UTF-8 character without a glyph.
    static std::string toPrintable(const char* text);
    /// Prints at the raster position and advances it, with spacing further pixels after each character.
    static void printString(const char* text, int font, int spacing = 0);
    /// Prints in the smallest font and the current colour at a point of the plane z = 0, be it outside the viewport.
    static void printLabel(float x, float y, const char* text);
    /// Moves the raster position by pixels. Unlike a position that is set, it may leave the viewport.
    static void moveRasterPos(float right, float up);
};
