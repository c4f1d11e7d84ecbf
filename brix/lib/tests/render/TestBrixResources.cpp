// Caches, contexts and sharing change no picture, and leave nothing behind.

#include "BrixFixtures.h"
#include "bxProxyGeometry.h"
#include "RenderPaths.h"

namespace {

using Settings = bxVolumeRenderSettings;

/// With a texture of every kind.
Scene richScene()
{
    Scene scene = plainScene();
    scene.volume = Grid(scene.volume.size, 4095, [](const Vec& place, int, int) { return phantom(place, false); });
    scene.table = Table(4096, 4, [](double v, int row) {
        return Color{1 - row / 4.0, v, row % 2 * 1.0, std::clamp(v - 0.1, 0.0, 0.2)};
    });
    scene.tags = Grid(scene.volume.size, 255, [](const Vec& p, int, int) { return int(p[0] / 25) / 255.0; });
    scene.mask = Grid(scene.volume.size, 255, [](const Vec& p, int, int) { return p[1] < 40; });
    scene.others = {
        {Grid(scene.volume.size, 255, [](const Vec& p, int, int) { return p[2] / 4 - 10; }),
         Table(256, 1, [](double v, int) { return Color{0, 1, 0, 0.05 * v}; }), "second"}};
    scene.layers = {[](int x, int) { return x < 50 ? 0.49 : 1; }};
    scene.nodeSize = 15;
    scene.settings.maskVolumeProperties.mask = true;
    scene.settings.maskVolumeProperties.outsideAlpha = 0.3f;
    scene.settings.renderMode = Settings::Illuminated;
    scene.settings.gradientQuality = GradientQualityLow;
    scene.settings.illuminationSettings.directionalLights[0].enabled = true;
    scene.settings.renderQuality.samplingRate = 1;
    return scene;
}

/// In the current context.
int countGLNames()
{
    int count = 0;
    for (GLuint name = 1; name < 20000; ++name) {
        count += glIsTexture(name) + glIsProgram(name) + glIsShader(name) + glIsProgramARB(name) + glIsQuery(name);
    }
    return count;
}

std::vector<uint64_t> countObjects()
{
    std::vector<uint64_t> counts = countResources();
    std::string cache;
    bxTextureCache::instance()->getInfoString(cache);
    counts.back() = std::hash<std::string>()(cache); // in place of the open files, which the driver has too
    counts.insert(
        counts.end(),
        {uint64_t(bxTexture::getNumInstances()), uint64_t(bxProxyGeometry::getNumInstances()),
         uint64_t(bxRGBAColorTableTextureProvider::getNumInstances()), bxTextureCache::instance()->getUsedBytes()});
    return counts;
}

/// Counts the programs that are compiled while it lives.
class CompileCounter
{
public:
    CompileCounter()
    {
        count = 0;
        _link = std::exchange(glLinkProgram, [](GLuint program) { ++count, _link(program); });
        _load = std::exchange(
            glProgramStringARB, [](GLenum a, GLenum b, GLsizei c, const void* d) { ++count, _load(a, b, c, d); });
    }
    ~CompileCounter()
    {
        glLinkProgram = _link;
        glProgramStringARB = _load;
    }

