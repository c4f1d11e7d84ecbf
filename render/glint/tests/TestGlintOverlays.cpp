#include "GlintPicture.h"
#include "gnAxis.h"
#include "gnBox.h"
#include "gnBreakChecker.h"
#include "gnColorSelector.h"
#include "gnCross.h"
#include "gnFontRaster.h"
#include "gnHistogram.h"
#include "gnText2d.h"
#include "gnTools.h"

#include <gtest/gtest.h>

#include <fstream>
#include <numeric>
#include <set>

namespace {

using Texts = std::vector<std::string>;

/// Whether the picture shows the text, with nothing else in its cells and none of its colour just before or after.
bool showsText(const GlintImage& image, const std::string& text, short font, int spacing = 0)
{
    const int advance = gnFontRaster::getNumColumnsPerChar(font) + spacing;
    const int rows = gnFontRaster::getNumLinesPerChar(font);
    std::vector<std::pair<int, int>> ink, paper;
    for (int x = -2; x < int(text.size()) * advance + 2; ++x) {
        const char character = x < 0 || x >= int(text.size()) * advance ? ' ' : text[x / advance];
        for (int y = 0; y < rows; ++y) {
            const bool isInk = x >= 0 && gnFontRaster::getBitMap(font, character - 32)[y] & 0x80 >> x % advance;
            (isInk ? ink : paper).emplace_back(x + 2, y);
        }
    }
    for (int y = 0; y + rows <= image.height; ++y) {
        for (int x = 0; x + int(text.size()) * advance + 4 <= image.width; ++x) {
            const GlintPixel color = image.at(x + ink[0].first, y + ink[0].second);
            const auto isWritten = [&](const std::pair<int, int>& at) {
                const GlintPixel& pixel = image.at(x + at.first, y + at.second);
                return std::abs(pixel.r - color.r) + std::abs(pixel.g - color.g) + std::abs(pixel.b - color.b) < 12;
            };
            if (color.isLit() && std::all_of(ink.begin(), ink.end(), isWritten) &&
                std::none_of(paper.begin(), paper.end(), isWritten)) {
                return true;
            }
        }
    }
    return false;
}

void expectTexts(const GlintImage& image, const Texts& texts, short font, int spacing = 0)
{
    for (const std::string& text : texts) {
        EXPECT_TRUE(showsText(image, text, font, spacing)) << text;
    }
}

int countLitRuns(const GlintImage& image, int y)
{
    int runs = 0;
    for (int x = 1; x < image.width; ++x) {
        runs += image.at(x, y).isLit() && !image.at(x - 1, y).isLit();
    }
    return runs;
}

std::vector<bool> litPixels(const GlintImage& image, int left, int bottom, int width, int height)
{
    std::vector<bool> lit;
    for (int i = 0; i < width * height; ++i) {
        lit.push_back(image.at(left + i % width, bottom + i / width).isLit());
    }
    return lit;
}

gn2DSelectorList curveThrough(std::initializer_list<gnPoint2d> points)
{
    gn2DSelectorList list;
    for (const gnPoint2d& point : points) {
        list.addSelector(
            true, false, true, point.x(), point.y(), 1, 1, 0, 20, 0, 4, gn2DSelector::NO_MARKER, {}, {}, {}, {}, {});
    }
    return list;
}

template <typename Sample>
void drawChart(
    const std::vector<Sample>& samples, gnTools::DataTypes type, const gnVector2d& origin, const gnVector2d& range,
    unsigned flags)
{
    gnTools::draw(
        {0.1f, 0.1f}, {0.7f, 0.8f}, origin, range, samples.data(), long(samples.size()) / (type % 2 + 1), type, nullptr,
        0, gnTools::PACKED_COLORS, flags, {0.01f, 0.01f}, {1, 1}, {0.3f, 0.6f, 1, 1}, {1, 1, 1, 1}, {1, 0, 0, 1},
        {0, 1, 0, 1}, {1, 0.5f, 0.5f, 0.2f}, {0.5f, 1, 0.5f, 0.2f}, {1, 1, 0, 1});
}

} // namespace

