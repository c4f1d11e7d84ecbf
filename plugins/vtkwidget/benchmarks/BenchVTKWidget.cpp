// A frame of 100,000 triangles in a panel's vtkRenderWidget and in VTK's own window, and the memory of 50 openings.

#include "../tests/VTKPanels.h"
#include "BestTime.h"
#include "kxVTKWrappers.h"
#include "ORVAKXBaseField.h"

#include <malloc.h>
#include <vtkActor.h>
#include <vtkCamera.h>
#include <vtkPolyDataMapper.h>
#include <vtkRenderer.h>
#include <vtkRenderWindow.h>
#include <vtkSphereSource.h>

namespace {

void addBall(vtkRenderer* renderer)
{
    const vtkNew<vtkSphereSource> ball;
    ball->SetThetaResolution(250);
    ball->SetPhiResolution(202);
    const vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputConnection(ball->GetOutputPort());
    const vtkNew<vtkActor> actor;
    actor->SetMapper(mapper);
    renderer->AddActor(actor);
}

} // namespace

int main(int argc, char** argv)
{
    VTKPanels::requestOpenGL();
    const QApplication application(argc, argv);
    VTKPanels panels;
    ORVAModule* const module = panels.network().createModule("VTKRenderer");
    auto* const field = qobject_cast<ORVAKXBaseField*>(module->field("outputRenderer"));
    auto* const ours =
        vtkRenderer::SafeDownCast(static_cast<kx::vtkObjectTypeWrapper*>(field->value())->getWrappedOutputObject());
    addBall(ours);
    QOpenGLWidget* const view = VTKPanels::open(module, {});
    view->setFixedSize(500, 500);

    const vtkNew<vtkRenderWindow> window;
    const vtkNew<vtkRenderer> theirs;
    addBall(theirs);
    window->AddRenderer(theirs);
    window->SetPosition(1000, 0);
    window->SetSize(500, 500);
    QTest::qWait(500);

    bool isSwapped = false;
    QObject::connect(view, &QOpenGLWidget::frameSwapped, view, [&] { isSwapped = true; });
    const auto frame = [&] {
        isSwapped = false;
        ours->GetActiveCamera()->Azimuth(3);
        field->touch();
        while (!isSwapped) {
            QApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
    };
    const auto windowFrame = [&] {
        theirs->GetActiveCamera()->Azimuth(3);
        window->Render();
    };
    compareTimes("a frame", "VTK's window", frame, windowFrame, 60);

    for (int opening = 1; opening <= 55; ++opening) {
        module->closeAllWindows();
        QTest::qWait(10);
        VTKPanels::open(module, {})->grabFramebuffer();
        if (opening % 25 == 5) {
            std::printf(
                "heap after %d openings: %.1f MB\n", opening, double(mallinfo2().uordblks + mallinfo2().hblkhd) / 1e6);
        }
    }
    module->closeAllWindows();
}