    static inline int count = 0;

private:
    static inline PFNGLLINKPROGRAMPROC _link = nullptr;
    static inline PFNGLPROGRAMSTRINGARBPROC _load = nullptr;
};

/// By unit and name.
using GLState = std::map<std::pair<int, GLenum>, std::array<float, 16>>;

std::string findDifferences(const GLState& a, const GLState& b)
{
    std::ostringstream names;
    for (const auto& [name, value] : a) {
        if (value != b.at(name)) {
            names << std::hex << name.second << " on unit " << name.first << "; ";
        }
    }
    return names.str();
}

GLState describeGLState()
{
    GLState state;
    GLint active = 0;
    glGetIntegerv(GL_ACTIVE_TEXTURE, &active);
    int unit = -1;
    const auto add = [&](std::initializer_list<GLenum> names) {
        for (const GLenum name : names) {
            glGetFloatv(name, state[{unit, name}].data());
        }
    };
    add({GL_ACTIVE_TEXTURE,       GL_CLIENT_ACTIVE_TEXTURE,
         GL_CURRENT_PROGRAM,      GL_MATRIX_MODE,
         GL_MODELVIEW_MATRIX,     GL_PROJECTION_MATRIX,
         GL_VERTEX_ARRAY,         GL_COLOR_ARRAY,
         GL_ARRAY_BUFFER_BINDING, GL_UNPACK_ROW_LENGTH,
         GL_UNPACK_ALIGNMENT,     GL_BLEND,
         GL_BLEND_EQUATION,       GL_BLEND_SRC,
         GL_DEPTH_TEST,           GL_DEPTH_FUNC,
         GL_DEPTH_WRITEMASK,      GL_COLOR_WRITEMASK,
         GL_ALPHA_TEST,           GL_CULL_FACE,
         GL_FRONT_FACE,           GL_LIGHTING,
         GL_CLIP_PLANE0,          GL_CURRENT_COLOR,
         GL_FRAGMENT_PROGRAM_ARB, GL_DEPTH_CLAMP,
         GL_ATTRIB_STACK_DEPTH});
    for (unit = 0; unit < 8; ++unit) {
        glActiveTexture(GL_TEXTURE0 + unit);
        add(
            {GL_TEXTURE_MATRIX, GL_TEXTURE_2D, GL_TEXTURE_3D, GL_TEXTURE_GEN_S, GL_TEXTURE_BINDING_2D,
             GL_TEXTURE_BINDING_3D});
    }
    glActiveTexture(active);
    return state;
}

} // namespace

TEST(BrixResources, aTextureLimitOfAFewBricksChangesNoPixel)
{
    for (const Path path : {GLSL, Legacy3D, Legacy2D}) {
        Stage stage(richScene());
        choosePath(stage.scene.settings, path);
        const Picture expected = stage.draw();
        for (const uint64_t limit : {0, 250000}) {
            for (const int qualityMode : {1, 2}) {
                bxTextureCache::instance()->clear();
                const TextureLimit few(limit);
                const CacheLimit none(0);
                stage.scene.settings.renderQuality.qualityMode = qualityMode;
                stage.scene.settings.renderQuality.timeBudget = 1e6;
                EXPECT_EQ(stage.draw(), expected) << getPathName(path);
                EXPECT_GT(stage.getLastFrame()._numTextureIDsDeleted, 10);
            }
        }
    }
}

TEST(BrixResources, skippingEmptyBricksChangesNoPixel)
{
    const auto band = [](double low, double high, double alpha) {
        return [=](double v, int) { return Color{1, 1, 1, v > low && v < high ? alpha : 0}; };
    };
    const auto cube = [](const Vec& p, int, int) { return p[0] > 31 && p[0] < 50 && p[1] > 32 && p[2] < 20; };
    const struct
    {
        const char* what;
        std::function<void(Scene&)> change;
    } cases[] = {
        {"with a secondary volume", [](Scene& s) { s = richScene(), s.layers.clear(); }},
        {"values that only interpolation makes",
         [&](Scene& s) { s.volume = Grid(s.volume.size, 4095, cube), s.table = Table(4096, 1, band(0.3, 0.7, 0.5)); }},
        {"the faintest opacity that a table holds", [&](Scene& s) { s.table = Table(4096, 1, band(0.4, 2, 0.005)); }},
        {"a table with fewer entries than values", [&](Scene& s) { s.table = Table(256, 1, band(0.2, 0.21, 0.9)); }}};
    for (const auto& row : cases) {
        Scene scene = plainScene();
        scene.nodeSize = 15;
        scene.padSize = 3;
        row.change(scene);
        Stage stage(scene);
        for (const int level : {2, 3}) {
            stage.scene.settings.renderQuality.maximumLevel = level;
            stage.scene.settings.optimizationSettings.useLUTHistogramForNodeVisibilityCheck = BRIX_OFF;
            const Picture expected = stage.draw();
            const int64_t numNodes = stage.getLastFrame()._numNodesRendered;
            stage.scene.settings.optimizationSettings.useLUTHistogramForNodeVisibilityCheck = BRIX_AUTO;
            EXPECT_EQ(shareOfDifferences(stage.draw(), expected, 0.01), 0) << row.what << ", level " << level;
            EXPECT_GT(shareOfDifferences(Picture(expected.size()), expected), 0.01) << row.what;
            EXPECT_TRUE(level < 3 || stage.getLastFrame()._numNodesRendered < numNodes) << row.what;
        }
    }
}

