// Volumes from all sides. With GLINT_HEAD set to a folder of uncompressed CT slices of 512 x 512, that series is the
// head.

#include "GlintVolumeScene.h"
#include "gnView.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <random>
#include <set>

namespace {

const int side = std::getenv("GLINT_HEAD") ? 256 : 96;
enum Camera { Orthographic, Perspective, Mirrored, Inside };
const char* const cameraNames[] = {"orthographic", "perspective", "mirrored", "inside"};

std::vector<std::uint8_t> readSeries(const char* folder)
{
    std::vector<std::uint8_t> voxels;
    const std::filesystem::directory_iterator entries(folder);
    for (const auto& path : std::set<std::filesystem::path>(begin(entries), end(entries))) {
        std::vector<std::int16_t> slice(512 * 512);
        std::ifstream file(path, std::ios::binary);
        file.seekg(-2 * 512 * 512, std::ios::end).read(reinterpret_cast<char*>(slice.data()), 2 * 512 * 512);
        for (int hounsfield : slice) {
            voxels.push_back(std::uint8_t(std::clamp((hounsfield + 1000) / 10, 0, 255)));
        }
    }
    return voxels;
}

std::unique_ptr<GlintVolumeScene> makeHead()
{
    std::unique_ptr<GlintVolumeScene> head;
    if (const char* folder = std::getenv("GLINT_HEAD")) {
        const std::vector<std::uint8_t> series = readSeries(folder);
        head = std::make_unique<GlintVolumeScene>(
            std::array{512, 512, int(series.size() >> 18)},
            [&](int x, int y, int z) { return series[x + 512 * (y + 512 * z)]; });
    } else {
        // Skin, skull and a brain with a pattern that tells left from right.
        head = std::make_unique<GlintVolumeScene>(std::array{40, 45, 33}, [](int x, int y, int z) {
            const double radius = std::hypot((x - 20) / 19.0, (y - 22) / 22.0, (z - 14) / 18.0);
            return radius > 1                   ? 0
                   : radius > 0.9               ? 100
                   : radius > 0.8 && x + y > 35 ? 230
                                                : 80 + (x / 5 + z / 7) % 3 * 35;
        });
    }
    for (unsigned value = 0; value < 256; ++value) {
        const float bone = std::clamp((float(value) - 110) / 80, 0.0f, 1.0f);
        head->table.setElement(
            value, 0.8f + bone / 5, 0.2f + bone * 0.8f, 0.1f + bone * 0.7f, value < 60 ? 0 : 0.06f + bone / 2);
    }
    return head;
}

/// The volume fills a box of about 2 x 2 x 1.4, a little sheared as by a tilted gantry.
void lookFrom(int view, Camera camera, const std::array<int, 3>& size)
{
    std::mt19937 random(view);
    std::normal_distribution<float> normal;
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    if (camera == Orthographic || camera == Mirrored) {
        glOrtho(-1.4, 1.4, -1.4, 1.4, 1, 9);
    } else {
        gluPerspective(camera == Inside ? 90 : 35, 1, camera == Inside ? 0.05 : 1, 9);
    }
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glTranslatef(0.013f, 0.007f, camera == Inside ? -0.3f : -4.5f);
    const float axis[3] = {normal(random), normal(random), normal(random)};
    glRotatef(float(60 + random() % 240), axis[0], axis[1], axis[2]);
    const float shape[16] = {1, 0, 0, 0, 0, 1, -0.3f, 0, 0, 0, camera == Mirrored ? -0.7f : 0.7f, 0, 0, 0, 0, 1};
    glMultMatrixf(shape);
    glTranslatef(-1, -1, -1);
    glScalef(2 / float(size[0]), 2 / float(size[1]), 2 / float(size[2]));
}

/// Coloured first, then filtered.
std::array<double, 4> sampleSlice(const GlintVolumeScene& scene, int axis, int slice, const double point[3])
{
    std::array<double, 4> color{};
    for (int corner = 0; corner < 4; ++corner) {
        int voxel[3];
        voxel[axis] = slice;
        double weight = 1;
        for (int i = 0; i < 2; ++i) {
            const int along = (axis + 1 + i) % 3;
            const int index = int(std::floor(point[along] - 0.5)) + (corner >> i & 1);
            weight *= 1 - std::abs(point[along] - 0.5 - index);
            voxel[along] = std::clamp(index, 0, scene.size[along] - 1);
        }
        const std::uint32_t word = scene.table.getElement(scene.at(voxel[0], voxel[1], voxel[2]));
        for (int channel = 0; channel < 4; ++channel) {
            color[channel] += weight * (word >> 8 * channel & 255);
        }
    }
    return color;
}

/// Follows the ray of each pixel from the far plane to the near one through the slices of an axis.
GlintImage compositeSlices(const GlintVolumeScene& scene, int axis)
{
    double modelView[16];
    double projection[16];
    const GLint viewport[4] = {0, 0, side, side};
    glGetDoublev(GL_MODELVIEW_MATRIX, modelView);
    glGetDoublev(GL_PROJECTION_MATRIX, projection);
    GlintImage image{side, side, {}};
    for (int pixel = 0; pixel < side * side; ++pixel) {
        double ends[2][3];
        for (int i = 0; i < 2; ++i) {
            double* end = ends[i];
            gluUnProject(
                pixel % side + 0.5, pixel / side + 0.5, 1 - i, modelView, projection, viewport, end, end + 1, end + 2);
        }
        double sum[3] = {};
        for (int i = 0; i < scene.size[axis]; ++i) {
            const int slice = ends[0][axis] < ends[1][axis] ? i : scene.size[axis] - 1 - i;
            const double t = (slice + 0.5 - ends[0][axis]) / (ends[1][axis] - ends[0][axis]);
            double point[3];
            bool hit = t >= 0 && t <= 1;
            for (int k = 0; k < 3; ++k) {
                point[k] = ends[0][k] + t * (ends[1][k] - ends[0][k]);
                hit = hit && (k == axis || (point[k] >= 0 && point[k] < scene.size[k]));
            }
            const std::array<double, 4> color = hit ? sampleSlice(scene, axis, slice, point) : std::array<double, 4>{};
            for (int k = 0; k < 3; ++k) {
                sum[k] = std::round(color[k] * color[3] / 255) + std::round(sum[k] * (255 - color[3]) / 255);
            }
        }
        image.pixels.push_back({std::uint8_t(sum[0]), std::uint8_t(sum[1]), std::uint8_t(sum[2]), 0});
    }
    return image;
}

int countDifferent(const GlintImage& a, const GlintImage& b, int tolerance)
{
    int count = 0;
    for (std::size_t i = 0; i < a.pixels.size(); ++i) {
        const GlintPixel p = a.pixels[i];
        const GlintPixel q = b.pixels[i];
        count += std::max({std::abs(p.r - q.r), std::abs(p.g - q.g), std::abs(p.b - q.b)}) > tolerance;
    }
    return count;
}

/// Lit in `shown` with nothing lit nearby in `expected`.
int countStrays(const GlintImage& shown, const GlintImage& expected)
{
    int count = 0;
    for (int i = 0; i < side * side; ++i) {
        bool near = false;
        for (int k = 0; k < 81 && !near; ++k) {
            near = expected
                       .at(std::clamp(i % side + k % 9 - 4, 0, side - 1), std::clamp(i / side + k / 9 - 4, 0, side - 1))
                       .isLit();
        }
        count += shown.pixels[i].isLit() && !near;
    }
    return count;
}

} // namespace

