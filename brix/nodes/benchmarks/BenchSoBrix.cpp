// What the volume node adds to the renderer's frames, and how soon it shows something, beside VTK's ray caster.

#include "BallAndPeer.h"
#include "BestTime.h"
#include "NodeStage.h"

#include <malloc.h>

namespace {

void colorLikeThePeer(NodeStage& nodes)
{
    nodes.setTable("table", "0 0 0 0 0; 1 1 1 1 0.05");
}

void measureStaticAndFirstFrames(Canvas& canvas)
{
    Scene scene = ballScene();
    scene.nodeSize = 29;
    scene.padSize = 3;
    scene.settings.correctAnisotropy = true;
    Stage facade(scene);
    NodeStage nodes(scene);
    colorLikeThePeer(nodes);
    SoGLRenderAction viewer({});
    const auto draw = [&] { nodes.render(viewer, canvas); };
    compareTimes("static frame (mark 1.1)", "facade", draw, [&] { facade.render(canvas); }, 6);

    // Set only now, so the static frames above are drawn without it.
    nodes.set("volume", "incrementalUpdate TRUE");
    const auto connectAndDraw = [&] {
        // Clearing the pages and connecting the image again are part of each timed call, along
        // with the drawing.
        nodes.image->getOutImg(0)->clearPages();
        nodes.connect("volume", *nodes.image);
        draw();
    };
    // Each timed call uses up one peer. They are built beforehand, outside the timing, and the
    // list must hold at least as many as there are calls.
    std::list<Peer> peers;
    for (int i = 0; i < 3; ++i) {
        peers.emplace_back(scene);
    }
    auto next = peers.begin();
    compareTimes("first picture of 256^3 (mark 1.5)", "VTK", connectAndDraw, [&] { next++->draw(); }, 3);
}

void measureInteractiveFrames(Canvas& canvas)
{
    NodeStage nodes(ballScene(512));
    colorLikeThePeer(nodes);
    nodes.set("volume", "incrementalUpdate TRUE");
    SoGLRenderAction viewer({});
    Peer peer(nodes.scene);
    compareTimes(
        "interactive frame of 512^3 (mark 0.5)", "VTK", [&] { nodes.render(viewer, canvas); }, [&] { peer.draw(); }, 5);
}

void measureMemory()
{
    NodeStage nodes(plainScene());
    for (int change = 0; change <= 110; ++change) {
        nodes.connect("volume", *nodes.image);
        nodes.draw();
        // Prints after changes 10 and 110, so the difference shows what a hundred changes leave
        // behind.
        if (change % 100 == 10) {
            // Adds the bytes in use in the heap and in separately mapped blocks; the shift by 10
            // gives kB.
            std::printf(
                "heap after %3d changes of the image: %zu kB\n", change,
                (mallinfo2().uordblks + mallinfo2().hblkhd) >> 10);
        }
    }
}

} // namespace

int main()
{
    // Runs before the canvas and the other scenes exist, so their memory isn't in the figures.
    measureMemory();
    // Eight bits, as a window has.
    Canvas canvas(GL_RGBA8);
    measureStaticAndFirstFrames(canvas);
    measureInteractiveFrames(canvas);
}
