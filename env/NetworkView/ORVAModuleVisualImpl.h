#pragma once

#include "ORVAFieldConnector.h"
#include "ORVAGLText.h"
#include "ORVAModuleVisual.h"
#include "ORVANetworkViewExport.h"

#include <QObject>
#include <QRgb>
#include <QSize>
#include <QtPlugin>

#include <memory>
#include <vector>

class ORVAFieldList;
class ORVAGLNetworkView;
class ORVAGLTexture;
class ORVAModule;
class QTimer;

Q_DECLARE_INTERFACE(ORVAModuleVisual, "ORVAModuleVisual")

/// The box of one module with its connectors, and the curves that end in it.
///
/// Its module owns it. Drawing goes to the current ORVAGLCanvas.
class ORVANETWORKVIEW_EXPORT ORVAModuleVisualImpl : public QObject, public ORVAModuleVisual
{
    Q_OBJECT
    Q_INTERFACES(ORVAModuleVisual)

public:
    using Connectors = std::vector<std::unique_ptr<ORVAFieldConnector>>;

    /// Square of the distance, just over 32 units, from which connectors no longer attract a connection.
    static constexpr int attraction = 1025;
    static constexpr float HALO_RED = 1.0F;
    static constexpr float HALO_GREEN = 1.0F;
    static constexpr float HALO_BLUE = 1.0F;
    static constexpr float HALO_ALPHA = 0.75F;

    explicit ORVAModuleVisualImpl(ORVAModule* module);
    ~ORVAModuleVisualImpl() override;

    /// From then on each module gets its visual when one is asked for.
    static void init();
    static ORVAModuleVisual* createVisualCB(void* userData, ORVAModule* module);
    /// Null without a field, and for one that no module owns.
    static ORVAModule* moduleOf(const ORVAField* field);
    /// The pin of a field on its module's box, or null.
    static ORVAFieldConnector* connectorOf(const ORVAField* field);

    void drawGL(ORVAGLNetworkView* view) override;
    void drawOverlayGL(ORVAGLNetworkView* view) override;
    void updateLayout() override;
    void snapToGrid() override;
    void setInputConnectorState(int index, bool visible) override;
    void insertInputConnector(int index, ORVAField* field) override;
    void removeInputConnector(int index) override;
    void clearConnectorHighlights() override;
    bool handleOverlayEvent(ORVAGLNetworkView* view, QEvent* event, const QPoint& position) override;
    bool
    connectorDetailsHandleEvent(bool inputs, ORVAGLNetworkView* view, QEvent* event, const QPoint& position) override;
    void drawConnectorDetails(ORVAGLNetworkView* view, bool inputs) override;
    void drawConnectorDetails(ORVAGLNetworkView* view) override;
    void layoutConnectorDetails(bool inputs, float zoom) override;
    void layoutConnectorDetails(float zoom) override;
    void drawConnections(ORVAGLNetworkView* view) override;
    void drawInputConnections(ORVAGLNetworkView* view) override;
    void drawOutputConnections(ORVAGLNetworkView* view) override;
    void drawParameterConnections(ORVAGLNetworkView* view) override;
    ORVAFieldConnector* getOutputConnectorForField(ORVAField* field) override;
    ORVAFieldConnector* getHitConnector(const QPoint& position) override;
    ORVAFieldConnector*
    getNearestConnectorForConnector(const QPoint& position, ORVAFieldConnector* source, float& distance) override;
    void createConnectors() override;
    void setMultiInputs() override;
    void setHaloColor(float red, float green, float blue, float alpha) override;
    void haloColor(float& red, float& green, float& blue, float& alpha) override;
    void haloColor(float& red, float& green, float& blue) override;

    QRgb getBackgroundColor() const { return _backgroundColor; }
    /// From the module's definition, else the one for its kind.
    QString getBackgroundImageName() const;
    /// Where drawGL and drawConnections draw.
    QRect boxArea() const;
    QRect connectionsArea() const;
    /// One of the connections into this module comes from a selected one.
    bool hasSelectedSource() const;

    /// Text in screen pixels at a world point. It follows the zoom, but is drawn no smaller than 9 pixels where the
    /// minimum is enforced, else not at all.
    static void drawCenteredText(
        const QPoint& position, float size, const QString& text, const float* color, ORVAGLNetworkView* view,
        bool enforceMinimum, ORVAGLText::AlignXMode mode);
    /// The world units that such a text covers.
    static QSize drawnTextSize(float size, const QString& text, float zoom);

private slots:
    void stopIndicatingDevelopmentState();
    void fadeoutModuleDevelopmentState();

private:
    static void createConnectors(const ORVAFieldList& fields, Connectors& connectors);
    static QSize getTotalConnectorsSize(const Connectors& connectors);
    void layoutConnectors(bool inputs, const QSize& total, const Connectors& connectors);
    void drawConnectors(const Connectors& connectors);
    ORVAFieldConnector* getHitConnector(const QPoint& position, const Connectors& connectors) const;
    /// Where a centred line of white text needs something darker than the view's background; empty when it isn't drawn.
    static QRectF textGround(const QPoint& center, float size, const QString& line, float zoom);
    void drawTitle(ORVAGLNetworkView* view, QRgb boxColor);
    void drawBackgroundImage();
    void drawDevelopmentState();
    ORVAGLTexture* statusBadge();
    void redraw();

    /// Of a connection from that module into this one.
    QRect connectionArea(const ORVAFieldConnector* input, ORVAModule* source) const;
    /// The fields of the enclosing macro module that the output feeds, each after a blank.
    QString externalNames(ORVAField* output) const;
    static void setFieldConnectionColor(const ORVAField* field);
    void drawInputConnection(
        const ORVAFieldConnector* input, ORVAField* source, ORVAModule* sourceModule, ORVAGLNetworkView* view,
        int& counter);
    void drawParameterConnection(ORVAField* field);
    void
    drawMacroInOut(const ORVAFieldConnector* connector, const QString& text, ORVAGLNetworkView* view, int& counter);
    static void drawTriangleAt(const QPoint& tip, bool pointsRight);

    QString _developmentStatus;
    bool _developmentStateStopped = false;
    ORVAGLTexture* _statusBadge = nullptr;
    ORVAGLTexture* _backgroundImage = nullptr;
    bool _backgroundLookedUp = false;
    Connectors _inputs;
    Connectors _outputs;
    ORVAModule* _module;
    float _haloColor[4] = {HALO_RED, HALO_GREEN, HALO_BLUE, HALO_ALPHA};
    QRgb _backgroundColor;
    /// Ends the badge's display, then fades it out.
    std::unique_ptr<QTimer> _fadeTimer;
    float _fadeAlpha = 1;
    bool _badgeLookedUp = false;
};