TEST(GlintVolumeViews, TexturesEqualSlicesCompositedByHandWhateverTheBricks)
{
    GlintPicture picture(side, side);
    blendLikeAScene();
    const auto head = makeHead();
    std::vector<GlintImage> expected;
    std::set<short> directions;
    const std::pair<const char*, const char*> variables[] = {
        {nullptr, nullptr}, {"GN_BRICK_SIZE", "32:32:32"}, {"GN_ONE_BRICK", "1"}, {"GN_GEFORCE", "1"}};
    std::vector<GlintImage> first;
    for (const auto& [name, value] : variables) {
        const GlintVariable variable(name, value);
        head->renderer.updateData();
        for (int view = 0; view < 80; ++view) {
            SCOPED_TRACE(std::string(name ? name : "") + " view " + std::to_string(view));
            lookFrom(view / 4, Camera(view % 4), head->size);
            const GlintImage image = head->draw(picture);
            if (!name) {
                const short direction = gnView().getDrawingDirection();
                directions.insert(direction);
                expected.push_back(compositeSlices(*head, gnView::sliceAxisOf(direction)));
                first.push_back(image);
            }
            // Blending rounds to 8 bits at every slice, and a few rays graze the edge of one.
            EXPECT_LE(countDifferent(image, expected[view], 10), side * side / 500);
            EXPECT_LE(countDifferent(image, first[view], 4), side * side / 1000);
        }
    }
    EXPECT_EQ(directions.size(), 6u);
}

TEST(GlintVolumeViews, AllModesShowTheHeadWhereTheTexturesDo)
{
    GlintPicture picture(side, side);
    blendLikeAScene();
    const auto head = makeHead();
    // The mode that looks up the red again needs a table in which red means the value.
    for (unsigned value = 0; value < 256; ++value) {
        head->table.setElement(value, (head->table.getElement(value) & 0xffffff00) | (value < 60 ? 0 : value));
    }
    const int step = head->size[0] > 100 ? 6 : 2;
    for (int view = 0; view < 80; ++view) {
        lookFrom(view / 4, Camera(view % 4), head->size);
        head->renderer.setRenderMode(GN_VOL_REN_RENDER_TEXTURE);
        const GlintImage textured = head->draw(picture);
        for (int mode = 0; mode < 9; ++mode) {
            const std::string name =
                "head-" + std::to_string(view / 4) + '-' + cameraNames[view % 4] + '-' + std::to_string(mode);
            SCOPED_TRACE(name);
            head->renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(mode));
            const GlintImage image = head->draw(picture, mode < 6 ? std::array{step, step, 1} : std::array{1, 1, 1});
            image.keep(name);
            EXPECT_GT(image.countLit(), textured.countLit() * (mode < 4 ? 0.05 : mode < 6 ? 0.3 : 0.9));
            EXPECT_LE(countStrays(image, textured), textured.countLit() / 50);
        }
    }
}

