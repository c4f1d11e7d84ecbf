#include "GlintVolumeScene.h"
#include "gnFSVR.h"
#include "gnMaskUndo.h"
#include "gnView.h"
#include "kxSystemInfo.h"

#include <dlfcn.h>

#include <algorithm>
#include <cmath>
#include <random>

namespace {

/// While it is above 0, OpenGL runs out of memory at every 40th texture, and this falls by one.
int memoryFailures = 0;
bool isOutOfMemory = false;
int newTextures = 0;
uint64_t freeMemory = UINT64_MAX;

template <class Function> Function* findReal(Function*, const char* name)
{
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

} // namespace

extern "C" __attribute__((visibility("default"))) void glTexImage2D(
    GLenum target, GLint level, GLint format, GLsizei width, GLsizei height, GLint border, GLenum layout, GLenum type,
    const void* texels)
{
    static const auto real = findReal(&glTexImage2D, "glTexImage2D");
    ++newTextures;
    static int count = 0;
    if (memoryFailures > 0 && ++count % 40 == 0) {
        --memoryFailures;
        isOutOfMemory = true;
        return;
    }
    real(target, level, format, width, height, border, layout, type, texels);
}

extern "C" __attribute__((visibility("default"))) GLenum glGetError()
{
    static const auto real = findReal(&glGetError, "glGetError");
    return std::exchange(isOutOfMemory, false) ? GL_OUT_OF_MEMORY : real();
}

uint64_t kx::SystemInfo::getFreeMemory()
{
    return freeMemory;
}

namespace {

int constant(int, int, int)
{
    return 255;
}

int noise(int x, int y, int z)
{
    return (x * 7919 + y * 104729 + z * 1299709 + x * y * z) % 251;
}

int countTextures()
{
    int count = 0;
    for (GLuint name = 1; name < 5000; ++name) {
        count += glIsTexture(name);
    }
    return count;
}

void placeBall(gnMask& mask, float x, float y, float z, float radius)
{
    const float toMask[16] = {radius, 0, 0, 0, 0, radius, 0, 0, 0, 0, radius, 0, x, y, z, 1};
    const float f = 1 / radius;
    const float toObject[16] = {f, 0, 0, 0, 0, f, 0, 0, 0, 0, f, 0, -x * f, -y * f, -z * f, 1};
    mask.setTransform(toMask, toObject);
}

/// The vertices that a frame emits in pixel coordinates, as (x, y, red).
std::vector<std::array<int, 3>> emittedPoints(GlintVolumeScene& scene, std::array<int, 3> steps)
{
    std::vector<float> buffer(100000);
    glFeedbackBuffer(GLsizei(buffer.size()), GL_3D_COLOR, buffer.data());
    glRenderMode(GL_FEEDBACK);
    scene.renderer.draw(0, steps[0], steps[1], steps[2]);
    const int count = glRenderMode(GL_RENDER);
    std::vector<std::array<int, 3>> points;
    for (int i = 0; i < count; i += 8) {
        points.push_back(
            {int(std::lround(buffer[i + 1])), int(std::lround(buffer[i + 2])), int(std::lround(buffer[i + 4] * 255))});
    }
    return points;
}

class GlintVolumes : public testing::Test
{
protected:
    GlintVolumes()
    {
        picture.usePixelCoordinates();
        blendLikeAScene();
    }

