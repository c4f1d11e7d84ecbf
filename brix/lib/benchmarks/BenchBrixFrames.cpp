// Frames of a wavy ball of 256^3 12-bit voxels in a picture of 512^2, beside VTK's ray caster on the same driver.

#include "BestTime.h"
#include "Stage.h"

#include <vtkAutoInit.h>
#include <vtkCamera.h>
#include <vtkColorTransferFunction.h>
#include <vtkGPUVolumeRayCastMapper.h>
#include <vtkImageData.h>
#include <vtkNew.h>
#include <vtkPiecewiseFunction.h>
#include <vtkRenderer.h>
#include <vtkRenderWindow.h>
#include <vtkUnsignedCharArray.h>
#include <vtkVolume.h>
#include <vtkVolumeProperty.h>

VTK_MODULE_INIT(vtkRenderingOpenGL2)
VTK_MODULE_INIT(vtkRenderingVolumeOpenGL2)

namespace {

constexpr int edge = 256;
constexpr double largestOpacity = 0.05;

Scene ballScene()
{
    Scene scene = plainScene();
    scene.volume = Grid({edge, edge, edge}, 4095, [](const Vec& place, int, int) {
        const Vec p = place - Vec{128, 128, 128};
        return dot(p, p) < 110 * 110 ? 0.6 + 0.4 * std::sin(p[0] / 7) * std::sin(p[1] / 9) * std::sin(p[2] / 11) : 0;
    });
    scene.table = Table(4096, 1, [](double v, int) { return Color{v, v, v, largestOpacity * v}; });
    scene.nodeSize = 31;
    scene.pictureSize = 512;
    scene.camera.halfWidth = edge / 2.0 * 512 / 295;
    scene.camera.distance = 500;
    scene.camera.farPlane = 1000;
    scene.settings.gradientQuality = GradientQualityHigh;
    scene.settings.illuminationSettings.directionalLights[0].enabled = true;
    return scene;
}

class Peer
{
public:
    explicit Peer(const Scene& scene)
    {
        vtkNew<vtkImageData> image;
        image->SetDimensions(edge, edge, edge);
        image->AllocateScalars(VTK_UNSIGNED_SHORT, 1);
        std::copy(
            scene.volume.voxels.begin(), scene.volume.voxels.end(), static_cast<uint16_t*>(image->GetScalarPointer()));
        mapper->SetInputData(image);
        mapper->SetAutoAdjustSampleDistances(0);
        mapper->SetUseJittering(0);
        mapper->SetSampleDistance(0.5);

        vtkNew<vtkColorTransferFunction> colors;
        colors->AddRGBSegment(0, 0, 0, 0, 4095, 1, 1, 1);
        vtkNew<vtkPiecewiseFunction> opacities;
        opacities->AddSegment(0, 0, 4095, largestOpacity);
        volume->SetMapper(mapper);
        vtkVolumeProperty& property = *volume->GetProperty();
        property.SetColor(colors);
        property.SetScalarOpacity(opacities);
        property.SetInterpolationTypeToLinear();
        const bxMaterialProperties material;
        property.SetAmbient(material.ambient);
        property.SetDiffuse(material.diffuse);
        property.SetSpecular(material.specular);
        property.SetSpecularPower(material.specularity);

        vtkNew<vtkRenderer> renderer;
        renderer->AddVolume(volume);
        vtkCamera& camera = *renderer->GetActiveCamera();
        camera.ParallelProjectionOn();
        camera.SetParallelScale(scene.camera.halfWidth);
        camera.SetPosition(scene.toVoxels({}).data());
        camera.SetFocalPoint(scene.toVoxels({0, 0, -scene.camera.distance}).data());
        camera.SetViewUp((scene.toVoxels({0, 1, 0}) - scene.toVoxels({})).data());
        camera.SetClippingRange(scene.camera.nearPlane, scene.camera.farPlane);
        _window->SetOffScreenRendering(1);
        _window->SetMultiSamples(0);
        _window->SetSize(scene.pictureSize, scene.pictureSize);
        _window->AddRenderer(renderer);
    }

    void draw()
    {
        _window->Render();
        _window->WaitForCompletion();
    }

    Picture read()
    {
        const int size = _window->GetSize()[0];
        vtkNew<vtkUnsignedCharArray> bytes;
        _window->GetPixelData(0, 0, size - 1, size - 1, 1, bytes, 0);
        Picture picture(size * size);
        for (int i = 0; i < 3 * size * size; ++i) {
            picture[i / 3][i % 3] = bytes->GetValue(i) / 255.0;
        }
        return picture;
    }

    vtkNew<vtkGPUVolumeRayCastMapper> mapper;
    vtkNew<vtkVolume> volume;

private:
    vtkNew<vtkRenderWindow> _window;
};

} // namespace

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
        compareTimes(
            what, "VTK", draw, [&] { peer.draw(); }, 5);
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
    compare("MIP (mark 3.5)", "mip");
}
