#pragma once

#include "sceneBridgeGUI.h"

#include <Inventor/nodes/SoSeparator.h>

#include <memory>

/// A scene that can be looked at: the node makes the viewer for a panel.
///
/// This base makes none. Derived nodes keep what belongs to their viewer in an OwnedObject, which goes with the node.
class SCENEBRIDGEGUI_EXPORT SoViewerNode : public SoSeparator
{
    using inherited = SoSeparator;
    SO_NODE_HEADER(SoViewerNode);

public:
    struct SCENEBRIDGEGUI_EXPORT OwnedObject
    {
        virtual ~OwnedObject();
    };

    static void initClass();
    SoViewerNode();

    /// `parent` is a QWidget. The result is null when there is no viewer.
    virtual void* createViewer(void* parent, SoNode* scene);
    virtual void deleteViewer(void* viewer);
    virtual void* getCurrentViewer();
    virtual void syncFromViewerNode(SoViewerNode* other);

    void setKeyPressedCB(InvViewerEventCB* callback, void* userData);
    void setHandleEventCB(InvViewerEventCB* callback, void* userData);
    void setGenerateMovieCB(InvGenerateMovieCB* callback, void* userData);

    /// Offer a QEvent to the panel; true when it was consumed.
    bool keyPressedNotify(void* event);
    bool handleEventNotify(void* event);
    void generateMovie(const char* prefix, const char* suffix, int count, float rate, const char* file);

protected:
    ~SoViewerNode() override;

    void* _viewer = nullptr;
    std::unique_ptr<OwnedObject> _ownedObject;

private:
    template <class Callback> struct Registration
    {
        Callback* callback = nullptr;
        void* userData = nullptr;
    };

    bool notify(const Registration<InvViewerEventCB>& registration, void* event);

    Registration<InvViewerEventCB> _keyPressed;
    Registration<InvViewerEventCB> _handleEvent;
    Registration<InvGenerateMovieCB> _generateMovie;
};