    GlintPicture picture{64, 64};
};

} // namespace

// Textures

TEST_F(GlintVolumes, OpacitiesAddUpAlongEveryAxis)
{
    const struct
    {
        int extent, first, count;
        float voxelSize;
        unsigned interpolated;
    } cases[] = {{3, 0, 3, 1, 0},     {8, 0, 8, 1, 0},     {30, 0, 30, 1, 0},   {140, 122, 8, 1, 0},
                 {140, 125, 1, 1, 0}, {140, 126, 1, 1, 0}, {140, 125, 3, 1, 0}, {140, 139, 500, 1, 0},
                 {8, 0, 8, 2.5f, 0},  {8, 0, 8, 0.5f, 0},  {140, 124, 4, 1, 2}};
    for (const auto& row : cases) {
        for (int direction = 1; direction <= 6; ++direction) {
            const int axis = gnView::sliceAxisOf(short(direction));
            std::array size{4, 4, 4};
            size[axis] = row.extent;
            GlintVolumeScene scene(size, constant);
            scene.table.setColor(1, 1, 1, 0.1f, 0);
            int box[3][2] = {{0, 4}, {0, 4}, {0, 4}};
            box[axis][0] = row.first;
            box[axis][1] = row.first + row.count;
            float voxelSize[3] = {7, 7, 7};
            voxelSize[axis] = row.voxelSize;
            scene.params().setSubVolume(gnBBox(box));
            scene.params().setVoxelSize(voxelSize);
            scene.params().setAlphaAdjust(1);
            scene.params().setInterpolSlices(row.interpolated, row.interpolated, row.interpolated);
            scene.lookAlong(picture, direction);

            const int slices = std::min(row.count, row.extent - row.first) * int(row.interpolated + 1);
            EXPECT_NEAR(scene.draw(picture).at(32, 32).r, 255 * (1 - std::pow(0.9, slices * row.voxelSize)), 4)
                << "case " << &row - cases << ", direction " << direction;
        }
    }
}

TEST_F(GlintVolumes, TheSameWayHidesTheSameFromEverySide)
{
    const int edge = 60;
    GlintVolumeScene scene({edge, edge, edge / 2}, constant);
    scene.params().setVoxelSize(1, 1, 2);
    scene.params().setAlphaAdjust(1);
    for (const float opacity : {0.005f, 0.03f, 0.1f}) {
        scene.table.setColor(1, 1, 1, opacity, 0);
        for (int turn = 0; turn < 36; ++turn) {
            const double yaw = turn % 12 * M_PI / 6 + 0.1, pitch = (turn / 12 - 1) * 0.6;
            picture.ortho(-40, 40, -40, 40);
            glRotated(pitch * 180 / M_PI, 1, 0, 0);
            glRotated(yaw * 180 / M_PI, 0, 1, 0);
            glScalef(1, 1, 2);
            glTranslatef(-edge / 2, -edge / 2, -edge / 4);
            const double sight[] = {std::sin(yaw) * std::cos(pitch), std::sin(pitch), std::cos(yaw) * std::cos(pitch)};
            const double way = edge / std::max({std::abs(sight[0]), std::abs(sight[1]), std::abs(sight[2])});
            for (auto mode : {GN_VOL_REN_RENDER_TEXTURE, GN_VOL_REN_RENDER_FSVR_GREY}) {
                scene.renderer.setRenderMode(mode);
                EXPECT_NEAR(scene.draw(picture).at(32, 32).r / 255.0, 1 - std::pow(1 - opacity, way), 0.04)
                    << opacity << ", turn " << turn << ", mode " << mode;
            }
        }
    }
}

TEST_F(GlintVolumes, FaintOpacitiesAddUpToo)
{
    GlintVolumeScene scene({3, 3, 500}, constant);
    scene.params().setVoxelSize(0.5f, 0.5f, 0.5f);
    scene.params().setAlphaAdjust(1);
    for (float opacity : {0.0005f, 0.002f, 0.007f}) {
        scene.table.setColor(1, 1, 1, opacity, 0);
        for (auto mode : {GN_VOL_REN_RENDER_POLY_GRID, GN_VOL_REN_RENDER_TEXTURE, GN_VOL_REN_RENDER_FSVR_GREY}) {
            scene.renderer.setRenderMode(mode);
            EXPECT_NEAR(scene.draw(picture).at(1, 1).r, 255 * (1 - std::pow(1 - opacity, 250)), 12)
                << opacity << ' ' << mode;
        }
    }
}

TEST_F(GlintVolumes, HiddenVoxelsAreInvisibleUnderEveryTableAndEquation)
{
    // The lowest value, 0, is opaque red.
    GlintVolumeScene scene({9, 9, 3}, [](int, int, int z) { return z == 0 ? 200 : 0; });
    scene.table.setElement(0, 0xff0000ff);
    scene.table.setElement(200, 0xff00c000);
    gnMask mask(9, 9, 3);
    std::fill_n(mask.getMaskData() + 81, 2 * 81, 1);
    scene.params().setMaskVolume(&mask);
    for (GLenum equation : {GL_FUNC_ADD, GL_MIN, GL_MAX}) {
        for (auto mode : {GN_VOL_REN_RENDER_POLY_GRID, GN_VOL_REN_RENDER_TEXTURE, GN_VOL_REN_RENDER_FSVR_COLOR}) {
            if (equation == GL_MIN && mode == GN_VOL_REN_RENDER_FSVR_COLOR) {
                continue;
            }
            scene.renderer.setRenderMode(mode);
            glBlendEquation(equation);
            picture.clear();
            glClearColor(equation == GL_MIN, equation == GL_MIN, equation == GL_MIN, 0);
            glClear(GL_COLOR_BUFFER_BIT);
            scene.renderer.draw(0, 1, 1, 1);
            const GlintPixel pixel = picture.read().at(4, 4);
            EXPECT_TRUE(pixel.r == 0 && std::abs(pixel.g - 0xc0) < 3) << pixel << ' ' << equation << ' ' << mode;
        }
    }
}

TEST_F(GlintVolumes, WithoutTextureMemoryTheReducedVolumeShows)
{
    GlintVolumeScene scene({256, 256, 40}, [](int x, int, int) { return x % 2 ? 250 : 120; });
    glTranslatef(0.125f, 0, 0);
    glScalef(0.25f, 0.25f, 1);
    const GlintImage full = scene.draw(picture);
    const GlintImage reduced = scene.draw(picture, {1, 1, 1}, 1);
    EXPECT_GT(full.maxDifference(reduced), 0);
    for (int failures : {1, 2}) {
        scene.renderer.updateData();
        memoryFailures = failures;
        testing::internal::CaptureStderr();
        for (int frame = 0; frame < 2; ++frame) {
            EXPECT_EQ(scene.draw(picture).maxDifference(failures == 1 ? full : reduced), 0) << failures;
        }
        const std::string complaint = "Textures not valid (maybe not enough memory). Cannot draw.";
        const std::string errors = testing::internal::GetCapturedStderr();
        EXPECT_EQ(errors.find(complaint) != std::string::npos, failures == 2);
        EXPECT_EQ(errors.find(complaint), errors.rfind(complaint));
    }
    // Textures in the system's memory never fail.
    scene.renderer.updateData();
    freeMemory = 4 << 20;
    EXPECT_EQ(scene.draw(picture).maxDifference(reduced), 0);
    freeMemory = 1 << 30;
    EXPECT_EQ(scene.draw(picture).maxDifference(full), 0);
    // Just enough for one axis, whose textures serve the next frames, and other tables with less.
    scene.renderer.updateData();
    freeMemory = 8 << 20;
    EXPECT_EQ(scene.draw(picture).maxDifference(full), 0);
    newTextures = 0;
    EXPECT_EQ(scene.draw(picture).maxDifference(full), 0);
    freeMemory = 4 << 20;
    scene.table.setElement(1, 0xff0000ff);
    EXPECT_EQ(scene.draw(picture).maxDifference(full), 0);
    EXPECT_EQ(newTextures, 0);
    // A cut loads only what it touches, and that once. Shading takes more than the textures had.
    gnMask mask(256, 256, 40);
    scene.params().setMaskVolume(&mask);
    freeMemory = 8 << 20;
    scene.draw(picture);
    const int all = std::exchange(newTextures, 0);
    placeBall(mask, 40, 40, 20, 5);
    mask.draw(GN_MASK_SPHERE, 1, GN_MASK_SET, 1);
    scene.draw(picture);
    EXPECT_LT(std::exchange(newTextures, 0), all / 2);
    scene.draw(picture);
    EXPECT_EQ(newTextures, 0);
    scene.renderer.updateData();
    scene.draw(picture);
    newTextures = 0;
    scene.draw(picture);
    EXPECT_EQ(newTextures, 0);
    freeMemory = 4 << 20;
    scene.params().setShading(1);
    EXPECT_EQ(scene.draw(picture).maxDifference(scene.draw(picture, {1, 1, 1}, 1)), 0);
    freeMemory = UINT64_MAX;
}

TEST_F(GlintVolumes, TheMaximumEquationShowsTheMaximumOfEachRay)
{
    glBlendEquation(GL_MAX);
    GlintVolumeScene scene({40, 33, 140}, [](int x, int y, int z) { return noise(x, y, z) * (x + y + 20) / 100; });
    scene.table.setChannel(3, 1);
    for (auto mode : {GN_VOL_REN_RENDER_TEXTURE, GN_VOL_REN_RENDER_FSVR_GREY}) {
        scene.renderer.setRenderMode(mode);
        const GlintImage image = scene.draw(picture);
        for (int i = 0; i < 40 * 33; ++i) {
            int largest = 0;
            for (int z = 0; z < scene.size[2]; ++z) {
                largest = std::max<int>(largest, scene.at(i % 40, i / 40, z));
            }
            ASSERT_NEAR(image.at(i % 40, i / 40).g, largest, mode == GN_VOL_REN_RENDER_TEXTURE ? 0 : 2)
                << mode << ' ' << i;
        }
    }
}

TEST_F(GlintVolumes, EachStepOfAMaskShowsInTheNextFrame)
{
    const GlintVariable bricks("GN_BRICK_SIZE", "32:32:32");
    glBlendFunc(GL_ONE, GL_ONE);
    // Each shown voxel adds 3. Pixels lie between voxels, so that the borders of bricks count too.
    GlintVolumeScene scene({62, 61, 35}, [](int, int, int) { return 3; });
    gnMaskUndo mask(62, 61, 35, nullptr, 3);
    mask.setMaxUndoTime(0);
    scene.params().setMaskVolume(&mask);
    scene.params().setMaskMask(2);
    std::mt19937 random(5);
    int changes = 0;
    GlintImage before = picture.read();
    for (int step = 0; step < 80; ++step) {
        placeBall(mask, float(random() % 62), float(random() % 61), float(random() % 35), float(2 + random() % 12));
        const int choice = random() % 8;
        if (choice < 3) {
            choice < 2 ? mask.undo(1 + random() % 2) : mask.redo(1);
        } else {
            mask.draw(choice == 3 ? GN_MASK_DILATE : choice == 4 ? GN_MASK_ERODE : GN_MASK_SPHERE, 3, GN_MASK_XOR, 3);
        }
        scene.lookAlong(picture, 1 + step / 4 % 6);
        glTranslatef(0.5f, 0.5f, 0.5f);
        const GlintImage image = scene.draw(picture);

        GlintVolumeScene cut(scene.size, [&](int x, int y, int z) { return mask.getMask(x, y, z) & 2 ? 0 : 3; });
        ASSERT_EQ(image.maxDifference(cut.draw(picture)), 0) << "step " << step;
        changes += step % 4 && image.maxDifference(before) > 0;
        before = image;
    }
    EXPECT_GT(changes, 30);
}

TEST_F(GlintVolumes, AMaskCountsOnlyWhileItHasTheVolumesSize)
{
    GlintVolumeScene scene({9, 9, 9}, constant);
    gnMask fitting(9, 9, 9);
    gnMask smaller(9, 9, 2);
    gnMask empty(0, 0, 0);
    fitting.draw(GN_MASK_FILL, 1, GN_MASK_SET, 1);
    smaller.draw(GN_MASK_FILL, 1, GN_MASK_SET, 1);
    glTranslatef(5.25f, 5.25f, 0);
    for (int mode = 0; mode <= GN_VOL_REN_RENDER_FSVR_GREY; ++mode) {
        scene.renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(mode));
        for (gnMask* mask : {&fitting, &smaller, &fitting, &empty}) {
            scene.params().setMaskVolume(mask);
            EXPECT_EQ(scene.draw(picture).countLit() == 0, mask == &fitting) << mode;
        }
    }
    scene.renderer.setRenderMode(GN_VOL_REN_RENDER_TEXTURE);
    scene.params().setMaskVolume(&fitting);
    scene.params().setZeroElement(0x1ff);
    EXPECT_EQ(scene.draw(picture).countLit(), 81);
}

