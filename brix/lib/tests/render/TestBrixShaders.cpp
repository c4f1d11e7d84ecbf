// Custom shaders, what the debug settings show, and frames that can't be drawn as they are asked for.

#include "RenderPaths.h"

namespace {

// Adding 0.5 to the integer texel and halving it gives the texel centres of a 2 by 2 palette:
// texel (1, 0) is read at (0.75, 0.25). The color is multiplied by its opacity at the end.
const char* const customShader = R"(
uniform sampler3D intensityTexture;
uniform sampler1D lutTexture;
uniform sampler2D palette;
uniform vec2 weights;
uniform mat3 swap;
uniform ivec2 texel;
varying vec3 intensityTextureCoord;
void main()
{
    float value = texture3D(intensityTexture, intensityTextureCoord).x;
    vec4 color = texture1D(lutTexture, value);
    vec3 tint = texture2D(palette, (vec2(texel) + 0.5) / 2.).rgb;
    color.rgb = swap * color.rgb * weights.x + tint * value * weights.y;
    gl_FragColor = vec4(color.rgb * color.a, color.a);
})";

struct Output
{
    Picture picture;
    std::string text;
};

/// Three frames, so that a message in each would show.
Output drawAndListen(Stage& stage)
{
    // Google Test captures stderr from here until the text is fetched, so all three frames must be
    // drawn before the return statement.
    testing::internal::CaptureStderr();
    stage.render();
    stage.render();
    const Picture picture = stage.draw();
    return {picture, testing::internal::GetCapturedStderr()};
}

// Counts matches that don't overlap by searching again behind each one: "aa" is found once in
// "aaa". The part must not be empty, since an empty one matches at 0 without end.
int countOf(const std::string& text, const std::string& part)
{
    const size_t at = text.find(part);
    return at == text.npos ? 0 : 1 + countOf(text.substr(at + part.size()), part);
}

// Compares exactly with a picture of the same size whose pixels are value-initialized, so even the
// faintest trace of drawing counts as not empty.
bool isEmpty(const Picture& picture)
{
    return picture == Picture(picture.size());
}

// Alpha is ignored. The limit of 0.01 lets one channel be two 8-bit steps off (0.0078) but not
// three (0.0118).
int countColor(const Picture& picture, const Vec& color)
{
    return int(std::count_if(picture.begin(), picture.end(), [&](const Color& pixel) {
        return std::hypot(pixel[0] - color[0], pixel[1] - color[1], pixel[2] - color[2]) < 0.01;
    }));
}

// A volume of one value whose table gives the same thin red for every entry, so that it tints
// whatever it covers if it is drawn at all.
OtherVolume fog(const std::string& name, bool isTransformed)
{
    return {
        Grid({70, 61, 45}, 255, [](const Vec&, int, int) { return 1; }),
        Table(256, 1, [](double, int) { return Color{1, 0, 0, 0.02}; }), name, CombineBlend, isTransformed};
}

} // namespace

