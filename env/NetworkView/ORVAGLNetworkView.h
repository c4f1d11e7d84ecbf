#pragma once

#include "ORVAGLNetworkViewNavigator.h"
#include "ORVANetworkIndex.h"
#include "ORVANetworkViewExport.h"
#include "ORVASharedGLWidget.h"

#include <QBasicTimer>
#include <QPoint>
#include <QPointer>
#include <QPointF>
#include <QRect>
#include <QSet>

#include <memory>

class ORVAField;
class ORVAFieldConnector;
class ORVAGLCanvas;
class ORVAGLNetworkViewTip;
class ORVAModule;
class ORVANetwork;

/// One network, drawn and edited with the mouse.
///
/// World coordinates are the units of module frames; view coordinates are pixels from the widget's top left corner. The
/// zoom is pixels per world unit, the origin the world point in that corner. Public slots and signals are the script
/// interface; their order is part of it.
class ORVANETWORKVIEW_EXPORT ORVAGLNetworkView : public ORVASharedGLWidget
{
    Q_OBJECT

public:
    explicit ORVAGLNetworkView(QWidget* parent);
    ~ORVAGLNetworkView() override;

    /// A cubic curve on the current canvas, in its colour and line width: start, two control points, end.
    static void drawBezierCurve(const QPointF points[4]);

    /// While painting: what lies there is to be drawn now. Dragged modules and their connections are drawn apart from
    /// the rest and above it, so that the picture of the rest can be kept.
    bool wants(const QRect& area, bool belongsToSelection) const;