TEST_F(GlintVolumes, ANewTableReachesStacksThatWerePreloadedWithTheOldOne)
{
    GlintVolumeScene scene({60, 60, 60}, noise);
    for (int frames = 0; frames < 6; ++frames) {
        scene.renderer.updateData();
        scene.table.setColor(1, 0, 0, 1, 0);
        scene.lookAlong(picture, 2);
        for (int frame = 0; frame < frames; ++frame) {
            scene.draw(picture);
        }
        scene.table.setColor(0, 1, 0, 0.5f, 0);
        for (int direction : {4, 2, 5}) {
            scene.lookAlong(picture, direction);
            const GlintPixel pixel = scene.draw(picture).at(32, 32);
            EXPECT_TRUE(pixel.r == 0 && pixel.g > 250) << pixel << " after " << frames;
        }
    }
}

TEST_F(GlintVolumes, ANewTableNeedsNeitherNewTexturesNorTheVoxelsAgain)
{
    const GlintVolumeScene scene({4, 4, 4}, noise);
    gnTextureBrick brick(scene.voxels.data(), 4, 4, 4, 0, 0, 0, 32, 32, 32);
    brick.getRenderParams()->setSubVolume(0, 4, 0, 4, 0, 4);
    int loads = 0;
    const auto count = [](gnTextureBrick*, void* total, void*, GN_TBR_CALLBACKS) { ++*static_cast<int*>(total); };
    brick.setCallback(GN_TBR_LOAD_END, count, &loads);
    // Only the third frame preloads: the first has a new table, and the second no budget.
    for (auto [budget, textures] : {std::pair{INT32_MAX, 4}, {0, 4}, {INT32_MAX, 12}}) {
        brick.draw(2, 1, 1, 1, budget);
        EXPECT_EQ(countTextures(), textures);
    }
    EXPECT_EQ(loads, 3);

    int budget = INT32_MAX;
    brick.setLut(gnByteTable{}.data());
    picture.clear();
    brick.draw(2, 1, 1, 1, budget);
    EXPECT_EQ(picture.read().countLit(), 0);
    EXPECT_EQ(countTextures(), 12);
    EXPECT_EQ(loads, 3);
}