TEST(BrixShaders, aCustomShaderGetsItsUniformsAndItsSampler)
{
    Stage stage(plainScene());
    const Picture before = stage.draw();
    kx::GLTexture palette;
    palette.create();
    const float colors[4][3] = {{1, 1, 1}, {0.2f, 1, 0.6f}, {0, 0, 0}, {1, 0, 0}};
    glBindTexture(GL_TEXTURE_2D, palette.getHandle());
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGB8, 2, 2, 0, GL_RGB, GL_FLOAT, colors);
    // Without this the texture would be incomplete: OpenGL's default minifying filter wants
    // mipmaps, and just level 0 is loaded.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    glBindTexture(GL_TEXTURE_2D, 0);

    bxShaderInputList& inputs = *stage.renderer.getClearedShaderInputList();
    // Read by rows, this turns (r, g, b) into (g, b, r), which is the order of c[1], c[2], c[0] in
    // the effect below. Read by columns it would give (b, r, g), and the pictures would differ.
    const float rows[9] = {0, 1, 0, 0, 0, 1, 1, 0, 0};
    inputs.addSampler2D("palette", palette.getHandle());
    inputs.add2f("weights", 0.6f, 0.4f);
    inputs.addMatrix3f("swap", rows, true);
    inputs.add2i("texel", 1, 0);
    // The shader doesn't declare this one. It must do no harm, yet be listed in the diagnosis.
    inputs.add1f("unknown", 1);
    stage.scene.settings.debugSettings.customGLSLShader = customShader;
    // The same sum as in the shader, for the reference. Texel (1, 0) of the palette is (0.2, 1,
    // 0.6); times the second weight of 0.4 that is 0.08, 0.4 and 0.24.
    stage.scene.customEffect = [](Color& c, double v) {
        c = {0.6 * c[1] + 0.08 * v, 0.6 * c[2] + 0.4 * v, 0.6 * c[0] + 0.24 * v, c[3]};
    };
    // The comparison with the earlier picture shows that the custom shader had an effect;
    // agreement with the reference alone would not tell how much it changed.
    EXPECT_GT(shareOfDifferences(expectReferencePicture(stage, GLSL | WholeSlices, "Custom"), before, 12), 0.1);

    bxShaderDiagnosis diagnosis;
    stage.renderer.getShaderDiagnosis(diagnosis);
    EXPECT_EQ(diagnosis.fragmentShader, customShader);
    // The inputs stand in the vertex shader as commented declarations. They are grouped by type
    // and not in the order of adding: texel was added before unknown but comes after it.
    EXPECT_EQ(
        countOf(
            diagnosis.vertexShader, "//uniform sampler2D palette;\n//uniform float unknown;\n//uniform ivec2 texel;\n"),
        1);
}

TEST(BrixShaders, theTextOfAFrameOfRaysWorksAsACustomShader)
{
    Scene scene = plainScene();
    // With this thin table the frame is drawn by a loop along the rays, which the search for the
    // loop's text below makes sure of.
    scene.table = Table(4096, 1, [](double v, int) { return Color{v, 1 - v, 0.5, 0.004}; });
    Stage stage(scene);
    Canvas window(GL_RGBA8);
    const Picture expected = stage.draw(window);
    bxShaderDiagnosis diagnosis;
    stage.renderer.getShaderDiagnosis(diagnosis);
    EXPECT_EQ(countOf(diagnosis.fragmentShader, "for (float brixSlice"), 1);

    // A reference into the stage's settings, so each change of the text takes effect at the next
    // draw.
    std::string& text = stage.scene.settings.debugSettings.customGLSLShader;
    text = diagnosis.fragmentShader;
    // The renderer's own text, handed back to it, must give the same picture to the last bit.
    EXPECT_EQ(stage.draw(window), expected);

    // Also where slices would do.
    text.clear();
    stage.scene.table = plainScene().table;
    // A new table in the scene is not enough; the stage's table objects have to be filled from it.
    stage.loadTables();
    const Picture slices = stage.draw(window);
    text = diagnosis.fragmentShader;
    // Rays and slices don't round alike, so here a small share of differing pixels is allowed.
    EXPECT_LT(shareOfDifferences(stage.draw(window), slices, 12), 0.01);
}