TEST(BrixResources, contextsThatShareNothingGetThePictureAndTheirNamesBack)
{
    for (const Path path : {GLSL, ARB, WholeRays, Legacy2D}) {
        Canvas first, second;
        const std::vector<uint64_t> objects = countObjects();
        std::optional<Stage> stage(std::in_place, richScene());
        stage->scene.settings.secondaryVolumeSettings[0].enableRendering = path == GLSL;
        choosePath(stage->scene.settings, path);

        // It has a name that the renderer will use in the first context.
        second.activate();
        glBindTexture(GL_TEXTURE_2D, 1);
        const Picture expected = stage->draw(first);
        EXPECT_EQ(stage->draw(second), expected) << getPathName(path);
        EXPECT_EQ(stage->draw(first), expected) << getPathName(path);
        EXPECT_GT(countGLNames(), 3);

        second.activate();
        stage.reset();
        EXPECT_EQ(countObjects(), objects);
        bxVolumeRenderer next;
        for (Canvas* canvas : {&first, &second}) {
            canvas->activate();
            next.unlockContext(canvas->getID());
            next.lockContext();
            EXPECT_EQ(countGLNames(), canvas == &second) << getPathName(path);
        }
    }
}

TEST(BrixResources, twoFacadesOnOneVolumeKeepTheirOwnPictures)
{
    const std::vector<uint64_t> objects = countObjects();
    {
        Scene other = richScene();
        other.tags = {};
        other.others.clear();
        other.magnitudes = Grid(other.volume.size, 255, [](const Vec& p, int, int) { return p[0] / 70; });
        other.table = Table(4096, 1, [](double v, int) { return Color{1, 1, 0, v < 0.2 ? 0.05 : 0}; });
        other.settings.illuminationSettings.boundaryEnhancement = {true, 1, 1, 0};
        other.settings.subVolume[4] = 30;
        std::optional<Stage> a(std::in_place, richScene());
        Stage b(other);
        a->scene.settings.illuminationSettings.boundaryEnhancement = {true, 4, 1, 0.1f};
        const Picture pictureA = a->draw(), pictureB = b.draw();

        GridLoader loader(other.volume);
        const std::unique_ptr<bxVolumeDataInterface> shared(
            bxVolumeRenderer::createVolumeFromLoader(loader, {bxInt3(15)}));
        a->renderer.loadDataFromVolumeDataInterface(bxVolumeRenderer::Intensity, shared.get());
        b.renderer.loadDataFromVolumeDataInterface(bxVolumeRenderer::Intensity, shared.get());
        for (int round = 0; round < 2; ++round) {
            EXPECT_EQ(b.draw(), pictureB);
            EXPECT_EQ(a->draw(), pictureA);
        }
        a.reset();
        EXPECT_EQ(bxProxyGeometry::getNumInstances(), 0);
        EXPECT_EQ(b.draw(), pictureB);
    }
    EXPECT_EQ(countObjects(), objects);
}

TEST(BrixResources, aWarmFrameUploadsAndCompilesNothingAndANewTableOnlyItself)
{
    for (const Path path : {GLSL, ARB, WholeSlices}) {
        Stage stage(richScene());
        stage.scene.settings.secondaryVolumeSettings[0].enableRendering = path == GLSL;
        stage.scene.settings.taggedObjectsProperties.enabled = true;
        choosePath(stage.scene.settings, path);
        Canvas::standard().activate();
        const CompileCounter compiles;
        stage.render();
        EXPECT_GT(std::exchange(compiles.count, 0), 0);

        stage.loadTables();
        stage.scene.camera.yaw += 0.1;
        const Picture warm = stage.draw();
        EXPECT_EQ(stage.getLastFrame()._numTexturesLoaded + stage.getLastFrame()._numTexturesReused, 0);

        for (size_t red = 0; red < stage.scene.table.entries.size(); red += 4) {
            stage.scene.table.entries[red] = 0;
        }
        stage.loadTables();
        EXPECT_GT(shareOfDifferences(stage.draw(), warm), 0.03);
        EXPECT_EQ(stage.getLastFrame()._numTexturesLoaded, 0);
        EXPECT_EQ(stage.getLastFrame()._numTexturesReused, 1);
        EXPECT_EQ(compiles.count, 0);
    }
}

