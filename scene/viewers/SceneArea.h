#pragma once

#include "SoQtMouseWheel.h"
#include "SoQtSpacemouse.h"
#include "SoQtViewerProxy.h"
#include "SoViewerElement.h"
#include "YTStatus.h"

#include <QCursor>
#include <QEvent>
#include <QTimer>
#include <QWidget>
#include <utility>

#include <Inventor/actions/SoHandleEventAction.h>
#include <Inventor/Qt/viewers/SoQtViewer.h>
#include <Inventor/SoSceneManager.h>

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
    void processEvent(QEvent* event) override
    {
        const Active active(this);
        if (event->type() == QEvent::Wheel && !isNavigating()) {
            // SoQt would make mouse buttons of it as well.
            _wheel.setWindowSize(this->getGLSize());
            this->processSoEvent(_wheel.translateEvent(event));
            return;
        }
        Area::processEvent(event);
    }

    SbBool processSoEvent(const SoEvent* const event) override
    {
        _hasTraversed = false;
        const SbBool isHandled = Area::processSoEvent(event);
        // While a node has grabbed the events, the cursor stays as it was.
        if (_hasTraversed && !isNavigating()) {
            SoQtViewerProxy::evaluateCursorCB(&_proxy, this->getSceneManager()->getHandleEventAction());
        }
        return isHandled;
    }

    void actualRedraw() override
    {
        const Active active(this);
        Area::actualRedraw();
        // Software OpenGL learns of a window's new size only when a frame is shown, so that frame has the old one.
        if (std::exchange(_drawnSize, this->getGLSize()) != this->getGLSize()) {
            QTimer::singleShot(0, &_lifetime, [this] { this->scheduleRedraw(); });
        }
    }

private:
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
        position.setValue(short(mouse.x()), short(widget->height() - mouse.y() - 1));
        size.setValue(short(widget->width()), short(widget->height()));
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
    bool _hasTraversed = false;
    SbVec2s _drawnSize{0, 0};
    QObject _lifetime;
};
