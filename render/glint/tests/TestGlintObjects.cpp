#include "GlintPicture.h"
#include "gnBreakChecker.h"
#include "gnMulti.h"

#include <gtest/gtest.h>

#include <climits>
#include <random>

namespace {

constexpr uint32_t red = 0xff0000ff;
constexpr uint32_t blue = 0xffff0000;

using Switch = void (gnMulti::*)(short);
const std::pair<const char*, Switch> allParts[] = {
    {"points", &gnMulti::enablePointSet},
    {"volume", &gnMulti::enableVolume},
    {"contours", &gnMulti::enableContour},
    {"surface", &gnMulti::enableSurface}};

/// Two balls side by side, labelled 3 and 7, in 64 x 32 x 32 voxels of four pixels each.
class GlintObjects : public testing::Test
{
protected:
    GlintObjects()
    {
        for (int i = 0; i < 64 * 32 * 32; ++i) {
            const float distance = std::hypot(i % 32 - 16, i / 64 % 32 - 16, i / 64 / 32 - 16);
            values.push_back(uint16_t(std::clamp(14 - distance, 0.0f, 4.0f) * 15000));
            labels.push_back(distance >= 14 ? 0 : i % 64 < 32 ? 3 : 7);
        }
        scene.setData(values.data(), labels.data(), maskWords.data(), 64, 32, 32);
        picture.ortho(0, 64, 0, 32);
        glEnable(GL_LIGHT0);
        glEnable(GL_LIGHTING);
        glEnable(GL_DEPTH_TEST);
        glEnable(GL_BLEND);
        glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    }

    std::unique_ptr<gnMulti> makeObject(int label, uint32_t color)
    {
        auto object = std::make_unique<gnMulti>(label, &scene);
        object->setSegmentIndices(new int[1]{label}, 1);
        object->setExtends(0, 63, 0, 31, 0, 31);
        object->setQuality(1);
        object->setSurfaceColor(color);
        object->setVolumeColor(color);
        object->setIsoThresholdPoints(30000);
        object->setIsoThresholdContour(30000);
        object->setIsoThresholdSurface(30000);
        object->setContourStyle(gnMulti::Y_PLANES | gnMulti::Z_PLANES);
        object->setLineColor(0);
        object->setBoxColor(0);
        object->setBackgroundColor(0);
        return object;
    }

    GlintImage frameOf(std::initializer_list<gnMulti*> objects)
    {
        picture.clear();
        for (gnMulti* object : objects) {
            object->draw(0);
        }
        EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
        return picture.read();
    }

    GlintImage frameOfScene()
    {
        picture.clear();
        glDisable(GL_LIGHTING);
        scene.draw(0, 0);
        return picture.read();
    }

    GlintPicture picture{256, 128};
    std::vector<uint16_t> values, labels, maskWords = std::vector<uint16_t>(64 * 32 * 32);
    gnMultiRen scene;
};

/// A renderer with one row of voxels, a pixel each.
struct Row
{
    explicit Row(std::vector<uint16_t> voxels) : values(std::move(voxels))
    {
        picture.ortho(-0.5, 7.5, -0.5, 0.5);
        renderer.setData(values.data(), size);
        renderer.setRenderMode(GN_GRAD_REN_RENDER_POINTS);
    }

    GlintImage frame()
    {
        picture.clear();
        renderer.draw(0, 0, 0, 0);
        return picture.read();
    }

    GlintPicture picture{8, 1};
    std::vector<uint16_t> values;
    int size[3] = {int(values.size()), 1, 1};
    gnGradRen renderer;
};

gnVector3d directionOf(int index)
{
    return gnVector3d(gnPoint3d(gnGradientMap.at(index).data()));
}

} // namespace

TEST_F(GlintObjects, EachHasItsPlaceAndColourInAllFourForms)
{
    for (const auto& [name, enable] : allParts) {
        SCOPED_TRACE(name);
        const auto left = makeObject(3, red), right = makeObject(7, blue);
        EXPECT_EQ(frameOf({left.get(), right.get()}).countLit(), 0);
        (*left.*enable)(1);
        (*right.*enable)(1);
        const GlintImage image = frameOf({left.get(), right.get()});
        image.keep(std::string("objects-") + name);
        int bright[2] = {};
        for (int i = 0; i < 256 * 128; ++i) {
            const GlintPixel& pixel = image.pixels[i];
            const bool isLeft = i % 256 < 128;
            ASSERT_EQ(pixel.g + (isLeft ? pixel.b : pixel.r), 0);
            bright[isLeft] += pixel.r + pixel.b > 150;
        }
        EXPECT_GT(std::min(bright[0], bright[1]), 400);
        const GlintImage::Bounds bounds = image.litBounds();
        EXPECT_NEAR(bounds.left, 4 * (16 - 12), 5);
        EXPECT_NEAR(bounds.right, 4 * (48 + 12), 5);
    }
}