TEST(BrixShaders, aFaultyShaderDrawsNothingAndIsReportedOnce)
{
    // One fault for each stage of building a program. The last compiles, since the function is
    // declared, and fails when linking, since it has no body.
    const struct
    {
        const char *fragment, *vertex, *message, *inLog;
    } cases[] = {
        {"void main() { gl_FragColor = nonsense; }", "", "GLSL fragment shader compile error: \n", "nonsense"},
        {"", "void main() { gl_Position = rubbish; }", "GLSL vertex shader compile error: \n", "rubbish"},
        {"vec4 missing(); void main() { gl_FragColor = missing(); }", "", "GLSL program link error: \n", "missing"}};
    Scene scene = plainScene();
    scene.tags = Grid(scene.volume.size, 255, [](const Vec& p, int, int) { return p[0] > 50; });
    scene.settings.taggedObjectsProperties.enabled = true;
    Stage stage(scene);
    const Picture good = stage.draw();
    for (const auto& row : cases) {
        bxDebugSettings& debug = stage.scene.settings.debugSettings;
        debug.customGLSLShader = row.fragment;
        debug.customGLSLVertexShader = row.vertex;
        const Output output = drawAndListen(stage);
        EXPECT_TRUE(isEmpty(output.picture));
        // Finding the message at position 0 means that the text begins with it. The next check
        // finds "GLSL " once in the output of three frames, so a shader that failed is not
        // reported again.
        EXPECT_EQ(output.text.rfind(row.message, 0), 0u) << output.text;
        EXPECT_EQ(countOf(output.text, "GLSL "), 1) << output.text;
        // The misspelt name can only come from the driver's log, so this shows that the log is
        // passed on.
        EXPECT_GT(countOf(output.text, row.inLog), 0);
        std::string info;
        stage.renderer.getRenderModeInfo(info);
        EXPECT_GT(countOf(info, "Status Info Log"), 0);

        // Clears both shaders through the reference. The next picture must equal the good one, so
        // a failed program may leave nothing behind.
        debug = {};
        EXPECT_EQ(stage.draw(), good);
    }
}

TEST(BrixShaders, aVolumeThatTheShaderCannotHaveIsLeftOutWithOneMessage)
{
    const Picture alone = Stage(plainScene()).draw();
    for (const bool isTransformed : {false, true}) {
        // A volume's name becomes part of the shader's text. These are no identifiers, are words
        // or prefixes that GLSL reserves, or are to be refused as names that the shader has for
        // itself, such as tableOf0, which the last message of this test shows as the name of a
        // table.
        for (const char* name :
             {"", "two words", "3rd", "x; }", "float", "gl_Foo", "material", "lightColor2", "brix", "tableOf0"}) {
            Scene scene = plainScene();
            scene.others = {fog(name, isTransformed)};
            Stage stage(scene);
            const Output output = drawAndListen(stage);
            EXPECT_EQ(output.picture, alone) << name;
            // One line break in the output of three frames: the message is not repeated for each
            // frame.
            EXPECT_EQ(countOf(output.text, "\n"), 1) << name << ": " << output.text;
        }

        Scene scene = plainScene();
        scene.others = {fog("liver", isTransformed)};
        Stage stage(scene);
        // The counterpart with a usable name: the fog must be plainly visible, or its absence in
        // the other checks would prove nothing.
        EXPECT_GT(shareOfDifferences(stage.draw(), alone), 0.2);
        stage.scene.settings.debugSettings.allowGLSLShaders = false;
        Output output = drawAndListen(stage);
        // Without GLSL the main volume is drawn in another way, so pixels may differ slightly, but
        // none by more than the tolerance of 1.
        EXPECT_EQ(shareOfDifferences(output.picture, alone, 1), 0);
        EXPECT_EQ(output.text, "BRIX: secondary and transformed volumes need GLSL and are left out\n");

        stage.scene.settings.debugSettings = {};
        // Passes on the main volume's table alone, so that the second volume has none to look up.
        stage.renderer.setColorTables({stage.tables[0]});
        output = drawAndListen(stage);
        EXPECT_EQ(output.picture, alone);
        EXPECT_EQ(
            output.text,
            "bxShaderGLSLSecondaryVolumeShader: liver could not find associated secondary lut: tableOf0\n");
    }
}

TEST(BrixShaders, whatFindsNoUnitIsLeftOut)
{
    Scene scene = plainScene();
    const Picture alone = Stage(scene).draw();
    for (int i = 0; i < 17; ++i) {
        scene.others.push_back(fog("fog" + std::to_string(i), true));
    }
    Stage stage(scene);
    const Output output = drawAndListen(stage);
    // Equal to the picture without fog: once the units run out, the volumes that might still have
    // found one are not drawn either.
    EXPECT_EQ(output.picture, alone);
    EXPECT_EQ(output.text, "Maximum number of BRIX texture units reached!\n");
}

