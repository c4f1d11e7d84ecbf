#include "SoViewerNode.h"

SO_NODE_SOURCE(SoViewerNode);

SoViewerNode::OwnedObject::~OwnedObject() = default;

void SoViewerNode::initClass()
{
    if (classTypeId == SoType::badType()) {
        SO_NODE_INIT_CLASS(SoViewerNode, SoSeparator, "Separator");
    }
}

SoViewerNode::SoViewerNode()
{
    SO_NODE_CONSTRUCTOR(SoViewerNode);
}

SoViewerNode::~SoViewerNode() = default;

void* SoViewerNode::createViewer(void*, SoNode*)
{
    return nullptr;
}

void SoViewerNode::deleteViewer(void*) {}

void* SoViewerNode::getCurrentViewer()
{
    return _viewer;
}

void SoViewerNode::syncFromViewerNode(SoViewerNode*) {}

void SoViewerNode::setKeyPressedCB(InvViewerEventCB* function, void* userData)
{
    _keyPressed = {function, userData};
}

void SoViewerNode::setHandleEventCB(InvViewerEventCB* function, void* userData)
{
    _handleEvent = {function, userData};
}

void SoViewerNode::setGenerateMovieCB(InvGenerateMovieCB* function, void* userData)
{
    _generateMovie = {function, userData};
}

bool SoViewerNode::notify(const Registration<InvViewerEventCB>& registration, void* event)
{
    return registration.callback && registration.callback(registration.userData, this, event) != 0;
}

bool SoViewerNode::keyPressedNotify(void* event)
{
    return notify(_keyPressed, event);
}

bool SoViewerNode::handleEventNotify(void* event)
{
    return notify(_handleEvent, event);
}

void SoViewerNode::generateMovie(const char* prefix, const char* suffix, int count, float rate, const char* file)
{
    if (_generateMovie.callback) {
        _generateMovie.callback(_generateMovie.userData, this, prefix, suffix, count, rate, file);
    }
}
