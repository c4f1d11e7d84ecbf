#include "sceneBridge.h"
#include "sceneBridgeGUI.h"
#include "SoViewers.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QWidget>

#include <Inventor/nodes/SoCamera.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/Qt/viewers/SoQtExaminerViewer.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>

// Frames per second of a viewer node's viewer beside those of a plain SoQt viewer with the same scene. Processor time
// is counted, so that other programs do not matter; for that the software renderer has to stay in this thread.

namespace {

constexpr int _size = 600;
constexpr int _rounds = 15;
constexpr int _frames = 180;

/// The camera goes once around the scene; every frame is drawn whole.
double framesPerSecond(SoQtExaminerViewer* viewer, QWidget& window)
{
    window.raise();
    QApplication::processEvents();
    viewer->viewAll();
    SoCamera* camera = viewer->getCamera();
    SbVec3f toCentre;
    camera->orientation.getValue().multVec(SbVec3f(0, 0, -camera->focalDistance.getValue()), toCentre);
    const SbVec3f centre = camera->position.getValue() + toCentre;
    const SbRotation step(SbVec3f(0, 1, 0), float(2 * M_PI / _frames));

    const std::clock_t start = std::clock();
    for (int frame = 0; frame < _frames; ++frame) {
        SbVec3f fromCentre;
        step.multVec(camera->position.getValue() - centre, fromCentre);
        camera->position = centre + fromCentre;
        camera->orientation = camera->orientation.getValue() * step;
        viewer->render();
    }
    return _frames * double(CLOCKS_PER_SEC) / double(std::clock() - start);
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("LP_NUM_THREADS", "0");
    QApplication application(argc, argv);
    InvInitToolkit();
    initORVAPlugin();
    for (const char* file : {"toys/legoDog.iv", "chess/chessboard.iv", "buildings/Barcelona.iv"}) {
        const QByteArray path = QByteArray("/usr/share/inventor/data/models/") + file;
        void* scene = InvCreateSceneFromFile(path);
        if (!scene) {
            return 1;
        }
        InvNodeRef(scene);

        QWidget plainWindow;
        plainWindow.resize(_size, _size);
        SoQtExaminerViewer plain(&plainWindow);
        plain.setSceneGraph(static_cast<SoNode*>(scene));
        plainWindow.show();

        QWidget window;
        (new QHBoxLayout(&window))->setContentsMargins(0, 0, 0, 0);
        window.resize(_size, _size);
        void* node = InvCreateNodeFromName("SoExaminerViewer");
        InvNodeRef(node);
        InvGroupAddChild(node, scene);
        void* viewer = InvViewerNodeCreateViewer(node, &window, node);
        window.show();
        for (int i = 0; i < 20; ++i) {
            QApplication::processEvents(QEventLoop::AllEvents, 20);
        }

        auto* bridged = static_cast<SoQtExaminerViewer*>(static_cast<SoQtRenderArea*>(viewer));
        double plainRate = 0;
        double rate = 0;
        for (int round = 0; round < _rounds; ++round) {
            plainRate = std::max(plainRate, framesPerSecond(&plain, plainWindow));
            rate = std::max(rate, framesPerSecond(bridged, window));
        }
        printf(
            "%-24s viewer node %7.1f fps  plain SoQt %7.1f fps  ratio %.3f  (%dx%d, %dx%d)\n", file, rate, plainRate,
            rate / plainRate, bridged->getGLWidget()->width(), bridged->getGLWidget()->height(),
            plain.getGLWidget()->width(), plain.getGLWidget()->height());
        fflush(stdout);
        InvViewerNodeDeleteViewer(node, viewer);
        InvNodeUnref(node);
        plain.setSceneGraph(nullptr);
        InvNodeUnref(scene);
    }
    return 0;
}