TEST(GlintFonts, AllGlyphsDifferAndShowWhateverThePixelStoreState)
{
    GlintPicture picture(780, 80);
    picture.usePixelCoordinates();
    glPixelStorei(GL_UNPACK_LSB_FIRST, 1);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 77);
    std::string all;
    for (char character = 32; character < 127; ++character) {
        all += character;
    }
    for (short font = 0; font < 4; ++font) {
        glRasterPos2i(8, 62 - 18 * font);
        gnFontRaster::printString(all.c_str(), font);
    }
    const GlintImage image = picture.read();
    image.keep("fonts");
    for (short font = 0; font < 4; ++font) {
        const int width = gnFontRaster::getNumColumnsPerChar(font);
        std::set<std::vector<bool>> shapes;
        for (int glyph = 0; glyph < 95; ++glyph) {
            shapes.insert(litPixels(image, 8 + glyph * width, 60 - 18 * font, width, 13));
        }
        EXPECT_EQ(shapes.size(), 95u);
        EXPECT_TRUE(showsText(image, all, font));
    }
    GLint rowLength = 0;
    glGetIntegerv(GL_UNPACK_ROW_LENGTH, &rowLength);
    EXPECT_EQ(rowLength, 77);
}

TEST(GlintFonts, ACharacterWithoutGlyphIsOneQuestionMark)
{
    EXPECT_EQ(gnFontRaster::toPrintable("5 µm\t€😀"), "5 ?m???");
    EXPECT_EQ(gnFontRaster::toPrintable("\xe4x\x80\x7f\xf0"), "?x???");
    EXPECT_EQ(gnFontRaster::getSizeX(0, "aäb"), 24);
    EXPECT_EQ(gnFontRaster::getSizeX(5, "abc"), 18);
    EXPECT_EQ(gnFontRaster::getSizeY(2, nullptr), 0);
}

