// Frames per second while the mouse turns a scene, in a panel's viewer and in a plain SoQt viewer with the same scene.
// Processor time is counted, so that other programs do not matter; for that the software renderer stays in this thread.

#include "ORVASoNodeField.h"
#include "PanelEnvironment.h"
#include "sceneBridgeGUI.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <QGLWidget>
#include <QMouseEvent>

#include <Inventor/actions/SoGLRenderAction.h>
#include <Inventor/nodes/SoCallback.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/Qt/viewers/SoQtExaminerViewer.h>

namespace {

constexpr int size = 500;
constexpr int rounds = 12;
constexpr int frames = 100;
int drawn = 0;

void countFrame(void*, SoAction* action)
{
    drawn += action->isOfType(SoGLRenderAction::getClassTypeId()) ? 1 : 0;
}

void sendMouse(QWidget* view, QEvent::Type type, const QPoint& place)
{
    const bool isMove = type == QEvent::MouseMove;
    QMouseEvent event(
        type, place, view->mapToGlobal(place), isMove ? Qt::NoButton : Qt::LeftButton,
        type == QEvent::MouseButtonRelease ? Qt::NoButton : Qt::LeftButton, {});
    QCoreApplication::sendEvent(view, &event);
}

double framesPerSecond(QWidget* view)
{
    view->window()->raise();
    QCoreApplication::processEvents();
    sendMouse(view, QEvent::MouseButtonPress, {100, 200});
    drawn = 0;
    const std::clock_t start = std::clock();
    for (int step = 1; drawn < frames; ++step) {
        sendMouse(view, QEvent::MouseMove, {100 + step % 300, 200});
        QCoreApplication::processEvents();
    }
    const double seconds = double(std::clock() - start) / CLOCKS_PER_SEC;
    sendMouse(view, QEvent::MouseButtonRelease, {100 + 1, 200});
    return drawn / seconds;
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("LP_NUM_THREADS", "0");
    QApplication application(argc, argv);
    InvInitToolkit();
    PanelEnvironment environment;
    environment.define(
        QStringLiteral("nodes.def"),
        PanelEnvironment::read(QString::fromLocal8Bit(buildFolder()) + "/OrvaModules/std/scene/nodes.def"));
    ORVAModule* const module = environment.createModule(
        QStringLiteral("Interface { Inputs { Field scene { type = SoNode } } } "
                       "Window { Viewer scene { name = viewer fw = %1 fh = %1 border = no delay = no } }")
            .arg(size));

    for (const char* file : {"toys/legoDog.iv", "chess/chessboard.iv"}) {
        void* const model = InvCreateSceneFromFile(QByteArray("/usr/share/inventor/data/models/") + file);
        if (!model) {
            std::printf("no model %s\n", file);
            return 1;
        }
        auto* const scene = new SoSeparator;
        scene->ref();
        auto* const counter = new SoCallback;
        counter->setCallback(countFrame);
        scene->addChild(counter);
        scene->addChild(static_cast<SoNode*>(model));

        static_cast<ORVASoNodeField*>(module->field(QStringLiteral("scene")))->setValue(scene);
        ORVAWindowControl* const panel = module->showWindow();
        QWidget plainWindow;
        SoQtExaminerViewer plain(&plainWindow);
        plain.setSceneGraph(scene);
        plainWindow.setFixedSize(size, size);
        plainWindow.show();
        QTest::qWait(300);

        auto* const view = panel->control(QStringLiteral("viewer"))->widget()->findChild<QGLWidget*>();
        double inPanel = 0;
        double bare = 0;
        for (int round = 0; round < rounds; ++round) {
            inPanel = std::max(inPanel, framesPerSecond(view));
            bare = std::max(bare, framesPerSecond(plain.getGLWidget()));
        }
        std::printf(
            "%-22s panel %6.1f fps (%dx%d)  plain SoQt %6.1f fps (%dx%d)  ratio %.2f\n", file, inPanel, view->width(),
            view->height(), bare, plain.getGLWidget()->width(), plain.getGLWidget()->height(), inPanel / bare);
        std::fflush(stdout);
        panel->widget()->close();
        plain.setSceneGraph(nullptr);
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    return 0;
}
