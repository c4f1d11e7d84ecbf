#pragma once

#include "ORVANetworkViewExport.h"

#include <QString>

/// Text of the network views: measured anywhere, drawn on the current ORVAGLCanvas.
///
/// Widths are those of the font at 18 and 32 pixels, so a module's box is as wide at every zoom and on every screen.
/// Texts are Latin-1, of which a line shows the first 255 characters. Sizes are pixels of the em square.
class ORVANETWORKVIEW_EXPORT ORVAGLText
{
public:
    enum AlignXMode { AlignXLeft, AlignXRight, AlignXCenter };

    /// Loads the font once: preference variable DefaultFont, then environment variable ORVA_TTF_FONT, then the system's
    /// Arial or its likeness. A missing font is reported; texts are then 0 wide and invisible.
    static void initFonts();
    static void deleteFonts();

    static int advance(float size, const char* text, int length);
    static int lineHeight(float size);
    /// Of all lines together; each takes its height and half the size.
    static void textSize(float size, const char* text, int& width, int& height);

    // Positions are canvas pixels; color is red, green, blue, alpha from 0 to 1.

    /// The baseline begins at (x, y).
    static void renderLine(float x, float y, float size, const float* color, const char* text, int length, bool shadow);
    /// The block's top left corner is (x, y).
    static void
    renderText(float x, float y, float size, const float* color, const char* text, AlignXMode mode, bool shadow);
};
