// An iso-surface with normals, against VTK's two extractors.

#include "BestTime.h"
#include "gnPolygonizer.h"

#include <vtkFlyingEdges3D.h>
#include <vtkImageData.h>
#include <vtkMarchingCubes.h>
#include <vtkNew.h>
#include <vtkPolyData.h>

#include <memory>

namespace {

constexpr int size = 256;
constexpr float density = 0.3f;

template <typename Extractor> void compareWith(const char* name, vtkImageData* image)
{
    gnPolygonizer polygonizer;
    polygonizer.setVolumeData(static_cast<float*>(image->GetScalarPointer()));
    polygonizer.setVolumeExt(size, size, size);
    polygonizer.setStrides(1, size, size * size);
    polygonizer.setDensity(density);
    // The peers don't snap either.
    polygonizer.setSnap(0);

    long long ourTriangles = 0, theirTriangles = 0;
    const auto ours = [&] {
        const std::unique_ptr<gnTMesh> mesh(polygonizer.perform(nullptr, nullptr));
        float* normals;
        unsigned count;
        mesh->getNormalArray(normals, count);
        delete[] normals;
        ourTriangles = mesh->numTriangles();
    };
    const auto theirs = [&] {
        vtkNew<Extractor> extractor;
        extractor->SetInputData(image);
        extractor->SetValue(0, density);
        extractor->ComputeNormalsOn();
        extractor->ComputeScalarsOff();
        extractor->Update();
        theirTriangles = extractor->GetOutput()->GetNumberOfPolys();
    };
    compareTimes("iso-surface of 256^3 floats with normals", name, ours, theirs, 5);
    std::printf("    %lld and %lld triangles\n", ourTriangles, theirTriangles);
}

} // namespace

int main()
{
    vtkNew<vtkImageData> image;
    image->SetDimensions(size, size, size);
    image->AllocateScalars(VTK_FLOAT, 1);
    auto* voxels = static_cast<float*>(image->GetScalarPointer());
    for (int i = 0; i < size * size * size; ++i) {
        const double x = i % size * M_PI / 32, y = i / size % size * M_PI / 32, z = i / size / size * M_PI / 32;
        voxels[i] = float(std::sin(x) * std::cos(y) + std::sin(y) * std::cos(z) + std::sin(z) * std::cos(x));
    }
    compareWith<vtkMarchingCubes>("vtkMarchingCubes", image);
    compareWith<vtkFlyingEdges3D>("vtkFlyingEdges3D", image);
}
