#pragma once

#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"

class ORVAInventorViewer;
class QMenu;

/// The tag "Viewer": an interactive viewer for the scene of a field.
///
/// The viewer's input events come here first: for the pop-up menu, the screenshot key, a script's event filter and
/// dragging the window.
class ORVACONTROLS_EXPORT ORVAInventorViewerControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVAInventorViewerControl();

    void setup(QWidget* parent) override;
    /// Without the frame around the viewer.
    bool createScreenshot(const QString& filename) override;

public slots:
    void setSizeHint(const QSize& size) override;
    /// Its eventFilter() gets the viewer's mouse moves and keys. Not owned.
    void setEventFilter(QObject* o);
    void clearEventFilter();

private:
    static int handleViewerEventCB(void* control, void* viewerNode, void* event);
    static void handleMovieCB(
        void* control, void* viewerNode, const char* prefix, const char* suffix, int count, float rate,
        const char* file);
    void followReload();
    void createViewer();
    void applyViewerTags();
    bool handleViewerEvent(QEvent* event);
    /// The viewer has recorded the frames PREFIX*SUFFIX. Without a file, the movie goes to the screenshot gallery.
    void handleMovie(const char* prefix, const char* suffix, int count, float rate, const char* file);

    ORVAInventorViewer* _viewer = nullptr;
    const void* _scene = nullptr;
    QMenu* _popupMenu = nullptr;
    bool _border = false;
    QPointer<QObject> _eventFilter;
};