TEST_F(GlintVolumes, TheReducedVolumeLooksLikeTheFullOne)
{
    GlintVolumeScene scene({256, 256, 100}, [](int x, int y, int) { return x % 2 ? y / 2 : y / 2 + 100; });
    scene.table.setChannel(3, 0.1f);
    scene.params().setAlphaAdjust(1);
    scene.params().setSubVolume(40, 52, 40, 200, 0, 20);
    gnMask mask(256, 256, 100);
    scene.params().setMaskVolume(&mask);
    int announcements = 0;
    for (int type : {gnVolRen::LowResStart, gnVolRen::LowResEnd}) {
        scene.renderer.setBVCallback(
            type, [](void*, void* count, void*) { ++*static_cast<int*>(count); }, &announcements);
    }
    for (int direction : {2, 6}) {
        scene.lookAlong(picture, direction);
        glTranslatef(128, 128, 50);
        glScalef(0.25f, 0.25f, 0.25f);
        glTranslatef(-128, -128, -50);
        const GlintImage full = scene.draw(picture);
        EXPECT_GT(full.countLit(), 100);
        EXPECT_LE(scene.draw(picture, {1, 1, 1}, 1).maxDifference(full), 10) << direction;
    }
    EXPECT_EQ(announcements, 2);

    scene.table.setElement(0, 0u);
    const GlintImage unmasked = scene.draw(picture, {1, 1, 1}, 1);
    placeBall(mask, 48, 160, 10, 30);
    mask.draw(GN_MASK_SPHERE, 1, GN_MASK_OR, 1);
    const GlintImage masked = scene.draw(picture, {1, 1, 1}, 1);
    EXPECT_FALSE(masked.at(41, 40).isLit());
    EXPECT_TRUE(unmasked.at(41, 40).isLit());
    EXPECT_EQ(masked.at(41, 20), unmasked.at(41, 20));
}

TEST_F(GlintVolumes, BrickSizesFollowTheHardwareAndTheEnvironment)
{
    const std::vector<std::uint8_t> voxels(300 * 200 * 100);
    const struct
    {
        const char *name, *value;
        std::array<unsigned, 3> extents, brick;
        int count;
    } cases[] = {
        {nullptr, nullptr, {300, 200, 100}, {128, 128, 128}, 6},
        {"GN_GEFORCE", "", {300, 200, 100}, {256, 256, 128}, 2},
        {"GN_BRICK_SIZE", "16:300:1000", {100, 100, 100}, {32, 75, 62}, 16},
        {"GN_BRICK_SIZE", "32:32:32", {1, 2, 60}, {4, 4, 32}, 2},
        {"GN_BRICK_SIZE", "32:32", {9, 9, 9}, {128, 128, 128}, 1},
        {"GN_BRICK_SIZE", "32:32:32x", {9, 9, 9}, {128, 128, 128}, 1},
        {"GN_ONE_BRICK", "", {30, 200, 1}, {32, 128, 32}, 2}};
    for (const auto& row : cases) {
        const GlintVariable variable(row.name, row.value);
        gnTextureVolume volume(voxels.data(), row.extents.data(), std::array{0u, 0u, 0u}.data());
        int count = 0;
        const auto countBrick = [](gnTextureVolume*, gnTextureBrick*, void* bricks, void*, GN_TVO_CALLBACKS) {
            ++*static_cast<int*>(bricks);
        };
        volume.setCallback(GN_TVO_BRICK_DRAW_END, countBrick, &count);
        volume.getRenderParams()->setSubVolume(0, 999, 0, 999, 0, 999);
        volume.draw();
        std::array<unsigned, 3> brick;
        volume.getBrickSize(brick.data());
        EXPECT_EQ(brick, row.brick);
        EXPECT_EQ(count, row.count);
    }

    const std::pair<const char*, int> renderers[] = {{"irix", 1},      {"REx", 2},    {"IMPACT/2", 3}, {"CRIME", 4},
                                                     {"GeForce 9", 4}, {"wcgdrv", 6}, {"I", 5}};
    const GlintVariable variable("GN_GEFORCE", "");
    for (const auto& [name, machine] : renderers) {
        EXPECT_EQ(gnTextureBrick::getMachineType(name), machine) << name;
    }
}

