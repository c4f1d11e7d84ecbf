#include "SoQtViewerNode.h"

#include "closeViewerContext.h"

#include <QEvent>
#include <QLayout>
#include <QWidget>

#include <Inventor/actions/SoGetBoundingBoxAction.h>
#include <Inventor/actions/SoSearchAction.h>
#include <Inventor/lists/SoFieldList.h>
#include <Inventor/nodekits/SoBaseKit.h>
#include <Inventor/nodes/SoCallback.h>
#include <Inventor/nodes/SoCamera.h>
#include <Inventor/Qt/SoQtRenderArea.h>
#include <Inventor/sensors/SoNodeSensor.h>
#include <Inventor/sensors/SoOneShotSensor.h>
#include <Inventor/SoFullPath.h>
#include <Inventor/VRMLnodes/SoVRMLViewpoint.h>

namespace {

/// What a panel may want to know of. The viewer's own painting is none of its business.
bool isPanelEvent(QEvent::Type type)
{
    switch (type) {
    case QEvent::ContextMenu:
    case QEvent::FocusIn:
    case QEvent::FocusOut:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseMove:
    case QEvent::Wheel:
        return true;
    default:
        return false;
    }
}

} // namespace

/// The viewer with what exists as long as it does.
class SoQtViewerNode::Viewer : public QObject, public SoViewerNode::OwnedObject
{
public:
    Viewer(SoQtViewerNode& node, QWidget* parent, SoNode* scene)
        : _node(node), _sensor(nodeChangedCB, this), _structureSensor(structureChangedCB, this),
          _firstFrameSensor(firstFrameCB, this), _root(new SoSeparator)
    {
        Announcement announcement;
        _area.reset(node.makeArea(parent, announcement));
        if (QLayout* layout = parent ? parent->layout() : nullptr) {
            layout->addWidget(_area->getWidget());
        }

        _root->ref();
        // The announcement says something new in every traversal.
        _root->renderCaching = SoSeparator::OFF;
        auto* callback = new SoCallback;
        callback->setCallback(announcement.callback, announcement.userData);
        _root->addChild(callback);
        _root->addChild(node.getNumChildren() == 0 && scene ? scene : &node);

        SoFieldList fields;
        node.getFields(fields);
        for (int i = 0; i < fields.getLength(); ++i) {
            node.applyField(_area.get(), fields[i]);
        }
        showScene();
        // Tells what changed only when it is not delayed.
        _sensor.setPriority(0);
        _structureSensor.setPriority(_aheadOfSoQt);
        _sensor.attach(_root);
        _firstFrameSensor.setPriority(SoSceneManager::getDefaultRedrawPriority() - 1);
        _area->getGLWidget()->installEventFilter(this);
        // The area's own show would open the panel's window.
        _area->getWidget()->show();
    }

    ~Viewer() override
    {
        _sensor.detach();
        _area->getGLWidget()->removeEventFilter(this);
        _area->setSceneGraph(nullptr);
        closeViewerContext(_area->getGLWidget());
        _area.reset();
        _root->unref();
    }

    SoQtRenderArea* area() const { return _area.get(); }

    /// Of the whole scene, or taken over from another viewer.
    bool hasView() const { return _hasView; }
    void keepView()
    {
        _hasView = true;
        _firstFrameSensor.unschedule();
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() == QEvent::Resize) {
            // A busy X server may report an old size late, and a picture would show only that part of the view.
            auto* const view = static_cast<QWidget*>(watched);
            view->resize(view->parentWidget()->size());
        }
        if (!_hasView && (event->type() == QEvent::Show || event->type() == QEvent::Paint)) {
            // A picture of the panel may be taken before the first frame.
            _hasView = event->type() == QEvent::Paint;
            _firstFrameSensor.schedule();
        }
        if (!isPanelEvent(event->type())) {
            return false;
        }
        return (event->type() == QEvent::KeyPress && _node.keyPressedNotify(event)) || _node.handleEventNotify(event);
    }

