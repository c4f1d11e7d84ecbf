#include "SoExaminerViewer.h"

#include "FrameRecorder.h"
#include "SceneArea.h"

#include <QApplication>
#include <QMenu>

#include <Inventor/events/SoMotion3Event.h>
#include <Inventor/nodes/SoCamera.h>
#include <Inventor/nodes/SoSeparator.h>
#include <Inventor/Qt/viewers/SoQtExaminerViewer.h>

#include <algorithm>
#include <memory>

namespace {

/// Tells its node when the user switches between moving the camera and picking. Its menu records movies.
class Examiner : public SceneArea<SoQtExaminerViewer>
{
public:
    Examiner(QWidget* parent, SoExaminerViewer& node) : SceneArea(parent), _node(node)
    {
        QObject::connect(
            &_recordAction, &QAction::triggered, &_recordAction, [this] { toggleRecording(); }, Qt::QueuedConnection);
    }

    /// Whoever closes the viewer while it records has recorded up to here.
    ~Examiner() override
    {
        if (_recorder) {
            _recorder->handOver(_node);
        }
    }

    void setViewing(SbBool enable) override
    {
        SceneArea::setViewing(enable);
        if (_node.viewing.getValue() != isViewing()) {
            _node.viewing = isViewing();
        }
    }

    void viewAll() override { showWholeScene(this, getCamera()); }

protected:
    void actualRedraw() override
    {
        // SoQt's eyes are a tenth of a unit apart, which shows no depth in a scene of millimetres. Each setting draws.
        const float eyeDistance = getCamera() ? getCamera()->focalDistance.getValue() / 30 : 0;
        if (isStereoViewing() && getStereoOffset() != eyeDistance) {
            setStereoOffset(eyeDistance);
        }
        // A separator with the scene's own camera would keep what one eye has seen, for the other eye and after stereo.
        const int numCaches = SoSeparator::getNumRenderCaches();
        SoSeparator::setNumRenderCaches(isStereoViewing() ? 0 : numCaches);
        SceneArea::actualRedraw();
        SoSeparator::setNumRenderCaches(numCaches);
        if (_recorder && !YTStatus::wasAborted()) {
            _recorder->grab({frameSize()[0], frameSize()[1]});
        }
    }

    SbBool processSoEvent(const SoEvent* const event) override
    {
        if (event->isOfType(SoMotion3Event::getClassTypeId()) && isViewing() && getCamera()) {
            followPad(*static_cast<const SoMotion3Event*>(event));
            return TRUE;
        }
        return SceneArea::processSoEvent(event);
    }

    void openPopupMenu(const SbVec2s position) override
    {
        // SoQt returns only when the menu has closed. Meanwhile the viewer may go, but not within an event of its own.
        // The event of a shortcut waits for the end of a computation as clicks do. A deferred deletion might never come
        // in a program that computes again and again.
        _menuAction.disconnect();
        QObject::connect(&_menuAction, &QAction::triggered, &_menuAction, [this, position] {
            // A busy program gets several clicks at once.
            if (!QApplication::activePopupWidget()) {
                QTimer::singleShot(0, &_recordAction, [this] { extendOpenMenu(); });
                SceneArea::openPopupMenu(position);
            }
        });
        QCoreApplication::postEvent(&_menuAction, new QShortcutEvent(QKeySequence(), 0));
    }

private:
    /// The 3D mouse holds the object: it turns about the point of interest, and is moved within the picture. What the
    /// mouse reports are speeds.
    void followPad(const SoMotion3Event& motion)
    {
        // Reports come about 60 times a second while the mouse is held, and not at all otherwise.
        constexpr double longestStep = 0.05;
        const double now = motion.getTime().getValue();
        const float seconds = float(std::clamp(now - std::exchange(_padTime, now), 0.0, longestStep));

        SoCamera* const camera = getCamera();
        const float distance = camera->focalDistance.getValue();
        SbRotation orientation = camera->orientation.getValue();
        SbVec3f forward(0, 0, -distance);
        orientation.multVec(forward, forward);
        SbVec3f shift = motion.getTranslation() * distance * seconds;
        orientation.multVec(shift, shift);
        const SbVec3f interest = camera->position.getValue() + forward - shift;

        SbVec3f axis;
        float angle = 0;
        motion.getRotation().getValue(axis, angle);
        orientation = SbRotation(axis, -angle * seconds) * orientation;
        orientation.multVec(SbVec3f(0, 0, distance), forward);
        camera->orientation = orientation;
        camera->position = interest + forward;
    }