TEST_F(GlintVolumes, TexelModesAndMipMapsChangeThePicture)
{
    const std::uint8_t voxels[] = {0, 1, 0, 1, 0, 1};
    gnByteTable table{0xff000000, 0xff00c864};
    gnTextureVolume volume(voxels, 6, 1, 1, 0, 0, 0);
    volume.setLut(table.data());
    gnRenderParams& params = *volume.getRenderParams();
    params.setSubVolume(0, 6, 0, 1, 0, 1);
    const auto pixelOf = [&](float zoom, int x) {
        picture.clear();
        glLoadIdentity();
        glScalef(zoom, 1, 1);
        volume.draw();
        return picture.read().at(x, 0);
    };
    // Three quarters of the way from the first voxel to the second.
    const int redAndGreen[8][2] = {{100, 200}, {75, 150}, {100, 100}, {75, 75},
                                   {102, 204}, {76, 153}, {102, 102}, {76, 76}};
    for (unsigned mode = 0; mode < 8; ++mode) {
        params.setTexelMode(gnRenderParams::GN_TEXEL_MODES(mode));
        const GlintPixel pixel = pixelOf(2, 2);
        EXPECT_NEAR(pixel.r, redAndGreen[mode][0], mode < 4 ? 1 : 4) << mode;
        EXPECT_NEAR(pixel.g, redAndGreen[mode][1], mode < 4 ? 1 : 4) << mode;
    }
    params.setTexelMode(gnRenderParams::GN_TEXEL_NEAREST);
    EXPECT_EQ(pixelOf(0.2f, 0).g, 0);
    params.setMipMapping(1);
    EXPECT_NEAR(pixelOf(0.2f, 0).g, 100, 30);
    table[1] = 0xff006464;
    volume.setLut(table.data());
    EXPECT_NEAR(pixelOf(0.2f, 0).g, 50, 15);
}

TEST_F(GlintVolumes, EmbossingLightsTheSameSideFromEverywhere)
{
    // An opaque ball with soft edges.
    GlintVolumeScene scene({50, 50, 50}, [](int x, int y, int z) {
        return std::clamp(200 - int(20 * (std::hypot(x - 24.5, y - 24.5, z - 24.5) - 18)), 0, 200);
    });
    scene.table.setColor(0.5f, 0.5f, 0.5f, 1, 100);
    scene.params().setAmbientShading(0);
    for (const char* bricks : {"", "32:32:32"}) {
        const GlintVariable variable("GN_BRICK_SIZE", bricks);
        scene.renderer.updateData();
        for (int direction = 1; direction <= 6; ++direction) {
            SCOPED_TRACE(testing::Message() << bricks << ' ' << direction);
            scene.params().setShading(0);
            scene.lookAlong(picture, direction);
            const GlintImage plain = scene.draw(picture);
            scene.params().setShading(1);
            for (float longitude : {0.0f, 0.25f}) {
                scene.params().setShadingAngles(longitude, 0);
                const GlintImage lit = scene.draw(picture);
                GLfloat modelView[16];
                glGetFloatv(GL_MODELVIEW_MATRIX, modelView);
                const float* towardsLight = modelView + (longitude > 0 ? 4 : 0);
                for (int i = 0; i < 64 * 64; ++i) {
                    const float x = float(i % 64) - 31.5f;
                    const float y = float(i / 64) - 31.5f;
                    if (std::hypot(x, y) > 15) {
                        continue;
                    }
                    const float z = std::sqrt(std::max(21 * 21 - x * x - y * y, 0.0f));
                    const float facing = (x * towardsLight[0] + y * towardsLight[1] + z * towardsLight[2]) / 21;
                    const double expected = plain.pixels[i].r * (1 + 0.6 * facing);
                    ASSERT_NEAR(lit.pixels[i].r, expected, 30) << x << ' ' << y;
                }
            }
        }
    }
}

TEST_F(GlintVolumes, TexturesLeaveTheCallersState)
{
    GlintVolumeScene scene({30, 30, 1}, constant);
    glBlendFunc(GL_ONE, GL_ZERO);
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 5);
    glEnable(GL_CULL_FACE);
    glCullFace(GL_FRONT_AND_BACK);
    EXPECT_EQ(scene.draw(picture).countLit(), 900);

    const std::pair<GLenum, int> state[] = {{GL_BLEND_SRC, GL_ONE},
                                            {GL_BLEND_DST, GL_ZERO},
                                            {GL_BLEND_EQUATION, GL_FUNC_ADD},
                                            {GL_DEPTH_FUNC, GL_LESS},
                                            {GL_TEXTURE_2D, 0},
                                            {GL_TEXTURE_BINDING_2D, 0},
                                            {GL_UNPACK_ROW_LENGTH, 5},
                                            {GL_MATRIX_MODE, GL_MODELVIEW},
                                            {GL_CULL_FACE, 1}};
    for (const auto& [name, expected] : state) {
        GLint value;
        glGetIntegerv(name, &value);
        EXPECT_EQ(value, expected) << std::hex << name;
    }
}

