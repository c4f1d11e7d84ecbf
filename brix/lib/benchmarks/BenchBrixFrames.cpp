// Frames of a wavy ball of 256^3 12-bit voxels in a picture of 512^2, beside VTK's ray caster on the same driver.

#include "BallAndPeer.h"
#include "BestTime.h"

int main()
{
    // Eight bits, as a window has.
    Canvas canvas(GL_RGBA8);
    Stage stage(ballScene());
    Peer peer(stage.scene);
    const auto draw = [&] { stage.render(canvas); };
    const auto compare = [&](const char* what, const std::string& name) {
        keepPicture(stage.draw(canvas), "ball-" + name);
        peer.draw();
        keepPicture(peer.read(), "ball-" + name + "-peer");
        compareTimes(what, "VTK", draw, [&] { peer.draw(); }, 5);
    };
    compare("direct (mark 1.2)", "direct");

    const auto drawWithNewTable = [&] {
        for (size_t red = 0; red < stage.scene.table.entries.size(); red += 4) {
            stage.scene.table.entries[red] = 1 - stage.scene.table.entries[red];
        }
        stage.loadTables();
        draw();
    };
    compareTimes("after a change of the table (mark 1.2)", "warm frame", drawWithNewTable, draw, 6);

    stage.scene.settings.renderMode = bxVolumeRenderSettings::Illuminated;
    peer.volume->GetProperty()->ShadeOn();
    compare("one light, gradient quality High (mark 0.7)", "lit");

    stage.scene.settings.blendMode = bxVolumeRenderSettings::MIP;
    peer.volume->GetProperty()->ShadeOff();
    peer.mapper->SetBlendModeToMaximumIntensity();
    compare("MIP (mark 1.3)", "mip");
}