TEST(BrixResources, whatChangesBetweenFramesGivesThePictureOfAFreshRenderer)
{
    const std::function<void(Stage&)> changes[] = {
        [](Stage& s) { s.scene.settings.filterVolumeData = FilterNearest; },
        [](Stage& s) { s.scene.settings.filterTagData = true; },
        [](Stage& s) { s.scene.settings.gradientComputationMethod = GradientMethodForwardDifferences; },
        [](Stage& s) { s.scene.settings.gradientQuality = GradientQualityMedium; },
        [](Stage& s) { s.scene.settings.maskVolumeProperties.interpolate = true; },
        [](Stage& s) {
            s.scene.table = Table(4096, 1, [](double v, int) { return Color{v, 0, 1, 0.02}; }), s.loadTables();
        },
        [](Stage& s) { s.scene.settings.useLegacyRenderer = true; },
        [](Stage& s) { s.scene.settings.renderQuality.samplingRate = 3; },
        [](Stage& s) { s.scene.table = plainScene().table, s.loadTables(); },
        [](Stage& s) { s.scene.settings.useLegacyRenderer = false, s.scene.settings.blendMode = Settings::MIP; }};
    Scene scene = richScene();
    scene.layers.clear();
    Stage stage(scene);
    Picture before = stage.draw();
    for (const auto& change : changes) {
        change(stage);
        const Picture picture = stage.draw();
        EXPECT_TRUE(picture == Stage(stage.scene).draw()) << &change - changes;
        EXPECT_TRUE(picture != std::exchange(before, picture)) << &change - changes;
    }
}

TEST(BrixResources, theCallersStateNeitherHarmsAFrameNorIsHarmedByIt)
{
    for (const Path path : {GLSL, ARB, Rays, Legacy2D}) {
        Scene scene = richScene();
        choosePath(scene.settings, path);
        scene.others.resize(path != ARB);
        scene.settings.debugSettings.showOctree = path == Legacy2D;
        addClipPlane(scene, {0, 0, 1}, {0, 0, 9});
        Stage stage(scene);
        const Picture expected = stage.draw();

        Canvas canvas;
        GLState state;
        stage.beforeDraw = [&] {
            for (const GLenum name : {GL_CULL_FACE, GL_LIGHTING, GL_FOG}) {
                glEnable(name);
            }
            glMatrixMode(GL_TEXTURE);
            for (int unit = 0; unit < 6; ++unit) {
                glActiveTexture(GL_TEXTURE0 + unit);
                glScalef(2, 3, unit + 1);
                glBindTexture(GL_TEXTURE_2D, 500 + unit);
                glEnable(GL_TEXTURE_2D);
            }
            glClientActiveTexture(GL_TEXTURE2);
            glBindBuffer(GL_ARRAY_BUFFER, 1);
            glEnableClientState(GL_COLOR_ARRAY);
            glPixelStorei(GL_UNPACK_ROW_LENGTH, 7);
            glColor4f(0, 0.5f, 0, 0.1f);
            state = describeGLState();
        };
        stage.afterDraw = [&] { EXPECT_EQ(findDifferences(describeGLState(), state), "") << getPathName(path); };
        EXPECT_EQ(shareOfDifferences(stage.draw(canvas), expected, 0.01), 0) << getPathName(path);
    }
}

TEST(BrixResources, frontToBackIsIgnoredWithoutAlphaInTheFrameBuffer)
{
    Canvas canvas(GL_RGB8);
    Stage stage(plainScene());
    const Picture expected = stage.draw(canvas);
    stage.scene.settings.debugSettings.frontToBackRendering = true;
    EXPECT_EQ(stage.draw(canvas), expected);
    EXPECT_GT(shareOfDifferences(expected, Picture(expected.size()), 20), 0.1);
}

TEST(BrixResources, wholeVolumesOfATimeSeriesDoNotPileUp)
{
    Scene scene = plainScene();
    scene.volume = Grid({40, 40, 40}, 4095, [](const Vec& p, int, int t) { return p[0] / (40 + t); }, 1, 12);
    choosePath(scene.settings, WholeSlices);
    Stage stage(scene);
    const TextureLimit limit(300000);
    for (int t = 0; t < 12; ++t) {
        stage.scene.settings.currentTimePoint = t;
        stage.render();
        EXPECT_LE(bxTextureCache::instance()->getUsedBytes(), 300000u + 2 * 40 * 40 * 40);
    }
}