TEST_F(GlintObjects, TheNearerVolumeHidesTheOtherInEitherOrder)
{
    const auto near = makeObject(7, red), far = makeObject(3, blue);
    near->enableVolume(1);
    far->enableVolume(1);
    picture.ortho(-32, 0, 0, 32);
    glRotatef(-90, 0, 1, 0);
    for (const GlintImage& image : {frameOf({near.get(), far.get()}), frameOf({far.get(), near.get()})}) {
        EXPECT_GT(image.at(128, 64).r, 150);
        EXPECT_EQ(image.at(128, 64).b, 0);
    }
}

TEST_F(GlintObjects, FollowTheirSettingsTheMaskAndNewData)
{
    scene.getMaskUndo()->draw(GN_MASK_VOLUME, 2, GN_MASK_SET, 0);
    for (const auto& [name, enable] : allParts) {
        SCOPED_TRACE(name);
        scene.setData(values.data(), labels.data(), maskWords.data(), 64, 32, 32);
        const auto object = makeObject(3, red);
        const auto frame = [&] { return frameOf({object.get()}); };
        (*object.*enable)(1);
        EXPECT_LT(frame().litBounds().right, 128);
        object->setSegmentIndices(new int[2]{7, 70000}, 2);
        EXPECT_GT(frame().litBounds().left, 128);
        object->setSegmentIndices(nullptr, 0);
        EXPECT_GT(frame().litBounds().right - frame().litBounds().left, 200);
        object->setExtends(-9, 16, 0, INT_MAX, 0, 31);
        EXPECT_NEAR(frame().litBounds().right, 66, 3);
        object->setSurfaceColor(blue);
        object->setVolumeColor(blue);
        const GlintImage recolored = frame();
        EXPECT_TRUE(std::none_of(recolored.pixels.begin(), recolored.pixels.end(), [](GlintPixel p) { return p.r; }));

        object->setMaskMask(2);
        EXPECT_EQ(frame().countLit(), 0);
        scene.masking(0);
        EXPECT_EQ(frame().maxDifference(recolored), 0);
        scene.masking(1);

        const std::vector<uint16_t> smaller(8);
        scene.setData(smaller.data(), nullptr, nullptr, 2, 2, 2);
        EXPECT_EQ(frame().countLit(), 0);
        scene.setData(nullptr, nullptr, nullptr, 0, 0, 0);
        EXPECT_EQ(frame().countLit(), 0);
    }
}

TEST_F(GlintObjects, OneVoxelShowsAndEmptyExtentsDrawNothing)
{
    gnMulti fresh(-1, &scene);
    for (const auto& part : allParts) {
        (fresh.*part.second)(1);
    }
    EXPECT_EQ(frameOf({&fresh}).countLit(), 0);
    fresh.setExtends(2, 30, 2, 30, 2, 30);
    fresh.setQuality(NAN);
    frameOf({&fresh}).keep("objects-framed");

    const auto object = makeObject(3, red);
    object->enablePointSet(1);
    object->setExtends(16, 16, 16, 16, 16, 16);
    EXPECT_EQ(frameOf({object.get()}).countLit(), 1);
}