    /// False without a module there. The rectangle is in screen coordinates.
    bool getToolTip(const QPoint& position, QRect& rect, QString& text);
    ORVAFieldConnector* getHitConnector(const QPoint& worldPoint) const;
    /// The union of the modules' frames, without a visit to each of them.
    QRect modulesRect() const;
    /// These change the origin without a repaint.
    void scrollToCursor(const QPoint& position);
    void scrollToMakePointVisible(const QPoint& worldPoint);

signals:
    /// Before each frame.
    void needsScrollBarUpdate();
    void showNetworkContextMenuRequest();

public slots:
    /// These return null when the network cannot create the module. The new module is selected alone.
    ORVAModule* addModuleAtCenter(const QString& name);
    ORVAModule* addModuleAtPoint(const QString& name, const QPoint& p, bool topleft = false);
    /// The view doesn't own the network.
    void setNetwork(ORVANetwork* network);
    ORVANetwork* network() const;
    /// The world point in the middle stays where it is.
    void zoomToCenter(float newzoom);
    /// A zoom factor of 0 keeps the present one.
    void centerViewAtModule(const ORVAModule& module, bool animated = true, float zoomFactor = 0);
    void setZoomFactor(float zoom);
    float zoomFactor() const { return _zoom; }
    void setOrigin(float x, float y);
    float originX() const { return _originX; }
    float originY() const { return _originY; }
    void updateView();
    QPoint mapWorldToView(const QPoint& p) const;
    QPointF mapViewToWorldF(const QPoint& p) const;
    /// Both coordinates are cut towards zero.
    QPoint mapViewToWorld(const QPoint& p) const;
    /// What showAll or showSelection would set; unchanged for an empty network.
    void getTranslationAndZoomToShowModules(QPointF& origin, float& zoom, bool selectionOnly = false) const;
    void zoomIn();
    void zoomOut();
    void zoom100Percent();
    void showAll();
    void showSelection();
    void showAllWithTimer();
    void showSelectionWithTimer();
    QSize sizeHint() const override;
    /// The pasted modules lie in the middle of the view.
    void pasteSelection();
    // For scripts, which hold modules by pointer.
    void centerViewAtModule(ORVAModule* module, bool animated = true, float zoomFactor = 0);

protected:
    bool event(QEvent* event) override;
    void timerEvent(QTimerEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void paintGL() override;
    void glDraw() override;

    /// Repaints before it returns.
    void updateNow();
    void showAll(bool selectionOnly, bool animated);

private:
    friend class ORVAGLNetworkViewNavigatorZoom;

    enum class Mode { MovingModules, RubberBand, Connecting, Idle };

    struct Position
    {
        float zoom;
        float x;
        float y;
    };

    /// Needs a network.
    ORVANetworkIndex& index() const;
    /// False for a module that was removed, though an undo step may keep it alive.
    bool shows(const ORVAModule* module) const;
    /// Connectors are made anew when a module's fields change, so the view keeps fields. Null when it is gone.
    ORVAFieldConnector* connectorOf(const ORVAField* field) const;
    /// Sets the flag and returns the area that looks different then.
    QRect highlight(const ORVAField* field, bool flag);
    void clearConnectorHighlights();

    /// Repaints at once, when nothing has changed but zoom, origin, overlays and what lies in this part of the world.
    void updateNow(const QRect& changed);

    bool isDraggingModules() const { return _mode == Mode::MovingModules && !_notMoved; }
    void dragModules(const QPoint& way);
    /// Takes the module itself to whatever accepts objects, like a control of a panel.
    void dragOut(ORVAModule* module);

    void drawItems(const std::vector<const ORVANetworkIndex::Item*>& items);
    void drawNetwork();
    void drawOverlay();
    void drawSelection();
    void drawLogo() {}

    void pressLeft(const QPoint& position, const QPoint& worldPoint, bool shift);
    void dragLeft(const QPoint& position, const QPoint& worldPoint, Qt::KeyboardModifiers modifiers);
    void dragConnection(const QPoint& worldPoint);
    void hover(const QPoint& worldPoint);
    void finishConnection();
    /// Ends the drag of a connection whose start or end has been deleted. True when it has.
    bool endBrokenConnection();
    void pan(const QPoint& position);
    void autoScroll();
    /// Stretches the rubber band to that corner and returns the area that looks different then.
    QRect updateSelection(const QPoint& corner);
    void moveSelection(int x, int y);
    ORVAFieldConnector* getNearestConnectorForConnector(const QPoint& worldPoint, ORVAFieldConnector* source);

    QPoint viewCenter() const;
    /// As one undo step. Images get modules that load them, the first one that on which it was dropped, if it can.
    void openFiles(const QStringList& files, QPoint worldPoint, QPointer<ORVAModule> target);
    /// Uses up the target or the place. False when no module is known to load files with that extension.
    bool addFileFormatLoaderModule(
        const QString& file, const QString& extension, QPoint& worldPoint, QPointer<ORVAModule>& target);

    Position fittingPosition(const QRect& modules) const;
    QRect modulesToShow(bool selectionOnly) const;
    static float zoomInterpolate(float start, float end, float t);
    void animateShowAll();
    static float usableZoom(float zoom);

    QPointer<ORVANetwork> _network;
    std::unique_ptr<ORVAGLCanvas> _canvas;
    mutable ORVANetworkIndex _index;
    /// Null when anything may have changed.
    const QRect* _changed = nullptr;
    float _zoom = 1;
    float _originX = 0;
    float _originY = 0;

    Mode _mode = Mode::Idle;
    bool _leftButton = false;
    bool _panning = false;
    /// The left button was pressed and the mouse has not moved far enough to mean a drag.
    bool _notMoved = false;
    /// The module that was pressed with Shift.
    QPointer<ORVAModule> _toggledModule;
    QPoint _pressPosition;
    QPoint _lastPosition;
    QPoint _lastWorldPosition;
    QPoint _bandStart;
    QPoint _bandEnd;
    /// The names of the modules that a Shift rubber band adds to.
    std::unique_ptr<QSet<QString>> _selectedBefore;
    /// Of the connector under the mouse, or of the one that a connection is dragged from.
    QPointer<ORVAField> _sourceField;
    QPointer<ORVAField> _targetField;
    /// Tells a drag that is away from all connectors from one whose target has been deleted.
    bool _hasTarget = false;
    QPoint _lineStart;
    QPoint _lineEnd;
    /// The module whose details took a press, and where.
    QPointer<ORVAModule> _eventModule;
    QPoint _eventPoint;
    QBasicTimer _autoScrollTimer;

    QBasicTimer _showAllTimer;
    float _showAllProgress = 0;
    Position _showAllStart = {};
    Position _showAllTarget = {};

    QPoint _lastCenter;
    int _centerRepeats = 0;

    ORVAGLNetworkViewTip* _tip;
    ORVAGLNetworkViewNavigator _navigator;
};
