#include "ORVAGLText.h"

#include "ORVAGLCanvas.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"

#include <fontconfig/fontconfig.h>
#include <FTGL/ftgl.h>
#include FT_OUTLINE_H

#include <QCoreApplication>
#include <QFile>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <memory>

namespace {

constexpr int longestLine = 255;
/// Texts are measured at these sizes, the first for all up to it.
constexpr int nominalSizes[] = {18, 32};
/// Larger letters are these, magnified.
constexpr int largestDrawnSize = 96;
/// A letter is drawn at the nearest quarter of a pixel, so that letters stand as far apart as the font says.
constexpr int placesInPixel = 4;
constexpr int resolution = 72; // dots per inch: a point is a pixel

/// Light letters on a dark ground look thin and grey where they are only as opaque as they cover a pixel.
quint32 opacityOf(uchar coverage)
{
    return quint32(std::lround(255 * std::pow(coverage / 255.0, 0.72)));
}

/// One letter as a picture on the views' shared texture, with and without a shadow.
class Glyph : public FTGlyph
{
public:
    explicit Glyph(FT_GlyphSlot slot) : FTGlyph(slot), _advance(double(slot->linearHoriAdvance) / 65536, 0)
    {
        if (slot->format != FT_GLYPH_FORMAT_OUTLINE) {
            return;
        }
        for (Place& place : _places) {
            rasterize(slot, place);
            FT_Outline_Translate(&slot->outline, 64 / placesInPixel, 0);
        }
    }

    float Advance() const override { return _advance.Xf(); }

    /// Where the line that is being drawn begins on the canvas, and the canvas pixels to one of its font.
    static inline QPointF lineStart;
    static inline double magnification = 1;

    /// The pen is in the font's pixels from the start of the line, with y growing downwards.
    const FTPoint& Render(const FTPoint& pen, int withShadow) override
    {
        const double x = pen.X() + 0.5 / placesInPixel;
        Place& place = _places[int((x - std::floor(x)) * placesInPixel)];
        if (!place.letter.isNull()) {
            ORVAGLAtlas::Patch& patch = place.patches[withShadow ? 1 : 0];
            if (!ORVAGLAtlas::self().holds(patch)) {
                ORVAGLAtlas::self().place(withShadow ? shadowed(place.letter) : place.letter, patch);
            }
            const QPointF corner(std::floor(x) + place.left, pen.Y() - place.top);
            ORVAGLCanvas::current()->rectangle(
                QRectF(lineStart + corner * magnification, QSizeF(place.letter.size()) * magnification), patch);
        }
        return _advance;
    }

private:
    struct Place
    {
        /// White, as opaque as it is covered, with room for the shadow.
        QImage letter;
        int left = 0;
        int top = 0;
        ORVAGLAtlas::Patch patches[2];
    };

    /// Room for the shadow.
    static constexpr int sideMargin = 1;
    static constexpr int bottomMargin = 2;

    static void rasterize(FT_GlyphSlot slot, Place& place)
    {
        FT_BBox box;
        FT_Outline_Get_CBox(&slot->outline, &box);
        const int left = int(box.xMin >> 6);
        const int bottom = int(box.yMin >> 6);
        const int width = int((box.xMax + 63) >> 6) - left;
        const int height = int((box.yMax + 63) >> 6) - bottom;
        if (width <= 0 || height <= 0) {
            return;
        }
        QImage coverage(width, height, QImage::Format_Alpha8);
        coverage.fill(0);
        FT_Bitmap bitmap = {};
        bitmap.rows = unsigned(height);
        bitmap.width = unsigned(width);
        bitmap.pitch = coverage.bytesPerLine();
        bitmap.buffer = coverage.bits();
        bitmap.num_grays = 256;
        bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
        FT_Outline_Translate(&slot->outline, -left * 64, -bottom * 64);
        FT_Outline_Get_Bitmap(slot->library, &slot->outline, &bitmap);
        FT_Outline_Translate(&slot->outline, left * 64, bottom * 64);

        place.letter = QImage(width + 2 * sideMargin, height + bottomMargin, QImage::Format_ARGB32_Premultiplied);
        place.letter.fill(Qt::transparent);
        for (int y = 0; y < height; ++y) {
            const uchar* const from = coverage.constScanLine(y);
            auto* const to = reinterpret_cast<QRgb*>(place.letter.scanLine(y)) + sideMargin;
            for (int x = 0; x < width; ++x) {
                to[x] = opacityOf(from[x]) * 0x01010101U;
            }
        }
        place.left = left - sideMargin;
        place.top = bottom + height;
    }