TEST(BrixShaders, senselessFramesDrawNothingAndHarmNoLaterOne)
{
    // subVolume holds the low corner and then the high one, so the first fault ends the box at x =
    // 0 and the second lets y run from 50 down to 10. NaN is a case of its own, because every
    // ordered comparison with it is false and a test such as "rate <= 0" lets it pass.
    const std::function<void(Stage&)> faults[] = {
        [](Stage& s) { s.scene.settings.subVolume[3] = 0; },
        [](Stage& s) { s.scene.settings.subVolume[1] = 50, s.scene.settings.subVolume[4] = 10; },
        [](Stage& s) { s.scene.settings.renderQuality.samplingRate = 0; },
        [](Stage& s) { s.scene.settings.renderQuality.samplingRate = -1; },
        [](Stage& s) { s.scene.settings.renderQuality.samplingRate = NAN; },
        [](Stage& s) { s.scene.voxelSize[1] = 0; },
        [](Stage& s) { s.scene.camera.yaw = NAN; },
        [](Stage& s) { s.renderer.setColorTables({}); },
        [](Stage& s) { s.tables[0]->setColorTable({}); },
        [](Stage& s) { s.scene.settings.debugSettings.showVolume = false; }};
    for (const Path path : {GLSL, WholeRays, Legacy3D, Legacy2D}) {
        Scene scene = plainScene();
        choosePath(scene.settings, path);
        Stage stage(scene);
        const Picture good = stage.draw();
        for (const auto& fault : faults) {
            fault(stage);
            // The difference of the two addresses is the index of the fault in the list.
            EXPECT_TRUE(isEmpty(stage.draw())) << getPathName(path) << &fault - faults;
            // Both steps are needed: the assignment restores settings, camera and voxel size,
            // while the faults in the color tables lie outside the scene and are undone by loading
            // them again.
            stage.scene = scene;
            stage.loadTables();
            EXPECT_TRUE(stage.draw() == good) << getPathName(path) << &fault - faults;
        }
    }
}

TEST(BrixShaders, noSliceIsDroppedAtAHighRateAndNoExceptionLeavesAFrame)
{
    Scene scene = plainScene();
    scene.nodeSize = 75;
    scene.pictureSize = 24;
    scene.settings.blendMode = bxVolumeRenderSettings::Add;
    scene.settings.renderQuality.samplingRate = 80;
    // Red grows just for values above 0.45, so the two channels tell a wrong number of samples
    // from samples at wrong places.
    scene.table = Table(4096, 1, [](double v, int) { return Color{v > 0.45 ? 1 / 255.0 : 0, 1 / 255.0, 0, 1}; });
    Stage stage(scene);
    // Each sample adds one step to green.
    EXPECT_LE(shareOfDifferences(stage.draw(), castReferenceRays(scene), 20), 0.01);
    // Makes sure that the frame needed more than one geometry, else the picture would say nothing
    // about slices lost between them.
    EXPECT_GT(stage.getLastFrame()._numGeometriesGenerated, 1);

    stage.renderer.setBreakCheckCB([](void*) -> bool { throw std::runtime_error("at hand"); }, nullptr);
    // Unlike a faulty shader, this is reported for each of the three frames.
    EXPECT_EQ(countOf(drawAndListen(stage).text, "BRIX: the frame was not finished: at hand\n"), 3);
    stage.renderer.setBreakCheckCB(nullptr, nullptr);
    EXPECT_FALSE(isEmpty(stage.draw()));
}