    void extendOpenMenu()
    {
        auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        if (!menu) {
            return;
        }
        if (!menu->actions().contains(&_recordAction)) {
            // The first works only for a viewer that is a window of its own. The others end or stall the program.
            const QStringList useless = {"Fullscreen", "Quad buffer", "Interleaved Rows", "Interleaved Columns"};
            QList<QAction*> entries = menu->actions();
            for (int i = 0; i < entries.size(); ++i) {
                entries[i]->setVisible(!useless.contains(entries[i]->text()));
                if (const QMenu* const subMenu = entries[i]->menu()) {
                    entries += subMenu->actions();
                }
            }
            menu->addSeparator();
            menu->addAction(&_recordAction);
            // SoQt expects to hear of its own entries only.
            QObject::disconnect(&_recordAction, SIGNAL(triggered(bool)), menu, nullptr);
            QObject::disconnect(&_recordAction, SIGNAL(triggered()), menu, nullptr);
        }
        _recordAction.setText(_recorder ? QObject::tr("Stop Recording") : QObject::tr("Record Movie"));
    }

    void toggleRecording()
    {
        if (!_recorder) {
            _recorder = std::make_unique<FrameRecorder>();
            scheduleRedraw();
            return;
        }
        // The user is asked about the movie, and this viewer may be closed meanwhile.
        const std::unique_ptr<FrameRecorder> recorder = std::move(_recorder);
        recorder->handOver(_node);
    }

    SoExaminerViewer& _node;
    QAction _recordAction;
    QAction _menuAction;
    std::unique_ptr<FrameRecorder> _recorder;
    double _padTime = 0;
};

SoQtExaminerViewer* examinerOf(SoQtRenderArea* area)
{
    return static_cast<SoQtExaminerViewer*>(area);
}

} // namespace

SO_NODE_SOURCE(SoExaminerViewer);

void SoExaminerViewer::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_NODE_INIT_CLASS(SoExaminerViewer, SoQtViewerNode, "SoQtViewerNode");
    }
}

SoExaminerViewer::SoExaminerViewer()
{
    SO_NODE_CONSTRUCTOR(SoExaminerViewer);
    SO_NODE_ADD_FIELD(viewing, (TRUE));
    SO_NODE_ADD_FIELD(popupMenuEnabled, (TRUE));
    SO_NODE_ADD_FIELD(decoration, (TRUE));
}

SoExaminerViewer::~SoExaminerViewer() = default;

SoQtRenderArea* SoExaminerViewer::makeArea(QWidget* parent, Announcement& announcement)
{
    auto* area = new Examiner(parent, *this);
    announcement = {Examiner::announceCB, static_cast<SceneArea<SoQtExaminerViewer>*>(area)};
    return area;
}

void SoExaminerViewer::applyField(SoQtRenderArea* area, const SoField* field)
{
    inherited::applyField(area, field);
    SoQtExaminerViewer* examiner = examinerOf(area);
    if (field == &viewing && examiner->isViewing() != viewing.getValue()) {
        examiner->setViewing(viewing.getValue());
    }
    if (field == &popupMenuEnabled && examiner->isPopupMenuEnabled() != popupMenuEnabled.getValue()) {
        examiner->setPopupMenuEnabled(popupMenuEnabled.getValue());
    }
    if (field == &decoration && examiner->isDecoration() != decoration.getValue()) {
        examiner->setDecoration(decoration.getValue());
    }
}

void SoExaminerViewer::showScene(SoQtRenderArea* area, SoNode* scene)
{
    // It looks for a camera only in a scene that it does not know yet.
    area->setSceneGraph(nullptr);
    area->setSceneGraph(scene);
}

void SoExaminerViewer::viewAll(SoQtRenderArea* area)
{
    examinerOf(area)->viewAll();
    examinerOf(area)->saveHomePosition();
}

SoCamera* SoExaminerViewer::getCamera(SoQtRenderArea* area) const
{
    return examinerOf(area)->getCamera();
}
