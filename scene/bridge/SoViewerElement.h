#pragma once

#include "sceneBridgeExport.h"

#include <Inventor/elements/SoSubElement.h>

class SoAction;
class SoViewerProxy;

/// Tells nodes during event handling and rendering which viewer they are seen in.
///
/// The proxy belongs to the viewer. Reading it does not make render caches depend on it.
class SCENEBRIDGE_EXPORT SoViewerElement : public SoElement
{
    using inherited = SoElement;
    SO_ELEMENT_HEADER(SoViewerElement);

public:
    static void initClass();

    static void set(SoState* state, SoViewerProxy* proxy);
    /// Null when nobody set one.
    static SoViewerProxy* get(SoState* state);
    /// Asks the viewer for a cursor; does nothing without viewer.
    static void setCursor(SoState* state, int shape);
    /// For an SoCallback node ahead of the scene, with the proxy as user data.
    static void setViewerProxyCB(void* proxy, SoAction* action);

    void init(SoState* state) override;
    void push(SoState* state) override;
    SbBool matches(const SoElement* element) const override;
    SoElement* copyMatchInfo() const override;

protected:
    ~SoViewerElement() override;

private:
    SoViewerProxy* _proxy = nullptr;
};