    /// The letter over a soft black copy, a pixel below it. White can be tinted, black stays.
    static QImage shadowed(const QImage& letter)
    {
        static constexpr int weights[3][3] = {{14, 28, 14}, {28, 56, 28}, {14, 28, 14}}; // of 256
        QImage result = letter.copy();
        const auto covered = [&letter](int x, int y) {
            return letter.rect().contains(x, y) ? qAlpha(letter.pixel(x, y)) : 0;
        };
        for (int y = 0; y < letter.height(); ++y) {
            for (int x = 0; x < letter.width(); ++x) {
                int shadow = 0;
                for (int i = 0; i < 9; ++i) {
                    shadow += weights[i / 3][i % 3] * covered(x + i % 3 - 1, y - 1 + i / 3 - 1);
                }
                const int light = covered(x, y);
                const int alpha = light + (255 - light) * std::min(shadow / 256 * 5 / 4, 255) / 255;
                result.setPixel(x, y, qRgba(light, light, light, alpha));
            }
        }
        return result;
    }

    FTPoint _advance;
    Place _places[placesInPixel];
};

/// A font of one size, whose letters draw themselves on the current canvas.
class Font : public FTFont
{
public:
    Font(const QByteArray& file, int size, FT_Int loadFlags) : FTFont(file.constData())
    {
        GlyphLoadFlags(loadFlags);
        _opened = !Error();
        _usable = _opened && FaceSize(unsigned(size), resolution);
        if (_usable) {
            CharMap(ft_encoding_unicode);
        }
    }

    bool isOpened() const { return _opened; }
    bool isUsable() const { return _usable; }

protected:
    FTGlyph* MakeGlyph(FT_GlyphSlot slot) override { return new Glyph(slot); }

private:
    bool _opened = false;
    bool _usable = false;
};

struct Fonts
{
    bool initialized = false;
    QByteArray file;
    std::unique_ptr<Font> measuring[2];
    std::map<int, std::unique_ptr<Font>> drawing;
};

Fonts& fonts()
{
    static Fonts instance;
    return instance;
}

/// The system's Arial, or what it has in its place.
QString systemFont()
{
    QString result;
    FcPattern* const wanted =
        FcPatternBuild(nullptr, FC_FAMILY, FcTypeString, "Arial", FC_FAMILY, FcTypeString, "DejaVu Sans", nullptr);
    FcConfigSubstitute(nullptr, wanted, FcMatchPattern);
    FcDefaultSubstitute(wanted);
    FcResult state = FcResultNoMatch;
    if (FcPattern* const found = FcFontMatch(nullptr, wanted, &state)) {
        FcChar8* file = nullptr;
        if (FcPatternGetString(found, FC_FILE, 0, &file) == FcResultMatch) {
            result = QFile::decodeName(reinterpret_cast<const char*>(file));
        }
        FcPatternDestroy(found);
    }
    FcPatternDestroy(wanted);
    return result;
}

QString fontFile()
{
    for (const QString& file :
         {orvaPrefs->variable(QStringLiteral("DefaultFont")), qEnvironmentVariable("ORVA_TTF_FONT")}) {
        if (!file.isEmpty() && QFile::exists(file)) {
            return file;
        }
    }
    return systemFont();
}

struct MeasuringFont
{
    Font* font;
    float scale;
};

MeasuringFont measuringFont(float size)
{
    ORVAGLText::initFonts();
    const int index = size > nominalSizes[0] ? 1 : 0;
    Font* const font = fonts().measuring[index].get();
    if (!font) {
        orvaError("ORVAGLText") << "missing font!";
    }
    return {font, size / float(nominalSizes[index])};
}

/// The font at a size of whole pixels, where its letters are sharpest.
Font* drawingFont(int size)
{
    std::unique_ptr<Font>& font = fonts().drawing[size];
    if (!font) {
        font = std::make_unique<Font>(fonts().file, size, FT_LOAD_NO_BITMAP | FT_LOAD_TARGET_LIGHT);
    }
    return font->isUsable() ? font.get() : nullptr;
}

/// Latin-1 to the characters that the font knows. The result lives until the next call.
const wchar_t* characters(const char* text, int length)
{
    static wchar_t buffer[longestLine + 1];
    length = std::min(length, longestLine);
    std::transform(text, text + length, buffer, [](char c) { return wchar_t(uchar(c)); });
    buffer[length] = 0;
    return buffer;
}

template <class Function> void forEachLine(const char* text, Function function)
{
    for (const char* line = text; line;) {
        const char* const end = std::strchr(line, '\n');
        function(line, end ? int(end - line) : int(std::strlen(line)));
        line = end ? end + 1 : nullptr;
    }
}

} // namespace