TEST_F(GlintVolumes, TexturesAreDeletedInTheirOwnContextAndCopiesMakeTheirOwn)
{
    GlintVolumeScene scene({8, 8, 8}, noise);
    const GlintImage expected = scene.draw(picture);
    EXPECT_EQ(countTextures(), 8);
    {
        gnVolRen copy = scene.renderer;
        scene.renderer.updateData();
        EXPECT_EQ(countTextures(), 0);
        picture.clear();
        copy.draw(0, 1, 1, 1);
        EXPECT_EQ(picture.read().maxDifference(expected), 0);
    }
    scene.draw(picture);

    GlintPicture other(64, 64);
    other.usePixelCoordinates();
    blendLikeAScene();
    for (GLuint strangers = 1; strangers <= 100; ++strangers) {
        glBindTexture(GL_TEXTURE_2D, strangers);
    }
    EXPECT_EQ(scene.draw(other).maxDifference(expected), 0);
    scene.renderer.updateData();
    EXPECT_EQ(countTextures(), 100);

    picture.makeCurrent();
    EXPECT_EQ(countTextures(), 8);
    gnVolRen().draw(0, 1, 1, 1);
    EXPECT_EQ(countTextures(), 0);
}

// Points and grids

TEST_F(GlintVolumes, PointModesSampleAndSkip)
{
    using Points = std::vector<std::array<int, 3>>;
    GlintVolumeScene scene({8, 3, 3}, [](int x, int, int z) { return x == 4 ? 0 : 10 * z + x; });
    scene.params().setSubVolume(1, 8, 1, 2, -5, 3);
    scene.table.setElement(1, 0xff000007);
    scene.table.setElement(21, 0xff00ff00);
    glTranslatef(1, 0, 0);
    const Points expected[] = {
        {{2, 1, 7}, {5, 1, 0}, {8, 1, 7}, {2, 1, 0}, {5, 1, 0}, {8, 1, 27}},
        {{2, 1, 7}, {8, 1, 7}, {2, 1, 0}, {8, 1, 27}},
        {{2, 1, 70}, {8, 1, 70}, {8, 1, 27}}};
    for (int mode = 0; mode < 3; ++mode) {
        scene.renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(mode));
        Points wanted = expected[mode];
        if (mode == GN_VOL_REN_RENDER_POINT_LUT_MASK) {
            // Value 7 has red 70, and entry 70 red 71.
            scene.table.setElement(7, 0xff000046);
            scene.table.setElement(70, 0xff000047);
            wanted[1][2] = 71;
        }
        EXPECT_EQ(emittedPoints(scene, {3, 1, 2}), wanted) << mode;
    }
}

TEST_F(GlintVolumes, GridsReachTheLastColumnAndTheEndOfTheRows)
{
    const struct
    {
        int width, height, step, right, top;
    } cases[] = {{10, 10, 3, 8, 9}, {11, 10, 3, 9, 9}, {10, 10, 4, 8, 9}, {1, 1, 1, 0, 0}, {5, 5, 2000000000, 3, 4}};
    for (const auto& row : cases) {
        GlintVolumeScene scene({row.width, row.height, 1}, constant);
        scene.renderer.setRenderMode(GN_VOL_REN_RENDER_POLY_GRID);
        const GlintImage image = scene.draw(picture, {row.step, row.step, row.step});
        EXPECT_EQ(image.countLit(), (row.right + 1) * (row.top + 1)) << &row - cases;
        EXPECT_EQ(image.at(row.right, row.top).r, 255);
    }
}

