#pragma once

class ORVAField;
class ORVAFieldConnector;
class ORVAGLNetworkView;
class QEvent;
class QPoint;

/// The drawing of one module in the network view.
///
/// The network view supplies it through ORVAModule::setModuleCreateVisualCB; the module owns it. Points are in the
/// network's world units, like ORVAModule::frame.
class ORVAModuleVisual
{
public:
    virtual ~ORVAModuleVisual() = default;

    virtual void drawGL(ORVAGLNetworkView* view) = 0;
    virtual void drawOverlayGL(ORVAGLNetworkView* view) = 0;
    virtual void updateLayout() = 0;
    virtual void snapToGrid() = 0;
    virtual void setInputConnectorState(int index, bool visible) = 0;
    virtual void insertInputConnector(int index, ORVAField* field) = 0;
    virtual void removeInputConnector(int index) = 0;
    virtual void clearConnectorHighlights() = 0;
    virtual bool handleOverlayEvent(ORVAGLNetworkView* view, QEvent* event, const QPoint& position) = 0;
    virtual bool
    connectorDetailsHandleEvent(bool inputs, ORVAGLNetworkView* view, QEvent* event, const QPoint& position) = 0;
    virtual void drawConnectorDetails(ORVAGLNetworkView* view, bool inputs) = 0;
    virtual void drawConnectorDetails(ORVAGLNetworkView* view) = 0;
    virtual void layoutConnectorDetails(bool inputs, float zoom) = 0;
    virtual void layoutConnectorDetails(float zoom) = 0;
    virtual void drawConnections(ORVAGLNetworkView* view) = 0;
    virtual void drawInputConnections(ORVAGLNetworkView* view) = 0;
    virtual void drawOutputConnections(ORVAGLNetworkView* view) = 0;
    virtual void drawParameterConnections(ORVAGLNetworkView* view) = 0;
    virtual ORVAFieldConnector* getOutputConnectorForField(ORVAField* field) = 0;
    virtual ORVAFieldConnector* getHitConnector(const QPoint& position) = 0;
    virtual ORVAFieldConnector*
    getNearestConnectorForConnector(const QPoint& position, ORVAFieldConnector* source, float& distance) = 0;
    virtual void createConnectors() = 0;
    virtual void setMultiInputs() = 0;
    virtual void setHaloColor(float red, float green, float blue, float alpha) = 0;
    virtual void haloColor(float& red, float& green, float& blue, float& alpha) = 0;
    virtual void haloColor(float& red, float& green, float& blue) = 0;
};