TEST_F(GlintObjects, TheSceneMixesTheTablesOfThoseWhoClaimALabel)
{
    const auto first = makeObject(3, red);
    auto second = makeObject(3, blue);
    first->getLut(1);
    second->getLut(1);
    GlintImage image = frameOfScene();
    image.keep("objects-scene");
    EXPECT_NEAR(image.at(64, 64).r, image.at(64, 64).b, 1);
    const int halfRed = image.at(64, 64).r;
    EXPECT_GT(halfRed, 50);
    EXPECT_EQ(image.at(64, 64).g, 0);
    EXPECT_GT(image.at(192, 64).g, 100);

    unsigned* numbers;
    unsigned count;
    scene.findAllSegIndices(&numbers, &count);
    EXPECT_EQ(std::vector(numbers, numbers + count), (std::vector{0u, 0u, 0u, 1u}));
    delete[] numbers;

    second->setId(-1);
    second.reset();
    first->setSegmentIndices(new int[2]{0, 3}, 2);
    image = frameOfScene();
    EXPECT_NEAR(image.at(64, 64).r, 2 * halfRed, 4);
    EXPECT_EQ(image.at(64, 64).b, 0);
    EXPECT_GT(image.at(192, 64).g, 100);

    scene.enableSubSet(1);
    scene.setSubVolume(0, 32, 0, UINT_MAX, 16, 0);
    EXPECT_NEAR(frameOfScene().litBounds().right, 4 * 28, 8);
}

TEST_F(GlintObjects, WaitingInputStopsThemAndTheNextFrameIsWhole)
{
    const auto object = makeObject(3, red);
    object->enableVolume(1);
    object->enablePointSet(1);
    const GlintImage whole = frameOf({object.get()});
    gnBreakChecker::setInputProbe([] { return true; });
    EXPECT_EQ(frameOf({object.get()}).countLit(), 0);
    EXPECT_EQ(scene.draw(0, 0), 1);
    gnBreakChecker::setInputProbe(nullptr);
    EXPECT_EQ(frameOf({object.get()}).maxDifference(whole), 0);
    EXPECT_EQ(scene.draw(0, 0), 0);
}

TEST(GlintGradients, EveryVectorFindsANearDirection)
{
    std::mt19937 random(3);
    std::normal_distribution<float> number;
    for (int i = 0; i < 20000; ++i) {
        gnVector3d v(number(random), number(random), number(random));
        const int searched = gnGradShader::getGradientIndex(v.x(), v.y(), v.z());
        const int hashed = gnGradShader::hashGradientIndex(v.x(), v.y(), v.z());
        ASSERT_GT(directionOf(searched).dot(v.norm()), 0.88);
        ASSERT_GT(directionOf(hashed).dot(v), 0.84);
    }
    EXPECT_EQ(gnGradShader::getGradientIndex(0.0005f, 0, 0), 0);
    EXPECT_EQ(gnGradShader::hashGradientIndex(NAN, 0, 0), 0);
}

TEST(GlintGradients, VoxelsAreCodedWithTheWayDownhill)
{
    std::vector<uint16_t> volume;
    for (int i = 0; i < 3 * 4 * 5; ++i) {
        volume.push_back(uint16_t(1000 + 341 * (i / 3 % 4)));
    }
    gnGradShader::codeGradients(volume.data(), 3, 4, 5, 1, 0xffff);
    EXPECT_EQ(volume.front() & 511, 0);
    EXPECT_EQ(volume.back() & 511, 511);
    for (uint16_t voxel : volume) {
        ASSERT_LT(directionOf(voxel >> 9).y(), -0.9);
    }
    std::vector<uint16_t> flat(8, 77);
    gnGradShader::codeGradients(flat.data(), 2, 2, 2, 1, 0xffff);
    EXPECT_EQ(flat, std::vector<uint16_t>(8));
}

TEST(GlintGradients, TablesColourTheirLabelsWithAndWithoutLight)
{
    const int towards = gnGradShader::getGradientIndex(0, 0, 1), away = gnGradShader::getGradientIndex(0, 0, -1);
    Row row({uint16_t(towards << 9 | 511), uint16_t(away << 9 | 511), 511, 0xffff});
    const uint16_t labels[] = {5, 5, 5, 5};
    gnLookUpTable9 table(5);
    table.setColor(1, 0.5f, 0, 0.75f, 0);
    gnLookUpTable9* tables[] = {&table};
    row.renderer.setSegVol(labels, row.size);
    row.renderer.setLuts(tables, 1);
    for (short unlit : {1, 0}) {
        row.renderer.dataIs9Of16On(unlit);
        EXPECT_EQ(row.frame().at(1, 0), (GlintPixel{255, 127, 0, 191}));
        EXPECT_EQ(row.frame().at(3, 0), GlintPixel());
    }

    gnGradShader shader;
    shader.setLightSourceDir(0, 0, 2);
    shader.setDiffuseColor(0.1f, 0.1f, 0.1f);
    shader.setSpecularColor(0.5f, 0, 0);
    shader.setShininess(0.02f);
    row.renderer.setShader(&shader);
    const GlintImage lit = row.frame();
    const float facing = directionOf(towards).z();
    EXPECT_NEAR(lit.at(0, 0).r, 255 * (0.2 + 0.1 * facing + 0.5 * facing * facing), 2);
    EXPECT_NEAR(lit.at(1, 0).r, 255 * (0.2 + 0.1 * directionOf(away).z()), 2);
    EXPECT_EQ(lit.at(2, 0), (GlintPixel{51, 51, 51, 191}));

    shader.setLightSourceDir(1, 0, 0);
    shader.setDiffuseColor(1, 1, 1);
    const GlintImage orthographic = row.frame();
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    glFrustum(-0.45, 0.35, -0.05, 0.05, 1, 100);
    glMatrixMode(GL_MODELVIEW);
    glTranslatef(-4, 0, -10);
    EXPECT_EQ(row.frame().maxDifference(orthographic), 0);
    row.renderer.renderGradients();
    EXPECT_EQ(glGetError(), GLenum(GL_NO_ERROR));
}