TEST_F(GlintVolumes, HiddenVoxelsOfAGridLeaveAMinimumAlone)
{
    GlintVolumeScene scene({4, 4, 2}, [](int, int, int z) { return z ? 10 : 90; });
    gnMask mask(4, 4, 2);
    std::fill_n(mask.getMaskData() + 16, 16, 1);
    scene.params().setMaskVolume(&mask);
    scene.renderer.setRenderMode(GN_VOL_REN_RENDER_POLY_GRID);
    glClearColor(1, 1, 1, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glBlendEquation(GL_MIN);
    scene.renderer.draw(0, 1, 1, 1);
    EXPECT_EQ(picture.read().at(1, 1).r, 90);
}

// Software

TEST_F(GlintVolumes, TheSoftwareRendererMixesWithTheScenesDepth)
{
    GlintVolumeScene scene({30, 30, 4}, constant);
    scene.table.setColor(1, 0.5f, 0, 0.25f, 0);
    glViewport(10, 20, 40, 40);
    picture.ortho(0, 40, 0, 40, -10, 10);
    for (const auto& [x, z] : {std::pair{0, -5}, {10, 2}, {20, 8}}) {
        glPushMatrix();
        glTranslatef(0, 0, float(z));
        glColor3f(0, 0, 1);
        glRecti(x, 0, x + 10, 40);
        glPopMatrix();
    }
    glPixelZoom(2, 2);
    glPixelStorei(GL_PACK_ROW_LENGTH, 3);
    scene.renderer.setRenderMode(GN_VOL_REN_RENDER_FSVR_COLOR);
    scene.renderer.draw(0, 1, 1, 1);

    const GlintImage image = picture.read();
    const double opacity = 1 - std::pow(0.75, 4);
    EXPECT_NEAR(image.at(15, 25).r, 255 * opacity, 3);
    EXPECT_NEAR(image.at(15, 25).g, 127 * opacity, 3);
    EXPECT_NEAR(image.at(15, 25).b, 255 * (1 - opacity), 3);
    EXPECT_NEAR(image.at(25, 25).r, 127 * opacity, 3);
    EXPECT_NEAR(image.at(25, 25).b, 127, 1);
    EXPECT_EQ(image.at(35, 25), (GlintPixel{0, 0, 255, 255}));
    EXPECT_EQ(image.at(15, 50), (GlintPixel{0, 0, 255, 255}));
}

TEST_F(GlintVolumes, TheSoftwareRendererFillsThinAndOverhangingAreas)
{
    const struct
    {
        std::array<int, 3> size;
        float left, zoom;
        unsigned step;
        int lit;
    } cases[] = {{{60, 1, 1}, 0, 1, 1, 60},          {{2, 60, 2}, 0, 1, 1, 120},  {{40, 40, 2}, -30, 1, 1, 400},
                 {{40, 40, 2}, -9000, 500, 1, 4096}, {{40, 40, 2}, 100, 1, 1, 0}, {{40, 40, 2}, 0, 1, 2, 1600},
                 {{40, 40, 2}, 0, 0.01f, 1, 0}};
    for (const auto& row : cases) {
        const GlintVolumeScene scene(row.size, constant);
        gnFSVR renderer(64, 64);
        renderer.setVolume(row.size[0], row.size[1], row.size[2], scene.voxels.data());
        renderer.setStepSize(row.step);
        for (short interpolate : {0, 1}) {
            picture.clear();
            glLoadIdentity();
            glTranslatef(row.left, 0, 0);
            glScalef(row.zoom, row.zoom, 1);
            renderer.render(0, 0, interpolate);
            EXPECT_EQ(picture.read().countLit(), row.lit) << &row - cases;
        }
    }
}

TEST_F(GlintVolumes, CoarseSoftwareFramesMissNoThinWall)
{
    for (int wall : {3, 4}) {
        const GlintVolumeScene scene({40, 40, 9}, [wall](int, int, int z) { return z == wall ? 200 : 0; });
        gnFSVR renderer(64, 64);
        renderer.setVolume(40, 40, 9, scene.voxels.data());
        for (unsigned step : {2, 4}) {
            picture.clear();
            renderer.setStepSize(step);
            renderer.render(0, 0, 0);
            EXPECT_EQ(picture.read().countLit(), 1600) << wall << ' ' << step;
        }
    }
}

// All modes

TEST_F(GlintVolumes, SubVolumesClipPlanesAndTheDepthTestHoldInEveryMode)
{
    GlintVolumeScene scene({40, 30, 5}, constant);
    for (int mode = GN_VOL_REN_RENDER_POLY_GRID; mode <= GN_VOL_REN_RENDER_FSVR_GREY; ++mode) {
        SCOPED_TRACE(mode);
        scene.renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(mode));
        scene.params().setSubVolume(0, 40, 10, 30, 0, 5);
        const double rightOf20[] = {1, 0, 0, -20};
        glClipPlane(GL_CLIP_PLANE1, rightOf20);
        glEnable(GL_CLIP_PLANE1);
        const GlintImage::Bounds bounds = scene.draw(picture).litBounds();
        glDisable(GL_CLIP_PLANE1);
        EXPECT_EQ(bounds.left, 20);
        EXPECT_EQ(bounds.bottom, 10);

        for (bool depthTest : {true, false}) {
            picture.clear();
            glEnable(GL_DEPTH_TEST);
            glColor3f(0, 0, 0);
            glPushMatrix();
            glTranslatef(0, 0, 50);
            glRecti(0, 0, 64, 64);
            glPopMatrix();
            (depthTest ? glEnable : glDisable)(GL_DEPTH_TEST);
            scene.renderer.draw(0, 1, 1, 1);
            EXPECT_EQ(picture.read().countLit() > 0, !depthTest);
        }
        glEnable(GL_DEPTH_TEST);
    }
}

TEST_F(GlintVolumes, ABreakStopsTheFrameAndTheNextIsWhole)
{
    const GlintVariable bricks("GN_BRICK_SIZE", "32:32:32");
    GlintVolumeScene scene({40, 40, 5}, noise);
    gnMask mask(40, 40, 5);
    placeBall(mask, 30, 30, 2, 9);
    mask.draw(GN_MASK_SPHERE, 1, GN_MASK_SET, 1);
    int checksLeft = 0;
    const auto countDown = [](void*, void* left, void* stop) {
        *static_cast<short*>(stop) = (*static_cast<int*>(left))-- == 0;
    };
    scene.renderer.setBVCallback(gnVolRen::BreakCheck, countDown, &checksLeft);
    glTranslatef(1.25f, 1.25f, 0);
    for (int mode = 0; mode <= GN_VOL_REN_RENDER_TEXTURE; ++mode) {
        SCOPED_TRACE(mode);
        scene.renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(mode));
        checksLeft = -1;
        scene.params().setMaskVolume(&mask);
        const GlintImage whole = scene.draw(picture);
        scene.params().setMaskVolume(nullptr);
        scene.draw(picture);

        scene.params().setMaskVolume(&mask);
        // All twelve bricks get their textures before the first is drawn.
        for (int checks : {0, mode == GN_VOL_REN_RENDER_TEXTURE ? 14 : 2}) {
            picture.clear();
            checksLeft = checks;
            EXPECT_EQ(scene.renderer.draw(0, 1, 1, 1), 1);
            EXPECT_EQ(checksLeft, -1);
            EXPECT_EQ(picture.read().countLit() > 0, checks > 0);
        }
        EXPECT_EQ(scene.draw(picture).maxDifference(whole), 0);
    }
}