TEST(GlintText, ItemsFollowTheBoxAndStayInTheViewport)
{
    GlintPicture picture(300, 200);
    picture.usePixelCoordinates();
    glEnable(GL_LIGHTING);
    glEnable(GL_DEPTH_TEST);
    gnText2d layer;
    layer.setAnnotatedBox(40, 40, 0, 160, 120, 0);
    auto* item = new gnText2dProp(
        "Größe\nof it all", GN_TEXT_2D_TOP_RIGHT, GN_TEXT_2D_ALIGN_RIGHT, 1, 1, 0xff0000ff, 0xff400000, 0xff00ff00,
        0xffffffff);
    layer.addText(item);
    item->setFontNum(3);
    item->setBorderExt(1, 0.5f);
    item->alwaysFront(0);
    item->drawLine(0);
    for (const auto& [position, left, bottom] :
         {std::tuple(GN_TEXT_2D_CENTER, 55, 59),
          {GN_TEXT_2D_TOP_RIGHT, 115, 99},
          {GN_TEXT_2D_VIEWPORT_TOP_RIGHT, 210, 159},
          {GN_TEXT_2D_VIEWPORT_BOTTOM_LEFT, 0, 0}}) {
        item->setPosition(position);
        picture.clear();
        layer.draw();
        const GlintImage image = picture.read();
        image.keep("text" + std::to_string(position));
        const GlintImage::Bounds bounds = image.litBounds();
        EXPECT_NEAR(bounds.left, left, 1);
        EXPECT_NEAR(bounds.right, left + 89, 1);
        EXPECT_NEAR(bounds.bottom, bottom, 1);
        EXPECT_NEAR(bounds.top, bottom + 40, 1);
        EXPECT_EQ(image.at(left + 3, bottom + 3), (GlintPixel{0, 0, 0x40, 255}));
        expectTexts(image, {"Gr??e", "of it all"}, 0);
    }
    EXPECT_FALSE(item->isDirty());
    EXPECT_TRUE(glIsEnabled(GL_LIGHTING));

    item->setText((std::string(60, ' ') + "the end ").c_str());
    item->setPosition(GN_TEXT_2D_CENTER);
    layer.draw();
    expectTexts(picture.read(), {"the end"}, 0);
    glScalef(0, 0, 0);
    glMatrixMode(GL_PROJECTION);
    const float nothing[16] = {};
    glLoadMatrixf(nothing);
    layer.draw();
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST(GlintText, ColoursHaveRedLowestAndOnlyChangesMarkAnItem)
{
    gnText2dProp item;
    item.setColor(1, 0.5f, 0, 1);
    EXPECT_EQ(item.getColor(), 0xff007fffu);
    float green = 0;
    item.getColor(nullptr, &green, nullptr, nullptr);
    EXPECT_EQ(green, 127 / 256.0f);
    item.setText("a");
    item.setFontNum(7);
    item.markDirty(0);
    item.setText(item.getText());
    item.setFontNum(3);
    EXPECT_FALSE(item.isDirty());
    item.setText(nullptr);
    EXPECT_TRUE(item.isDirty());
}

TEST(GlintSelectors, AllPictogramsDifferClearly)
{
    GlintPicture picture(11 * 44, 2 * 44);
    picture.usePixelCoordinates();
    gn2DSelector selector;
    selector.setSize(40, 40);
    selector.setOnColor({0, 0, 0, 1});
    selector.setMarkerColor({1, 1, 1, 1});
    for (int type = 0; type < 22; ++type) {
        selector.setPos(2.5f + type % 11 * 44, 46.5f - type / 11 * 44);
        selector.setMarkerType(gn2DSelector::MTYPE(type));
        selector.draw();
    }
    const GlintImage image = picture.read();
    image.keep("pictograms");
    const auto shape = [&](int type) { return litPixels(image, type % 11 * 44, 44 - type / 11 * 44, 44, 44); };
    for (int a = 0; a < 22; ++a) {
        for (int b = 0; b < a; ++b) {
            const std::vector<bool> first = shape(a), second = shape(b);
            EXPECT_GT(
                std::inner_product(first.begin(), first.end(), second.begin(), 0, std::plus<>(), std::not_equal_to<>()),
                15)
                << a << " and " << b;
        }
    }
}

TEST(GlintSelectors, AnAnnotationThatStartsOutsideTheViewportStillShows)
{
    GlintPicture picture(100, 40);
    picture.usePixelCoordinates();
    gn2DSelector selector;
    selector.setPos(40, 10);
    selector.setAnnotation("far too long label ");
    selector.setAnnotationPos(gn2DSelector::LEFT, -1, -1);
    selector.draw();
    expectTexts(picture.read(), {"label"}, 3);
}

TEST(GlintSelectors, ListsFindReuseSortAndCopy)
{
    gn2DSelectorList list = curveThrough({{8, 1}, {2, 9}, {5, 1}, {30, 1}});
    EXPECT_EQ(list.getSelector(1)->getPosY(), 4);
    EXPECT_EQ(list.findSelectorAt(5.4f, 1, false), list.getSelector(2));
    EXPECT_EQ(list.findSelectorAt(5.5f, 1, false), nullptr);
    list.getSelector(2)->editable(false);
    gn2DSelector *left, *right;
    list.findNextSelectors(5, &left, &right, true);
    EXPECT_TRUE(left == list.getSelector(2) && right == left);
    list.findNextSelectors(5, &left, &right, false);
    EXPECT_TRUE(left == list.getSelector(1) && right == list.getSelector(0));

    list.setCurrentSelector(list.getSelector(3));
    list.removeSelector(list.getSelector(0));
    list.removeSelector(list.getSelector(2));
    list.removeSelector(nullptr);
    gn2DSelectorList copy = list;
    list.removeAll();
    EXPECT_EQ(list.getCurrentSelector(), nullptr);
    EXPECT_EQ(copy.getSelector(copy.addSelector()), 2);
    copy.sortSelectors();
    EXPECT_EQ(copy.getNumSelectors(), 3);
    EXPECT_EQ(copy.getSelector(1)->getPosX(), 2);
    EXPECT_EQ(copy.getSelector(copy.getCurrentSelector()), 2);
    EXPECT_EQ(copy.getSelector(3), nullptr);
}

TEST(GlintSelectors, CurvesAreSampledAndModified)
{
    gn2DSelectorList list = curveThrough({{0, 0}, {10, 4}, {20, 1}});
    const auto profile = [&] {
        std::vector<float> samples(5);
        list.getIntensityProfile(samples.data(), 5, 8, 1);
        return samples;
    };
    EXPECT_EQ(profile(), (std::vector<float>{0, 4, 8, 5, 2}));
    list.manipulateSelectors(gn2DSelectorList::SCALE_UP);
    EXPECT_EQ(profile(), (std::vector<float>{0, 4, 8, 5.125f, 2.25f}));
    list.manipulateSelectors(gn2DSelectorList::INVERT);
    EXPECT_EQ(profile(), (std::vector<float>{8, 4, 0, 2.875f, 5.75f}));
    list = curveThrough({{3, 0}, {3, 4}});
    EXPECT_EQ(profile(), std::vector<float>(5, 4));
}

TEST(GlintSelectors, TheColourPickerGivesWhatItShows)
{
    GlintPicture picture(300, 300);
    picture.ortho(0, 1, 0, 1);
    gnColorSelector picker;
    picker.setColFieldsRoot(3);
    picker.draw();
    const GlintImage image = picture.read();
    image.keep("picker");
    for (const auto& [x, y] : {std::pair(7, 20), {37, 20}, {22, 150}, {37, 280}, {150, 77}, {212, 186}}) {
        ASSERT_TRUE(picker.evaluateSelection(x / 300.0f, y / 300.0f));
        EXPECT_NEAR(picker.getColor().r() * 255, image.at(x, y).r, 40);
        EXPECT_NEAR(picker.getColor().g() * 255, image.at(x, y).g, 40);
        EXPECT_NEAR(picker.getColor().b() * 255, image.at(x, y).b, 40);
    }
    ASSERT_TRUE(picker.evaluateSelection(0.5f, 0.5f));
    EXPECT_FALSE(picker.evaluateSelection(0.74f, 0.5f));
    EXPECT_NEAR(picker.getColor().r(), 0.854, 0.001);
    picker.setColFieldsRoot(1);
    ASSERT_TRUE(picker.evaluateSelection(0.02f, 0.5f));
    EXPECT_EQ(picker.getColor().getPacked(), 0xff000000u);
}

TEST(GlintAxes, CarryTheirNumbers)
{
    GlintPicture picture(400, 300);
    picture.ortho(-0.8, 1.4, -0.4, 1.25);
    gnAxis axes;
    axes.setAxisVisibility(1, 1, 0);
    axes.setAxisEnds(-0.5f, 1, 0, 1, 0, 1);
    axes.setAxisTicks(1, -0.5f, 0.1f, 1, 0, 1);
    axes.setAxisStepSizes(-0.25f, 0.1f, 1);
    axes.setAxisNumScale(1, 10, 1);
    axes.setAxisNumBias(0, 1, 0);
    axes.setAxisMarkerLength(0.06f, 0.06f, 0);
    axes.setAxisWingLength(0.06f, 0.06f, 0);
    axes.setAxisTexts("width", "height", "depth");
    axes.axisNumberingOn(1);
    axes.drawAxis();
    const GlintImage image = picture.read();
    image.keep("axes");
    expectTexts(
        image, {"-0.5", "-0.25", "0.25", "0.5", "0.75", "1", "2.0", "6.0", "10.0", "11", "width", "height"}, 3, 1);
    EXPECT_FALSE(showsText(image, "1.25", 3, 1));
    EXPECT_FALSE(showsText(image, "depth", 3, 1));
    EXPECT_FALSE(axes.isDirty());
}

TEST(GlintAxes, TicksAndRepetitionsAreCountedAndBadStepsGiveNone)
{
    GlintPicture picture(120, 120);
    picture.usePixelCoordinates();
    gnAxis axes;
    axes.setAxisOrigin(10.5f, 10.5f, 0);
    axes.setAxisVisibility(1, 0, 0);
    axes.setAxisEnds(0, 90, 0, 90, 0, 0);
    axes.setAxisTicks(0, 90, 0, 0, 0, 0);
    axes.setAxisMarkerLength(16, 0, 0);
    axes.subTickingOn(1, 0, 0);
    axes.setSubTickScale(0.5f, 0, 0);
    axes.setMultiAxis(1, 0, 0, 0, 0, 0);
    for (const auto& [step, ticks] :
         {std::pair(30.0f, 4), {40.0f, 3}, {0.0f, 0}, {NAN, 0}, {INFINITY, 0}, {1e-30f, 0}}) {
        axes.setAxisStepSizes(step, 1, 1);
        picture.clear();
        axes.drawAxis();
        const GlintImage image = picture.read();
        EXPECT_EQ(countLitRuns(image, 4), ticks) << step;
        EXPECT_EQ(countLitRuns(image, 8), std::max(2 * ticks - 1, 0)) << step;
        EXPECT_EQ(countLitRuns(image, 80), std::max(ticks - 1, 0)) << step;
    }

    axes.setAxisOrigin(100.5f, 10.5f, 0);
    axes.setAxisEnds(-95, 0, 0, 0, 0, 0);
    axes.setMultiAxis(0, 0, 0, 0, 0, 0);
    axes.setAxisStepSizes(30, 1, 1);
    for (const auto& [end, ticks] : {std::pair(-30.0f, 3), {-29.0f, 3}, {-31.0f, 2}, {0.0f, 4}}) {
        axes.setAxisTicks(-90, end, 0, 0, 0, 0);
        picture.clear();
        axes.drawAxis();
        EXPECT_EQ(countLitRuns(picture.read(), 4), ticks) << end;
    }
}

TEST(GlintFigures, BoxesHaveTwelveEdgesAndCrossesThreeLines)
{
    GlintPicture picture(10, 10);
    picture.usePixelCoordinates();
    const auto linesOf = [](gnWireFigure&& figure) {
        float buffer[200];
        glFeedbackBuffer(200, GL_3D, buffer);
        glRenderMode(GL_FEEDBACK);
        figure.draw(0xff0000ffu);
        std::set<std::set<std::vector<float>>> lines;
        for (int at = 0, end = glRenderMode(GL_RENDER); at < end; at += 7) {
            const float* line = buffer + at + 1;
            EXPECT_EQ((line[0] != line[3]) + (line[1] != line[4]) + (line[2] != line[5]), 1);
            lines.insert({std::vector(line, line + 3), std::vector(line + 3, line + 6)});
        }
        return lines.size();
    };
    EXPECT_EQ(linesOf(gnBox(1, 8, 2, 7, 3, 60)), 12u);
    EXPECT_EQ(linesOf(gnCross(1, 8, 2, 7, 3, 60)), 3u);
}

TEST(GlintCharts, ShowTheirStatistics)
{
    GlintPicture picture(700, 450);
    picture.ortho(0, 1, 0, 1);
    const std::vector<int16_t> samples = {1, 3, 9, 7, 4, 0};
    drawChart(samples, gnTools::INT16, {100.5f, 0}, {50, 10}, ~0u);
    picture.read().keep("chart");
    EXPECT_FALSE(glIsEnabled(GL_BLEND));

    picture.clear();
    drawChart(samples, gnTools::INT16, {100.5f, 0}, {50, 10}, ~0u << 12 & ~gnTools::MEDIAN);
    const GlintImage image = picture.read();
    expectTexts(image, {"Avr=125.50", "Avr=4.00", "StdDevX=18.71", "StdDevY=3.46"}, 3);
    expectTexts(image, {"2", "8", "10", "Y"}, 2, 1);
    picture.clear();
    drawChart(
        samples, gnTools::INT16, {100.5f, 0}, {50, 10}, gnTools::MEDIAN | gnTools::MEAN_Y | gnTools::STATISTICS_LABELS);
    expectTexts(picture.read(), {"Median=129.39"}, 3);
    picture.clear();
    drawChart(samples, gnTools::INT16, {100.5f, 0}, {50, 10}, gnTools::SAMPLE_LABELS);
    expectTexts(picture.read(), {"(120.50,9.00)"}, 3);

    picture.clear();
    drawChart(std::vector<float>{0}, gnTools::FLOAT, {-0.5f, 1000}, {5, 2.5f}, gnTools::AXES);
    expectTexts(picture.read(), {"-0.5", "0.5", "1.5", "4.5", "1000.5", "1001.5"}, 2, 1);
}

TEST(GlintCharts, PairsGiveYFirstAndBadSamplesDoNoHarm)
{
    GlintPicture picture(100, 100);
    picture.ortho(0, 1, 0, 1);
    drawChart(std::vector<double>{2, 10}, gnTools::DOUBLE_PAIRS, {0, 0}, {20, 8}, gnTools::POINTS | gnTools::MEDIAN);
    const GlintImage::Bounds bounds = picture.read().litBounds();
    EXPECT_NEAR(bounds.left, 45, 1);
    EXPECT_NEAR(bounds.top, 30, 1);
    drawChart(std::vector<float>{NAN, INFINITY, -3e38f, 0}, gnTools::FLOAT, {0, NAN}, {0, INFINITY}, ~0u);
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST(GlintTools, SumsDoNotOverflowAndBreaksComeFromTheProbe)
{
    std::vector<uint16_t> values(100 * 100 * 10, 60000);
    values[7] = 10000;
    uint16_t least, most;
    uint64_t sum;
    float mean;
    gnTools::getStat(values.data(), 100, 100, 10, &least, &most, &sum, &mean);
    EXPECT_TRUE(least == 10000 && most == 60000 && sum == 5999950000 && mean == 59999.5f);
    for (const auto& [value, digits] :
         {std::pair(500.0f, 0), {123.0f, 1}, {-7.0f, 2}, {0.5f, 3}, {0.049f, 5}, {0.001f, 6}}) {
        EXPECT_EQ(gnTools::getNumDigits(value), digits);
    }

    EXPECT_FALSE(gnBreakChecker().checkForBreakEvent());
    gnBreakChecker::setInputProbe([] { return true; });
    EXPECT_TRUE(gnBreakChecker().checkForBreakEvent());
    gnBreakChecker::setInputProbe(nullptr);
}

TEST(GlintHistogram, SortsValuesIntoBinsAndWritesThem)
{
    EXPECT_EQ(gnHistogram().getNumEntries(), 2);
    EXPECT_EQ(gnHistogram(10, 0).getNumEntries(), 11);
    EXPECT_EQ(gnHistogram(0, 100000).getNumEntries(), 4097);
    EXPECT_EQ(gnHistogram(5e12, 5e12).getEntryForVal(5e12), 0);

    gnHistogram histogram(0, 2.5, 17);
    EXPECT_TRUE(histogram.changeMappedEntry(0.1, 5));
    EXPECT_TRUE(histogram.changeMappedEntry(2.5, 7));
    EXPECT_FALSE(histogram.changeMappedEntry(2.6, 1));
    EXPECT_FALSE(histogram.changeMappedEntry(NAN, 1));
    const std::string path = testing::TempDir() + "histogram" + std::to_string(getpid());
    ASSERT_TRUE(histogram.saveHist(path.c_str()));
    std::ifstream file(path);
    EXPECT_EQ(
        std::string(std::istreambuf_iterator<char>(file), {}), "%Number of entries in histogram:    17\n"
                                                               "%Left border of histogram interval: 0\n"
                                                               "%Right border of histogram interval:2.5\n"
                                                               "%An entry with the minimum value:   0\n"
                                                               "%An entry with the maximum value:   16\n"
                                                               "%Minimum value != 0 in histogram:   5\n"
                                                               "%Maximum value in histogram:        7\n"
                                                               "%Entry #0-...:\n"
                                                               "5 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 \n"
                                                               "7 \n");
    std::remove(path.c_str());
    EXPECT_FALSE(histogram.saveHist("/dev/full"));
}

TEST(GlintHistogram, ItsChartIsNumberedByTheValues)
{
    GlintPicture picture(700, 450);
    picture.ortho(0, 1, 0, 1);
    gnHistogram histogram(-1000, 1000, 100);
    histogram.draw(0, 0, false);
    EXPECT_EQ(picture.read().countLit(), 0);
    for (int value = -990; value < 1000; value += 20) {
        histogram.changeMappedEntry(value, int(5000 * std::exp(-(value - 210) * (value - 210) / 1e5)));
    }
    histogram.draw(0, 0, false);
    const GlintImage image = picture.read();
    image.keep("histogram");
    expectTexts(image, {"-600", "-200", "600", "5000"}, 2, 1);
}
