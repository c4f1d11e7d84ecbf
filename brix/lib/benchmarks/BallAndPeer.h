/*
 * Builds a test scene, a ball of wavy density, and draws a given scene with VTK, so that picture
 * and time can be set beside another renderer's. Voxels, picture size and camera come from the
 * scene, while the grey ramp is written out twice and shares only largestOpacity. A Peer takes its
 * whole setup in the constructor; after that, draw has to run before read, which fetches the
 * pixels of the last frame.
 */
#pragma once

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

// Registers VTK's OpenGL classes with its object factories; without them the abstract window,
// renderer and mapper have no implementation to create.
VTK_MODULE_INIT(vtkRenderingOpenGL2)
VTK_MODULE_INIT(vtkRenderingVolumeOpenGL2)

constexpr double largestOpacity = 0.05;

/// A wavy ball of 12-bit voxels in a picture of 512^2.
inline Scene ballScene(int edge = 256)
{
    Scene scene = plainScene();
    scene.volume = Grid({edge, edge, edge}, 4095, [edge](const Vec& place, int, int) {
        // Scaling to a 256 grid keeps the ball's shape at any edge: with edge 512, place 256
        // becomes 128 - 128 = 0, the centre.
        const Vec p = place * (256.0 / edge) - Vec{128, 128, 128};
        return dot(p, p) < 110 * 110 ? 0.6 + 0.4 * std::sin(p[0] / 7) * std::sin(p[1] / 9) * std::sin(p[2] / 11) : 0;
    });
    scene.table = Table(4096, 1, [](double v, int) { return Color{v, v, v, largestOpacity * v}; });
    scene.nodeSize = 31;
    scene.pictureSize = 512;
    // The volume spans 295 of the 512 pixels whatever the edge: for 256, halfWidth is about 222.2,
    // and 256 / 444.3 * 512 = 295.
    scene.camera.halfWidth = edge / 2.0 * 512 / 295;
    scene.camera.distance = 500.0 * edge / 256;
    scene.camera.farPlane = 2 * scene.camera.distance;
    scene.settings.gradientQuality = GradientQualityHigh;
    scene.settings.illuminationSettings.directionalLights[0].enabled = true;
    return scene;
}

/// VTK's ray caster with the scene's volume and view.
class Peer
{
public:
    explicit Peer(const Scene& scene)
    {
        vtkNew<vtkImageData> image;
        image->SetDimensions(scene.volume.size.data());
        image->AllocateScalars(VTK_UNSIGNED_SHORT, 1);
        std::copy(
            scene.volume.voxels.begin(), scene.volume.voxels.end(), static_cast<uint16_t*>(image->GetScalarPointer()));
        mapper->SetInputData(image);
        // Automatic adjustment would let VTK coarsen its sampling to hold a frame rate, so the
        // step is fixed at half a voxel.
        mapper->SetAutoAdjustSampleDistances(0);
        mapper->SetUseJittering(0);
        mapper->SetSampleDistance(0.5);

        vtkNew<vtkColorTransferFunction> colors;
        // Has to match the ramp in ballScene by hand, since scene.table is not read here.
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
        // Up is a direction, so the mapped origin is subtracted to cancel any shift in toVoxels.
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
        // Render can return while the GPU still works; waiting lets a timing of draw cover the
        // whole frame.
        _window->WaitForCompletion();
    }

    Picture read()
    {
        const int size = _window->GetSize()[0];
        vtkNew<vtkUnsignedCharArray> bytes;
        // The corners are inclusive, hence size - 1, and the window is taken to be square.
        _window->GetPixelData(0, 0, size - 1, size - 1, 1, bytes, 0);
        Picture picture(size * size);
        for (int i = 0; i < 3 * size * size; ++i) {
            // Three bytes make a pixel: i = 7 is channel 1 of pixel 2.
            picture[i / 3][i % 3] = bytes->GetValue(i) / 255.0;
        }
        return picture;
    }

    vtkNew<vtkGPUVolumeRayCastMapper> mapper;
    vtkNew<vtkVolume> volume;

private:
    vtkNew<vtkRenderWindow> _window;
};