TEST(GlintVolumeViews, OpaqueSkinOfThickSlicesIsClosedAndHidesTheCore)
{
    GlintPicture picture(side, side);
    blendLikeAScene();
    GlintVolumeScene ball({48, 48, 12}, [](int x, int y, int z) {
        const double radius = std::hypot((x - 23.5) / 24, (y - 23.5) / 24, (z - 5.5) / 6);
        return radius > 0.9 ? 0 : radius > 0.6 ? 100 : 200;
    });
    for (unsigned value = 0; value < 256; ++value) {
        ball.table.setElement(value, value < 150, value >= 150, 0, value >= 50);
    }
    for (int view = 0; view < 60; ++view) {
        lookFrom(view / 3, Camera(view % 3), ball.size);
        for (auto mode : {GN_VOL_REN_RENDER_FSVR_COLOR, GN_VOL_REN_RENDER_FSVR_GREY}) {
            ball.renderer.setRenderMode(mode);
            const GlintImage image = ball.draw(picture);
            int holes = 0;
            int shiningThrough = 0;
            for (int i = 0; i < side * side; ++i) {
                // A ball of this size lies within the skin from every side.
                const bool isInside = std::hypot(i % side - side / 2, i / side - side / 2) < 0.15 * side;
                holes += isInside && image.pixels[i].r < 250;
                shiningThrough += mode == GN_VOL_REN_RENDER_FSVR_COLOR && image.pixels[i].g > 0;
            }
            EXPECT_EQ(holes, 0) << view << ' ' << mode;
            EXPECT_EQ(shiningThrough, 0) << view;
        }
    }
}

TEST(GlintVolumeViews, ExtentsAroundTheEndsOfBricksShowEveryVoxelOnce)
{
    GlintPicture picture(256, 256);
    glEnable(GL_BLEND);
    glBlendFunc(GL_ONE, GL_ONE);
    for (const char* bricks : {"", "32:32:32"}) {
        const GlintVariable variable("GN_BRICK_SIZE", bricks);
        for (int extent : {1, 2, 126, 127, 253}) {
            for (int axis = 0; axis < 3; ++axis) {
                std::array size{3, 3, 3};
                size[axis] = extent;
                GlintVolumeScene scene(size, [](int, int, int) { return 1; });
                for (int direction = 1; direction <= 6; ++direction) {
                    SCOPED_TRACE(testing::Message() << bricks << ' ' << extent << ' ' << axis << ' ' << direction);
                    scene.lookAlong(picture, direction);
                    const GlintImage image = scene.draw(picture);
                    const int depth = size[gnView::sliceAxisOf(short(direction))];
                    const auto isFull = [&](GlintPixel pixel) { return pixel.r == depth; };
                    EXPECT_EQ(image.countLit(), 9 * extent / depth);
                    EXPECT_EQ(std::count_if(image.pixels.begin(), image.pixels.end(), isFull), 9 * extent / depth);
                }
            }
        }
    }
}

TEST(GlintVolumeViews, EveryModeDrawsTheNearSideLastAlsoInAMirror)
{
    GlintPicture picture(16, 16);
    blendLikeAScene();
    glDisable(GL_DEPTH_TEST);
    for (int direction = 1; direction <= 6; ++direction) {
        const int axis = gnView::sliceAxisOf(short(direction));
        GlintVolumeScene scene(
            {8, 8, 8}, [&](int x, int y, int z) { return std::array{x, y, z}[axis] < 4 ? 100 : 200; });
        scene.table.setChannel(3, 1);
        for (int mirror = -1; mirror < 3; ++mirror) {
            scene.lookAlong(picture, direction);
            glTranslatef(4.25f, 4.25f, 4.25f);
            glScalef(mirror == 0 ? -1 : 1, mirror == 1 ? -1 : 1, mirror == 2 ? -1 : 1);
            glTranslatef(-4, -4, -4);
            const bool highIsNear = (direction % 2 == 0) != (mirror == axis);
            for (int mode = 0; mode < 9; ++mode) {
                scene.renderer.setRenderMode(GN_VOL_REN_RENDER_MODES(mode));
                EXPECT_NEAR(scene.draw(picture).at(8, 8).r, highIsNear ? 200 : 100, 2)
                    << "direction " << direction << ", mirror " << mirror << ", mode " << mode;
            }
        }
    }
}