TEST(BrixShaders, bothDebugShadersShowTheSame)
{
    Stage stage(plainScene());
    bxVolumeRenderSettings& settings = stage.scene.settings;
    settings.renderMode = settings.Illuminated;
    settings.illuminationSettings.directionalLights[0].enabled = true;
    settings.debugSettings.dummyShaderOn = true;
    std::set<Picture> pictures;
    // Three switches as bits: 5 is 1 + 4, which reads the texture and the table but not the
    // gradient.
    for (const int reads : {0, 1, 2, 5, 7}) {
        settings.debugSettings.dummyShaderReadTexture = reads & 1;
        settings.debugSettings.dummyShaderReadGradient = reads & 2;
        settings.debugSettings.dummyShaderReadLut = reads & 4;
        choosePath(settings, GLSL);
        const Picture picture = *pictures.insert(stage.draw()).first;
        choosePath(settings, ARB);
        EXPECT_FALSE(isEmpty(picture));
        EXPECT_LE(shareOfDifferences(stage.draw(), picture), 0.01) << reads;
    }
    // The set keeps equal pictures once, so five entries mean that each of the five combinations
    // looks different.
    EXPECT_EQ(pictures.size(), 5u);
}

TEST(BrixShaders, decoratorsMarkTheirPlaces)
{
    Stage stage(plainScene());
    bxVolumeRenderSettings& settings = stage.scene.settings;
    stage.scene.camera.yaw = stage.scene.camera.pitch = 0;
    stage.scene.camera.halfWidth = 48;
    // The picture is 96 pixels wide for 2 * 48 units, so a voxel covers one pixel. The target lies
    // at pixel 48, which puts voxel 0 at 48 - 35.5 = 12.5 across and 48 - 30.5 = 17.5 up.
    stage.scene.camera.target = {35.5, 30.5, 20};
    settings.debugSettings.showVolume = false;
    settings.debugSettings.showBorder = settings.debugSettings.showSubVolume = true;
    std::copy_n(std::array{10, 10, 0, 30, 40, 9}.data(), 6, settings.subVolume);
    Picture picture = stage.draw();
    // A pixel for each voxel, with voxel 0 in pixel (12, 17).
    EXPECT_NEAR(countColor(picture, {0.6, 0.6, 1}), 2 * (70 + 61), 4);
    // The box runs from 10 to 30 and from 10 to 40, so its outline has 2 * (20 + 30) = 100 pixels.
    // The tolerance of 4 leaves room for the corners.
    EXPECT_NEAR(countColor(picture, {1, 0.5, 0.5}), 2 * (20 + 30), 4);
    // One pixel on each far side of the border: column 12 + 70 in row 40, and row 17 + 61 in
    // column 50.
    EXPECT_EQ(countColor({picture[40 * 96 + 12 + 70], picture[(17 + 61) * 96 + 50]}, {0.6, 0.6, 1}), 2);

    settings.debugSettings = {};
    settings.debugSettings.debugPicking = true;
    stage.apply();
    bxPickVoxel voxel;
    bxPickResult result;
    ASSERT_TRUE(stage.renderer.pickVolume(0, 25, 8.5, 1, 0, 0, 0, voxel, result));
    picture = stage.draw();
    EXPECT_GT(picture[2 * 96 + 90][0], 0.2); // the table
    // The top byte of a packed color is its opacity. The tolerance is less than half of an 8-bit
    // step, so the drawn byte must be the picked one.
    EXPECT_NEAR(picture[17 * 96][0], (result.voxels[0].color >> 24) / 255.0, 1e-3);
}

TEST(BrixShaders, aFrozenViewKeepsWhatWasCulled)
{
    Stage stage(plainScene());
    // A narrow view, so that nodes outside it are culled. The last check, with more nodes in the
    // wide view, confirms that some were.
    stage.scene.camera.halfWidth = 5;
    stage.render();
    const int64_t numNodes = stage.getLastFrame()._numNodesRendered;
    stage.scene.camera.halfWidth = 60;
    // Turned, because the sides of the old frustum can't be seen from the view that it belongs to.
    stage.scene.camera.yaw += 1;
    stage.scene.settings.freezeLastViewDirection = true;
    EXPECT_GT(countColor(stage.draw(), {1, 0, 0}), 20) << "the sides of the frustum";
    EXPECT_EQ(stage.getLastFrame()._numNodesRendered, numNodes);
    stage.scene.settings.freezeLastViewDirection = false;
    stage.render();
    EXPECT_GT(stage.getLastFrame()._numNodesRendered, numNodes);
}
