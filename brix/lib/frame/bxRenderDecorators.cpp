/*
 * Draws debugging aids around the volume from what the renderer holds: its settings, its view and
 * its last pick. Before the volume come lines in voxel coordinates, which pass through the current
 * OpenGL matrices. After it come flat bars along the bottom of the viewport. Nothing is kept
 * between calls, and both entry points read the debug settings afresh.
 */
#include "bxRenderDecorators.h"

#include "bxDrawing.h"
#include "bxSystemInfo.h"
#include "bxVastcubeRenderer.h"

namespace {

void drawDecoratorLine(const SMLVec3f& from, const SMLVec3f& to)
{
    glBegin(GL_LINES);
    glVertex3f(from.x, from.y, from.z);
    glVertex3f(to.x, to.y, to.z);
    glEnd();
}

void drawFrustumDecorator(const bxViewFrustum& frustum)
{
    // Corners 0 to 3 are the near face and 4 to 7 the far one. The two red loops add the four
    // edges that join them, 0-4, 5-1, 2-6 and 7-3, so four loops cover the twelve edges.
    static const struct
    {
        float width;
        float color[3];
        int corners[4];
    } loops[] = {
        {2, {1, 1, 0}, {0, 1, 2, 3}},
        {2, {1, 0, 1}, {4, 5, 6, 7}},
        {1, {1, 0, 0}, {0, 4, 5, 1}},
        {1, {1, 0, 0}, {2, 6, 7, 3}}};
    for (const auto& loop : loops) {
        glLineWidth(loop.width);
        glColor3fv(loop.color);
        glBegin(GL_LINE_LOOP);
        for (const int corner : loop.corners) {
            glVertex3fv(frustum.corners[corner]);
        }
        glEnd();
    }
}

void drawClipPlaneDecorator(const bxRenderView& view, const bxFloat3& volumeSize)
{
    static const float colors[8][3] = {{1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {0, 0, 1},
                                       {1, 0, 1}, {0, 1, 1}, {1, 1, 1}, {1, 1, 1}};
    glColor3f(1, 1, 1);
    drawDecoratorLine(view.eyePosition, view.eyePosition + view.viewDirection * 10);
    glColor3f(1, 0, 0);
    drawDecoratorLine(view.eyePosition + view.viewDirection * 10, view.eyePosition + view.viewDirection * 20);

    const SMLVec3f centre = SMLVec3f(volumeSize.x, volumeSize.y, volumeSize.z) / 2;
    // The index also selects an OpenGL clip plane below, so it must stay under the number the
    // system has.
    const int count = std::min(int(view.clipPlanes.size()), bxSystemInfo::instance().getMaxClipPlanes());
    for (int i = 0; i < count; ++i) {
        const SMLVec3f& normal = view.clipPlanes[i].normal;
        // The normal has length 1, so this drops the centre perpendicularly onto the plane. With
        // normal (1, 0, 0), a plane at x = 20 and a centre at x = 50, the distance is 30 and the
        // foot lies at x = 20.
        const SMLVec3f foot = centre - normal * view.clipPlanes[i].Distance(centre);
        // The second axis must not be parallel to the normal, or the product would vanish. A
        // normal of (0, 1, 0) has no x part, so it is crossed with the x axis and gives (0, 0,
        // -1).
        const SMLVec3f tangent =
            normal.Cross(std::abs(normal.x) > 0.0001f ? SMLVec3f(0, 1, 0) : SMLVec3f(1, 0, 0)).Normalized();
        // Its own plane would cut half of the drawing away.
        glPushAttrib(GL_ENABLE_BIT);
        // Other enabled planes still clip these lines. The popped enable bits bring this one back
        // before the next round.
        glDisable(GL_CLIP_PLANE0 + i);
        glColor3fv(colors[i % 8]);
        drawDecoratorLine(foot, foot + normal * 10);
        drawDecoratorLine(foot, foot + normal.Cross(tangent) * 100);
        drawDecoratorLine(foot, foot + tangent * 100);
        glPopAttrib();
    }
}

} // namespace

void bxDrawDecorators(bxVastcubeRenderer& renderer)
{
    const bxVolumeRenderSettings& settings = renderer.getRenderSettings();
    const bxVolumeData& volume = *renderer.getVolumeData();
    // A default state has no texturing, blending or depth test, so the lines show the plain
    // colours set below. It must come first, as applying it resets the colour to white.
    bxRenderState().applyToGL();
    // While frozen, the stored view stays that of an earlier camera, so its frustum can be looked
    // at from outside.
    if (settings.freezeLastViewDirection) {
        drawFrustumDecorator(renderer.getView().frustum);
    }
    if (settings.debugSettings.showBorder) {
        glColor3f(0.6f, 0.6f, 1);
        bxDrawWireBox(bxFloatBox(volume.getValidRegion()));
    }
    if (settings.debugSettings.showSubVolume) {
        glColor3f(1, 0.5f, 0.5f);
        bxDrawWireBox(bxFloatBox(volume.getVOI()));
    }
    if (settings.freezeLastViewDirection) {
        drawClipPlaneDecorator(renderer.getView(), bxFloat3(volume.getSize()));
    }
    if (settings.debugSettings.debugPicking) {
        glColor3f(1, 0.5f, 0.5f);
        drawDecoratorLine(renderer.getLastPick().start, renderer.getLastPick().end);
    }
}

void bxDrawDebugOverlays(bxVastcubeRenderer& renderer)
{
    // Black, blue, green, red, magenta, cyan, yellow, white
    static constexpr uint32_t tagColors[8] = {0x000000, 0xff0000, 0x00ff00, 0x0000ff,
                                              0xff00ff, 0xffff00, 0x00ffff, 0xffffff};
    // Each function makes one pixel with red in the lowest byte and opacity in the highest. An
    // opacity of 0x80 becomes the grey 0xff808080, and tag 9 takes the colour of tag 1.
    static uint32_t (*const bars[])(const bxPickVoxel&) = {
        [](const bxPickVoxel& voxel) { return voxel.color; },
        [](const bxPickVoxel& voxel) { return 0xff000000 | (voxel.color >> 24) * 0x010101; },
        [](const bxPickVoxel& voxel) { return 0xff000000 | tagColors[voxel.tag % 8]; },
        [](const bxPickVoxel& voxel) { return voxel.insideMask ? 0xffffffff : 0; }};

    const bxRGBAColorTableTextureProvider* provider = renderer.findColorTableProvider();
    if (!renderer.getRenderSettings().debugSettings.debugPicking || !provider) {
        return;
    }
    const int limit = bxSystemInfo::instance().getMaxTextureSize();
    const bxColorTablePointer table = provider->colorTable();
    // A texture cannot be wider than the limit, so a larger table is resampled and still shown
    // whole.
    bxDrawImageOverlay(table->getWidth() > limit ? table->resizeToWidth(limit) : table, 0, 0, 1, 0.1f);

    const std::vector<bxPickVoxel>& voxels = renderer.getLastPick().voxels;
    // A long ray is cut off rather than shrunk: with a limit of 4096, the last 904 of 5000 voxels
    // are not shown.
    const int width = std::min(int(voxels.size()), limit);
    const bxImagePointer image = bxImage::create(4, bxImage::UInt8, {width, 1, 1}, 0, 255);
    for (int bar = 0; image && bar < 4; ++bar) {
        // One image serves the four bars, so each must be drawn before the next overwrites its
        // row. They stack above the colour table at 0.1, 0.15, 0.2 and 0.25.
        std::transform(voxels.begin(), voxels.begin() + width, image->getRow<uint32_t>(0, 0), bars[bar]);
        bxDrawImageOverlay(image, 0, 0.1f + 0.05f * bar, 1, 0.05f);
    }
}