TEST(GlintGradients, TheLightStandsStillWhereverTheVolumeTurns)
{
    // By half a turn; its slices are five voxels thick.
    const float modelView[16] = {-1, 0, 0, 0, 0, 1, 0, 0, 0, 0, -5, 0, 0, 0, 0, 1};
    const std::vector<uint16_t> white(4 * gnGradShader::numIntensities, 511);
    std::vector<uint32_t> words(gnGradShader::numDirections * gnGradShader::numIntensities);
    gnGradShader shader;
    shader.setAmbientColor(0, 0, 0);
    shader.setShininess(0.01f);
    for (const bool isHighlight : {false, true}) {
        shader.setDiffuseColor(!isHighlight, 0, 0);
        shader.setSpecularColor(isHighlight, 0, 0);
        shader.setLightSourceDir(!isHighlight, 0, isHighlight);
        shader.updateLUTLookup(modelView);
        shader.shadeLut(words.data(), white.data());
        const int index = gnGradShader::getGradientIndex(isHighlight ? 0 : -1, 0, -1);
        const gnVector3d across = directionOf(index);
        const gnVector3d normal = gnVector3d(-across.x(), across.y(), -across.z() / 5).norm();
        EXPECT_NEAR(words[512 * index + 511] >> 24, 255 * (isHighlight ? normal.z() : normal.x()), 2) << isHighlight;
    }
}

TEST(GlintGradients, ModesLabelsAndMasksChooseThePoints)
{
    Row row({0, 1, 2, 3});
    gnLookUpArray16 colors;
    const uint32_t words[] = {red, red, 0, blue};
    std::copy_n(words, 4, colors.getDefaultLutPtr());
    colors.createEntry(1, 1);
    row.renderer.setUserLut(&colors);
    const auto drawn = [&](GN_GRAD_REN_RENDER_MODES mode) {
        float buffer[100];
        row.renderer.setRenderMode(mode);
        glFeedbackBuffer(100, GL_2D, buffer);
        glRenderMode(GL_FEEDBACK);
        row.renderer.draw(0, 1, 1, 1);
        std::string columns;
        for (int at = 0, end = glRenderMode(GL_RENDER); at < end; at += 3) {
            columns += std::to_string(int(buffer[at + 1]));
        }
        return columns;
    };
    EXPECT_EQ(drawn(GN_GRAD_REN_RENDER_POINT_MASK), "123");
    const uint16_t labels[] = {0, 1, 0, 0};
    row.renderer.setSegVol(labels, row.size);
    const int otherSize[] = {2, 2, 1};
    row.renderer.setSegVol(row.values.data(), otherSize);
    EXPECT_EQ(drawn(GN_GRAD_REN_RENDER_POINT_LUT_MASK), "03");

    gnMask fitting(4, 1, 1), other(2, 1, 1);
    fitting.maskSet(2, 0, 0, 1);
    other.maskSet(0, 0, 0, 1);
    row.renderer.setMask(&fitting);
    EXPECT_EQ(drawn(GN_GRAD_REN_RENDER_POINTS), "013");
    row.renderer.setMask(&other);
    EXPECT_EQ(drawn(GN_GRAD_REN_RENDER_POINTS), "0123");
    row.renderer.setData(row.values.data(), otherSize);
    EXPECT_EQ(row.renderer.getSegVol(), nullptr);
}