void ORVAGLText::initFonts()
{
    if (fonts().initialized) {
        return;
    }
    fonts().initialized = true;
    const QString file = fontFile();
    if (file.isEmpty()) {
        orvaError("ORVAGLText") << QCoreApplication::translate(
            "ORVAGLText", "Could not find ttf-Font (set DefaultFont in orvane.prefs)");
        return;
    }
    emit orvaPrefs->splashMessageChanged(QStringLiteral("Loading fonts..."), 0);
    fonts().file = QFile::encodeName(file);
    for (int i = 0; i < 2; ++i) {
        auto font = std::make_unique<Font>(fonts().file, nominalSizes[i], FT_LOAD_NO_HINTING | FT_LOAD_NO_BITMAP);
        if (font->isUsable()) {
            fonts().measuring[i] = std::move(font);
        } else if (font->isOpened()) {
            orvaError("ORVAGLText") << "Unable to set font face size " << nominalSizes[i];
        } else {
            orvaError("ORVAGLText").escaped(QStringLiteral("Could not find ttf-File ") + file);
        }
    }
}

void ORVAGLText::deleteFonts()
{
    fonts() = {};
}

int ORVAGLText::advance(float size, const char* text, int length)
{
    const auto [font, scale] = measuringFont(size);
    return font ? int(font->Advance(characters(text, length)) * scale) : 0;
}

int ORVAGLText::lineHeight(float size)
{
    const auto [font, scale] = measuringFont(size);
    return font ? int((font->Ascender() + font->Descender()) * scale) : 0;
}

void ORVAGLText::textSize(float size, const char* text, int& width, int& height)
{
    width = 0;
    height = 0;
    forEachLine(text, [&](const char* line, int length) {
        width = std::max(width, advance(size, line, length));
        height = int(float(lineHeight(size)) + size * 0.5F + float(height));
    });
}

void ORVAGLText::renderLine(float x, float y, float size, const float* color, const char* text, int length, bool shadow)
{
    ORVAGLCanvas* const canvas = ORVAGLCanvas::current();
    const int pixels = std::clamp(int(std::lround(size)), 1, largestDrawnSize);
    Font* const font = drawingFont(pixels);
    if (!canvas || !font) {
        return;
    }
    canvas->setColor(color);
    Glyph::lineStart = {std::round(x), std::round(y)};
    Glyph::magnification = std::max(1.0, double(size) / largestDrawnSize);
    font->Render(characters(text, length), -1, FTPoint(), FTPoint(), shadow ? 1 : 0);
}

void ORVAGLText::renderText(
    float x, float y, float size, const float* color, const char* text, AlignXMode mode, bool shadow)
{
    int width = 0;
    int height = 0;
    textSize(size, text, width, height);
    forEachLine(text, [&](const char* line, int length) {
        y += float(lineHeight(size));
        const int free = mode == AlignXLeft ? 0 : width - advance(size, line, length);
        renderLine(x + float(mode == AlignXCenter ? free / 2 : free), y, size, color, line, length, shadow);
        y += size * 0.5F;
    });
}