TEST_F(GlintVolumes, BadStepsMatricesAndTablesDoNoHarm)
{
    GlintVolumeScene scene({9, 7, 5}, noise);
    scene.params().setAlphaAdjust(1);
    for (int mode = -1; mode <= 9; ++mode) {
        SCOPED_TRACE(mode);
        scene.renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(mode));
        picture.usePixelCoordinates();
        const GlintImage plain = scene.draw(picture);
        EXPECT_EQ(scene.draw(picture, {0, -3, INT32_MIN}).maxDifference(plain), 0);
        scene.draw(picture, {INT32_MAX, INT32_MAX, INT32_MAX});

        testing::internal::CaptureStderr();
        for (bool perspective : {false, true}) {
            for (float factor : {0.0f, 1e-30f, 1e30f, INFINITY, NAN}) {
                for (int axes = 1; axes < 8; ++axes) {
                    picture.usePixelCoordinates();
                    if (perspective) {
                        glMatrixMode(GL_PROJECTION);
                        glLoadIdentity();
                        gluPerspective(60, 1, 1, 100);
                        glMatrixMode(GL_MODELVIEW);
                        glTranslatef(0, 0, -20);
                    }
                    glScalef(axes & 1 ? factor : 1, axes & 2 ? factor : 1, axes & 4 ? factor : 1);
                    scene.draw(picture);
                }
            }
        }
        EXPECT_NE(
            testing::internal::GetCapturedStderr().find("Could not determine drawing direction."), std::string::npos);
    }
    picture.usePixelCoordinates();
    scene.renderer.setRenderMode(GN_VOL_REN_RENDER_TEXTURE);
    scene.table.setChannel(3, NAN);
    EXPECT_EQ(scene.draw(picture).countLit(), 0);
    const gnLookUpTable12 wide;
    scene.renderer.setLut(&wide);
    EXPECT_EQ(scene.renderer.getLut(), nullptr);
    EXPECT_GT(scene.draw(picture).countLit(), 50);
}

TEST(GlintVolumesWithoutContext, TextureModeWarnsAndStaysChosen)
{
    GlintVolumeScene scene({3, 3, 3}, noise);
    testing::internal::CaptureStderr();
    EXPECT_EQ(scene.renderer.draw(0, 1, 1, 1), 0);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("Hardware doesn't support 3D texturing."), std::string::npos);
    EXPECT_EQ(scene.renderer.getRenderMode(), GN_VOL_REN_RENDER_TEXTURE);
}

TEST(GlintRenderParams, FlagsTellWhatAChangeCosts)
{
    using Params = gnRenderParams;
    gnMask mask(1, 1, 1);
    const struct
    {
        std::function<void(Params&)> change;
        std::array<short, 3> flags;
        bool carried = true;
    } cases[] = {
        {[](Params& p) { p.setSubVolume(0, 1, 0, 1, 0, 1); }, {1, 0, 0}},
        {[](Params& p) { p.setShadeColor2(1, 0, 0, 1); }, {1, 0, 0}},
        {[](Params& p) { p.setShadingLatitude(0.1f); }, {1, 0, 0}},
        {[](Params& p) { p.setZeroElement(0); }, {0, 0, 0}},
        {[](Params& p) { p.setZeroElement(3); }, {1, 1, 0}},
        {[&](Params& p) { p.setMaskVolume(&mask); }, {1, 1, 1}},
        {[](Params& p) { p.setMaskMask(6); }, {1, 1, 1}},
        {[](Params& p) { p.setTexelMode(Params::GN_TEXEL_NEAREST); }, {0, 0, 0}},
        {[](Params& p) { p.setTexelMode(Params::GN_TEXEL_HALF); }, {0, 1, 0}, false},
        {[](Params& p) { p.setPartial2DPreload(false); }, {1, 0, 0}, false}};
    const auto flagsOf = [](const Params& p) {
        return std::array{p.isDirtyOn(), p.isReloadTextureOn(), p.isUpdateTextureLutOn()};
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        Params source;
        source.markAll(0, 0, 0);
        Params target = source;
        row.change(source);
        EXPECT_EQ(flagsOf(source), row.flags);
        target.update(&source, 0);
        EXPECT_EQ(flagsOf(target), (row.carried ? row.flags : std::array<short, 3>{}));
        target.update(&source, 1);
        EXPECT_EQ(flagsOf(target), row.flags);
    }
}

TEST(GlintVolumesDeathTest, MisuseAborts)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_DEATH(gnRenderParams().setSubVolume(0, 1, 2, 2, 0, 1), "specified subvolume is invalid");
    EXPECT_DEATH(
        gnVolRen().setBVCallback(5, nullptr, nullptr), "error in gnVolRen::setBVCallback: unknown callback type 5");
}
