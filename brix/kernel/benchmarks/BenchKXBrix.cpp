// The modules on 512^3 16-bit noise, against the library alone, memcpy and VTK.

#include "BestTime.h"
#include "BrixNetwork.h"
#include "bxVolumeRenderer.h"

#include <vtkImageData.h>
#include <vtkImageFlip.h>
#include <vtkImagePermute.h>
#include <vtkNew.h>

#include <malloc.h>

namespace {

constexpr int edge = 512;
constexpr size_t numBytes = size_t(edge) * edge * edge * sizeof(int16_t);
constexpr int rounds = 5;

} // namespace

int main()
{
    // Fresh pages of memory would be all that is measured.
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, -1);
    const Module builder("BrixImageToVolume"), plain("BrixVolumeToImage"), views("BrixVolumeToOrthoImages");
    KXCacheSetMaxSizeKB(2 << 20);
    NoiseImage source({edge, edge, edge, 1, 1, 1}, bxImage::Int16, -1024, 3071);
    const kx::SubImgBox all(kx::ImageVector(), {edge - 1, edge - 1, edge - 1, 0, 0, 0});

    vtkNew<vtkImageData> array;
    array->SetDimensions(edge, edge, edge);
    array->AllocateScalars(VTK_SHORT, 1);
    void* voxels = array->GetScalarPointer();
    kx::BaseOp::getTile(&source, 0, all, bxImage::UInt16, &voxels, {0, 1, 1024, 1025});
    ArrayLoader loader(bxInt3(edge), voxels);
    loader.attributes.maxValue = 4095;

    builder.connect("input0", source.output());
    compareTimes(
        "update (mark 1.25)", "library", [&] { builder.touch("update"); },
        [&] { delete bxVolumeRenderer::createVolumeFromLoader(loader, {bxInt3(29), 3, 1, 4}); }, rounds);

    kx::BaseOp::getTile(&source, 0, all, bxImage::Int16, &voxels);
    std::vector<char> copy(numBytes);
    const auto readAnew = [&](const Module& reader, int output) {
        reader.readVolumeOf(builder);
        reader.read(output, all, bxImage::Int16, copy.data());
    };
    compareTimes(
        "output 0 (mark 12)", "memcpy", [&] { readAnew(plain, 0); },
        [&] { std::memcpy(copy.data(), voxels, numBytes); }, rounds);

    vtkNew<vtkImagePermute> permute;
    permute->SetInputData(array);
    permute->SetFilteredAxes(1, 2, 0);
    permute->SetEnableSMP(false);
    permute->SetNumberOfThreads(1);
    KXSetMaxNumThreads(1);
    compareTimes(
        "output 2, one thread (mark 1)", "VTK", [&] { readAnew(views, 2); },
        [&] {
            permute->Modified();
            permute->Update();
        },
        rounds);
    // The view has the head at its top.
    vtkNew<vtkImageFlip> flip;
    flip->SetInputConnection(permute->GetOutputPort());
    flip->SetFilteredAxis(1);
    flip->Update();
    const bool isSame = std::memcmp(copy.data(), flip->GetOutput()->GetScalarPointer(), numBytes) == 0;
    std::printf("output 2 %s VTK's\n", isSame ? "equals" : "DIFFERS from");
    return !isSame;
}