private:
    static constexpr int _aheadOfSoQt = 99;

    static void nodeChangedCB(void* self, SoSensor*) { static_cast<Viewer*>(self)->nodeChanged(); }
    static void structureChangedCB(void* self, SoSensor*) { static_cast<Viewer*>(self)->followScene(); }
    static void firstFrameCB(void* self, SoSensor*) { static_cast<Viewer*>(self)->prepareFirstFrame(); }

    void nodeChanged()
    {
        if (_sensor.getTriggerNode() == &_node && _sensor.getTriggerField()) {
            _node.applyField(_area.get(), _sensor.getTriggerField());
        } else if (_viewed.isEmpty() || _sensor.getTriggerOperationType() != SoNotRec::UNSPECIFIED) {
            // A shape may come about by a field alone, as when an image arrives.
            _structureSensor.schedule();
        }
    }

    void showScene()
    {
        _sceneCamera = findCamera(_root);
        SoSearchAction search;
        search.setType(SoVRMLViewpoint::getClassTypeId());
        search.setInterest(SoSearchAction::ALL);
        search.apply(_root);
        _viewpoints = search.getPaths();
        _viewed = bounds();
        _node.showScene(_area.get(), _root);
    }

    /// A scene is often built while one looks at it: its first object should be seen, its camera should be used.
    void followScene()
    {
        if (findCamera(_root) != _sceneCamera || hasViewpointLeft()) {
            showScene();
        } else if (_viewed.isEmpty()) {
            viewWholeScene();
        }
    }

    void viewWholeScene()
    {
        const SbBox3f all = bounds();
        if (all.isEmpty() || all == _viewed) {
            return;
        }
        _viewed = all;
        if (!_sceneCamera) {
            _node.viewAll(_area.get());
        }
    }

    /// Since the viewer was made, shapes that waited for an image have come, and texts know the size of the view.
    void prepareFirstFrame()
    {
        if (_viewpoints.getLength() == 0 && !isSceneCamera(_node.getCamera(_area.get()))) {
            viewWholeScene();
        }
    }

    /// SoQt looks through a camera in a kit, too.
    bool isSceneCamera(SoCamera* camera) const
    {
        SoSearchAction search;
        search.setNode(camera);
        const SbBool areKitsOpen = SoBaseKit::isSearchingChildren();
        SoBaseKit::setSearchingChildren(TRUE);
        search.apply(_root);
        SoBaseKit::setSearchingChildren(areKitsOpen);
        return search.getPath();
    }

    /// SoQt would go on to look through it, and take the node above for it.
    bool hasViewpointLeft() const
    {
        for (int i = 0; i < _viewpoints.getLength(); ++i) {
            const auto* path = static_cast<const SoFullPath*>(_viewpoints[i]);
            if (!path->getTail()->isOfType(SoVRMLViewpoint::getClassTypeId())) {
                return true;
            }
        }
        return false;
    }

    SbBox3f bounds() const
    {
        SoGetBoundingBoxAction box(_area->getViewportRegion());
        box.apply(_root);
        return box.getBoundingBox();
    }

    SoQtViewerNode& _node;
    SoNodeSensor _sensor;
    SoOneShotSensor _structureSensor; ///< Fires once for many changes, before the next frame.
    SoOneShotSensor _firstFrameSensor;
    SoSeparator* _root;
    std::unique_ptr<SoQtRenderArea> _area;
    SoCamera* _sceneCamera = nullptr;
    bool _hasView = false;
    SoPathList _viewpoints; ///< Cameras of VRML scenes. A path ends above a node that leaves.
    SbBox3f _viewed;        ///< The bounds of what the viewer has looked at as a whole.
};

SO_NODE_ABSTRACT_SOURCE(SoQtViewerNode);

void SoQtViewerNode::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_NODE_INIT_ABSTRACT_CLASS(SoQtViewerNode, SoViewerNode, "SoViewerNode");
    }
}

SoQtViewerNode::SoQtViewerNode()
{
    SO_NODE_CONSTRUCTOR(SoQtViewerNode);
    SO_NODE_ADD_FIELD(background, (0, 0, 0));
}

SoQtViewerNode::~SoQtViewerNode()
{
    if (_cameraToTakeOver) {
        _cameraToTakeOver->unref();
    }
}

SoCamera* SoQtViewerNode::findCamera(SoNode* scene)
{
    SoSearchAction search;
    search.setType(SoCamera::getClassTypeId());
    search.setInterest(SoSearchAction::FIRST);
    search.apply(scene);
    return search.getPath() ? static_cast<SoCamera*>(search.getPath()->getTail()) : nullptr;
}

SoQtViewerNode::Viewer* SoQtViewerNode::viewer() const
{
    return static_cast<Viewer*>(_ownedObject.get());
}

void* SoQtViewerNode::createViewer(void* parent, SoNode* scene)
{
    if (!_viewer) {
        _ownedObject = std::make_unique<Viewer>(*this, static_cast<QWidget*>(parent), scene);
        _viewer = viewer()->area();
        SoCamera* camera = getCamera(viewer()->area());
        if (_cameraToTakeOver && camera && camera->getTypeId() == _cameraToTakeOver->getTypeId()) {
            camera->copyFieldValues(_cameraToTakeOver);
            viewer()->keepView();
        }
    }
    return _viewer;
}

void SoQtViewerNode::deleteViewer(void* viewer)
{
    if (viewer && viewer == _viewer) {
        _viewer = nullptr;
        _ownedObject.reset();
    }
}

void SoQtViewerNode::syncFromViewerNode(SoViewerNode* other)
{
    if (!other->isOfType(getClassTypeId()) || !other->getCurrentViewer()) {
        return;
    }
    auto* otherNode = static_cast<SoQtViewerNode*>(other);
    SoCamera* camera = otherNode->getCamera(otherNode->viewer()->area());
    if (!camera || !otherNode->viewer()->hasView()) {
        return;
    }
    if (_cameraToTakeOver) {
        _cameraToTakeOver->unref();
    }
    _cameraToTakeOver = static_cast<SoCamera*>(camera->copy());
    _cameraToTakeOver->ref();
}

void SoQtViewerNode::applyField(SoQtRenderArea* area, const SoField* field)
{
    if (field == &background) {
        area->setBackgroundColor(background.getValue());
    }
}
