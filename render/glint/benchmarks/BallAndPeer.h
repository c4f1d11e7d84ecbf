#pragma once

// The volume and the view that the benchmarks share with VTK.

#include <vtkAutoInit.h>
#include <vtkCamera.h>
#include <vtkColorTransferFunction.h>
#include <vtkGPUVolumeRayCastMapper.h>
#include <vtkImageData.h>
#include <vtkNew.h>
#include <vtkPiecewiseFunction.h>
#include <vtkRenderer.h>
#include <vtkRenderWindow.h>
#include <vtkVolume.h>
#include <vtkVolumeProperty.h>

#include <algorithm>
#include <cmath>

VTK_MODULE_INIT(vtkRenderingOpenGL2)
VTK_MODULE_INIT(vtkRenderingVolumeOpenGL2)

constexpr int edge = 256;
constexpr int pictureSide = 512;
constexpr double halfView = 180;
constexpr float largestOpacity = 0.05f;

class PeerView
{
public:
    PeerView(vtkImageData* image, vtkVolumeMapper* mapper)
    {
        vtkNew<vtkColorTransferFunction> colors;
        colors->AddRGBSegment(0, 0, 0, 0, 255, 1, 1, 1);
        vtkNew<vtkPiecewiseFunction> opacities;
        opacities->AddSegment(0, 0, 255, largestOpacity);
        vtkNew<vtkVolume> volume;
        mapper->SetInputData(image);
        volume->SetMapper(mapper);
        volume->GetProperty()->SetColor(colors);
        volume->GetProperty()->SetScalarOpacity(opacities);
        volume->GetProperty()->SetInterpolationTypeToLinear();

        vtkNew<vtkRenderer> renderer;
        renderer->AddVolume(volume);
        renderer->ResetCamera();
        renderer->GetActiveCamera()->ParallelProjectionOn();
        renderer->GetActiveCamera()->SetParallelScale(halfView);
        renderer->GetActiveCamera()->Azimuth(20);
        renderer->ResetCameraClippingRange();
        _window->SetOffScreenRendering(1);
        _window->SetMultiSamples(0);
        _window->SetSize(pictureSide, pictureSide);
        _window->AddRenderer(renderer);
        draw();
    }

    void draw()
    {
        _window->Render();
        _window->WaitForCompletion();
    }

private:
    vtkNew<vtkRenderWindow> _window;
};

inline int ballVoxel(int x, int y, int z)
{
    return int(255 * std::max(1 - std::hypot(x - 127.5, y - 127.5, z - 127.5) / 120, 0.0));
}

/// Returns the image's voxels.
template <class Formula> unsigned char* fillImage(vtkImageData* image, Formula value)
{
    image->SetDimensions(edge, edge, edge);
    image->AllocateScalars(VTK_UNSIGNED_CHAR, 1);
    auto* voxels = static_cast<unsigned char*>(image->GetScalarPointer());
    for (int i = 0; i < edge * edge * edge; ++i) {
        voxels[i] = static_cast<unsigned char>(value(i % edge, i / edge % edge, i / edge / edge));
    }
    return voxels;
}
