#pragma once

#include "SoQtMouseWheel.h"
#include "SoQtSpacemouse.h"
#include "SoQtViewerProxy.h"
#include "SoViewerElement.h"
#include "YTStatus.h"

#include <QCursor>
#include <QMouseEvent>
#include <QOpenGLFramebufferObject>
#include <QPainter>
#include <QScopedValueRollback>
#include <QTimer>
#include <QWidget>
#include <QWindow>

#include <algorithm>
#include <cmath>
#include <utility>

#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/actions/SoSearchAction.h>
#include <Inventor/events/SoMouseButtonEvent.h>
#include <Inventor/lists/SoNodeList.h>
#include <Inventor/nodekits/SoBaseKit.h>
#include <Inventor/nodes/SoCamera.h>
#include <Inventor/Qt/viewers/SoQtViewer.h>
#include <Inventor/SoSceneManager.h>

// GLX's own header would bring all of Xlib's macros along.
extern "C" {
void* glXGetCurrentContext();
void* glXGetCurrentDisplay();
unsigned long glXGetCurrentDrawable();
int glXIsDirect(void* display, void* context);
void (*glXGetProcAddressARB(const char* name))();
}

/// Views that change together would wait for the screen one after the other. So the current one's next frame waits only
/// if no view has waited since its last. Alone it always does: a spinning scene would keep the processor busy.
inline void shareScreenWait(const QWidget* view, unsigned& lastWait)
{
    static unsigned numWaits = 0;
    const bool waits = lastWait == numWaits;
    // A window on another workspace may not wait at all.
    numWaits += waits && view->window()->windowHandle()->isExposed();
    lastWait = numWaits;
    using SetInterval = void (*)(void* display, unsigned long drawable, int interval);
    static const auto setInterval = reinterpret_cast<SetInterval>(glXGetProcAddressARB("glXSwapIntervalEXT"));
    // Indirect rendering would make each call an error.
    void* const display = glXGetCurrentDisplay();
    if (display && setInterval && glXIsDirect(display, glXGetCurrentContext())) {
        setInterval(display, glXGetCurrentDrawable(), waits);
    }
}

/// Puts the camera where it sees the whole scene. In a view higher than wide it opens its angle by itself, and
/// SoCamera::viewAll() would step back for that once more. A twelfth keeps the near corners of a long scene in sight.
inline void showWholeScene(SoQtRenderArea* area, SoCamera* camera)
{
    const SbVec2s size = area->getViewportRegion().getWindowSize();
    const short height = short(std::min<int>(size[1], size[0] * 13 / 12));
    camera->viewAll(area->getSceneGraph(), SbViewportRegion(size[0], height));
}

/// One of SoQt's render areas as nodes of this system expect it.
///
/// Nodes reach the viewer through SoViewerElement, get the cursor that they ask for, one event for a turn of the wheel,
/// and the 3D mouse. A viewer that is navigating keeps cursor and events to itself.
template <class Area> class SceneArea : public Area
{
public:
    template <class... Arguments> explicit SceneArea(Arguments... arguments) : Area(arguments...), _proxy(this)
    {
        this->registerDevice(&_spacemouse);
        if constexpr (std::is_base_of_v<SoQtViewer, Area>) {
            this->addStartCallback(dragStartedCB, &_proxy);
            this->addFinishCallback(dragFinishedCB, &_proxy);
        }
    }

    ~SceneArea() override
    {
        if constexpr (std::is_base_of_v<SoQtViewer, Area>) {
            this->removeStartCallback(dragStartedCB, &_proxy);
            this->removeFinishCallback(dragFinishedCB, &_proxy);
        }
        this->unregisterDevice(&_spacemouse);
        // A dragger that is still held would look for this viewer when it goes. The scene has left the viewer already.
        SoHandleEventAction* const action = this->getSceneManager()->getHandleEventAction();
        if (SoNode* const grabber = action->getGrabber()) {
            const SoMouseButtonEvent release = releaseAt(SbVec2s(0, 0));
            action->setEvent(&release);
            action->apply(grabber);
        }
    }

    /// For an SoCallback node ahead of the scene, with the area as user data.
    static void announceCB(void* area, SoAction* action)
    {
        auto* self = static_cast<SceneArea*>(area);
        SoViewerElement::setViewerProxyCB(&self->_proxy, action);
        SoQtViewerProxy::resetCursorCB(&self->_proxy, action);
        self->_hasTraversed = true;
    }

protected:
    /// In pixels of the screen. On some scaled screens SoQt's getGLSize() can only come close to it.
    SbVec2s frameSize() const { return this->getViewportRegion().getWindowSize(); }

    void sizeChanged(const SbVec2s& size) override
    {
        Area::sizeChanged(size);
        fitToScreenPixels();
    }

    void processEvent(QEvent* event) override
    {
        const Active active(this);
        if (const auto* mouse = dynamic_cast<QMouseEvent*>(event)) {
            _pointer = mouse->localPos();
        }
        if (event->type() == QEvent::Wheel && !isNavigating()) {
            // SoQt would make mouse buttons of it as well.
            _pointer = static_cast<QWheelEvent*>(event)->position();
            _wheel.setWindowSize(frameSize());
            this->processSoEvent(_wheel.translateEvent(event));
            return;
        }
        Area::processEvent(event);
    }

    SbBool processSoEvent(const SoEvent* const event) override
    {
        // SoQt measures it with a rounded scale. The event belongs to the device that has just made it.
        SbVec2s position = toPixels(this->getGLWidget(), _pointer.x(), _pointer.y());
        position[1] = short(frameSize()[1] - position[1] - 1);
        const_cast<SoEvent*>(event)->setPosition(position);
        _hasTraversed = false;
        if (hasGrabberLeft()) {
            this->getSceneManager()->getHandleEventAction()->releaseGrabber();
        }
        sendMissedRelease(event);
        const SbBool isHandled = Area::processSoEvent(event);
        holdGrabber();
        // While a node has grabbed the events, the cursor stays as it was.
        if (_hasTraversed && !isNavigating()) {
            SoQtViewerProxy::evaluateCursorCB(&_proxy, this->getSceneManager()->getHandleEventAction());
        }
        return isHandled;
    }

    /// Nodes that give up a frame because of input ask for another one themselves. Until then the last one stays.
    void redraw() override
    {
        const bool isShown = this->isVisible() && this->hasNormalGLArea() && !this->waitForExpose;
        if (!isShown || !this->isDoubleBuffer() || this->isDrawToFrontBufferEnable()) {
            Area::redraw();
            return;
        }
        this->glLockNormal();
        glDrawBuffer(GL_BACK);
        YTStatus::setAbortIsHandled(true);
        this->actualRedraw();
        YTStatus::setAbortIsHandled(false);
        if (!std::exchange(YTStatus::_wasAborted, false)) {
            shareScreenWait(this->getGLWidget(), _lastWait);
            this->glSwapBuffers();
        }
        this->glUnlockNormal();
    }

    /// The view is to be painted. On the screen that can wait, in a picture by QWidget::grab() it can't. The window may
    /// then be covered, minimised or not shown yet, so the frame is drawn apart from it.
    SbBool glScheduleRedraw() override
    {
        QWidget* const view = this->getGLWidget();
        QPoint origin;
        QPaintDevice* const target = (view->*&PaintedWidget::redirected)(&origin);
        if (!target || target == view) {
            return Area::glScheduleRedraw();
        }
        // SoQt took this for the first frame in the window.
        this->waitForExpose = !view->windowHandle()->isExposed();
        const Active active(this);
        fitToScreenPixels();
        const SbVec2s size = frameSize();
        QOpenGLFramebufferObject frame(
            size[0], size[1], QOpenGLFramebufferObject::CombinedDepthStencil, GL_TEXTURE_2D, GL_RGB8);
        frame.bind();
        const QScopedValueRollback<bool> drawsPicture(YTStatus::_drawsPicture, true);
        // A scene that computes lets the window repaint itself, which Qt would take for a mistake.
        view->setAttribute(Qt::WA_WState_InPaintEvent, false);
        Area::actualRedraw();
        view->setAttribute(Qt::WA_WState_InPaintEvent);
        QImage picture = frame.toImage();
        picture.setDevicePixelRatio(view->devicePixelRatioF());
        // A scene that computes lets the window repaint itself, and then the view's painters don't reach the target.
        QPainter(target).drawImage(-origin, picture);
        return TRUE;
    }

    void actualRedraw() override
    {
        const Active active(this);
        // The window may have gone to another screen.
        fitToScreenPixels();
        Area::actualRedraw();
        // Software OpenGL learns of a window's new size only when a frame is shown, so that frame has the old one.
        if (std::exchange(_drawnSize, frameSize()) != frameSize()) {
            QTimer::singleShot(0, &_lifetime, [this] { this->scheduleRedraw(); });
        }
    }

private:
    /// A node that gets all events may leave the scene before it lets them go. The scene graph would still look for it,
    /// and the node for those above it.
    void holdGrabber()
    {
        SoNode* const grabber = this->getSceneManager()->getHandleEventAction()->getGrabber();
        if (std::exchange(_grabber, grabber) == grabber) {
            return;
        }
        _held.truncate(0);
        if (grabber) {
            SoSearchAction search;
            search.setNode(grabber);
            search.setSearchingAll(TRUE);
            const SbBool areKitsOpen = SoBaseKit::isSearchingChildren();
            SoBaseKit::setSearchingChildren(TRUE);
            search.apply(this->getSceneManager()->getSceneGraph());
            SoBaseKit::setSearchingChildren(areKitsOpen);
            const auto* path = static_cast<const SoFullPath*>(search.getPath());
            for (int i = 0; path && i + 1 < path->getLength(); ++i) {
                _held.append(path->getNode(i));
            }
            _held.append(grabber);
        }
    }

    bool hasGrabberLeft() const
    {
        for (int i = 0; i < _held.getLength(); ++i) {
            if (_held[i]->getRefCount() == 1) {
                return true;
            }
        }
        return false;
    }

    /// The scene misses a release when Esc was pressed meanwhile. A dragger that begins a second time may end the
    /// program.
    void sendMissedRelease(const SoEvent* event)
    {
        const bool isPress = SO_MOUSE_PRESS_EVENT(event, BUTTON1);
        if (!isPress && !SO_MOUSE_RELEASE_EVENT(event, BUTTON1)) {
            return;
        }
        if (std::exchange(_isPressed, isPress && !isNavigating()) && (isPress || isNavigating())) {
            const SoMouseButtonEvent release = releaseAt(event->getPosition());
            this->getSceneManager()->processEvent(&release);
        }
    }

    static SoMouseButtonEvent releaseAt(const SbVec2s& position)
    {
        SoMouseButtonEvent release;
        release.setButton(SoMouseButtonEvent::BUTTON1);
        release.setState(SoButtonEvent::UP);
        release.setPosition(position);
        return release;
    }

    /// On a scaled screen SoQt rounds the scale down, and makes the view larger by it than its window.
    void fitToScreenPixels()
    {
        QWidget* const view = this->getGLWidget();
        if (!view || !view->parentWidget()) {
            return;
        }
        const QSize size = view->parentWidget()->size();
        const SbVec2s pixels = toPixels(view, size.width(), size.height());
        if (pixels != frameSize()) {
            // SoQt multiplies it by the rounded scale, and ignores what equals the former result.
            this->setGLSize(pixels);
            this->setGLSize(pixels / view->devicePixelRatio());
            this->getSceneManager()->setWindowSize(pixels);
            this->getSceneManager()->setSize(pixels);
            this->getSceneManager()->setViewportRegion(SbViewportRegion(pixels));
        }
        view->setGeometry(0, 0, size.width(), size.height());
    }

    static SbVec2s toPixels(const QWidget* view, double x, double y)
    {
        const double scale = view->devicePixelRatioF();
        return SbVec2s(short(std::lround(x * scale)), short(std::lround(y * scale)));
    }

    /// Tells where a widget is being painted.
    struct PaintedWidget : QWidget
    {
        using QWidget::redirected;
    };

    /// Lets YTStatus serve this area while it handles an event or draws.
    class Active
    {
    public:
        explicit Active(SceneArea* area) { YTStatus::setActiveViewer(area, setCursorCB, getMouseCB); }
        ~Active() { YTStatus::setActiveViewer(_outerViewer, _outerCursorCB, _outerMouseCB); }
        Active(const Active&) = delete;
        Active& operator=(const Active&) = delete;

    private:
        void* _outerViewer = YTStatus::_activeViewer;
        YTStatus::CursorCB* _outerCursorCB = YTStatus::_cursorCallback;
        YTStatus::MouseCB* _outerMouseCB = YTStatus::_mouseCallback;
    };

    static void dragStartedCB(void* proxy, SoQtViewer*) { static_cast<SoQtViewerProxy*>(proxy)->setInteracting(true); }

    static void dragFinishedCB(void* proxy, SoQtViewer* viewer)
    {
        static_cast<SoQtViewerProxy*>(proxy)->setInteracting(false);
        // Nodes that draw coarsely during a drag learn in this frame that it is over.
        viewer->scheduleRedraw();
    }

    static void setCursorCB(void* area, void* cursor)
    {
        QWidget* widget = static_cast<SceneArea*>(area)->getGLWidget();
        widget->setCursor(cursor ? *static_cast<QCursor*>(cursor) : QCursor());
    }

    static bool getMouseCB(void* area, SbVec2s& position, SbVec2s& size)
    {
        const QWidget* widget = static_cast<SceneArea*>(area)->getGLWidget();
        const QPoint mouse = widget->mapFromGlobal(QCursor::pos());
        size = toPixels(widget, widget->width(), widget->height());
        position = toPixels(widget, mouse.x(), mouse.y());
        position[1] = short(size[1] - position[1] - 1);
        return widget->rect().contains(mouse);
    }

    bool isNavigating() const
    {
        if constexpr (std::is_base_of_v<SoQtViewer, Area>) {
            return this->isViewing();
        } else {
            return false;
        }
    }

    SoQtViewerProxy _proxy;
    SoQtMouseWheel _wheel;
    SoQtSpacemouse _spacemouse;
    QPointF _pointer;
    bool _hasTraversed = false;
    bool _isPressed = false;
    const SoNode* _grabber = nullptr;
    SoNodeList _held; ///< the grabber and all above it
    SbVec2s _drawnSize{0, 0};
    unsigned _lastWait = 0;
    QObject _lifetime;
};
