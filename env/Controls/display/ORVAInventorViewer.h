#pragma once

#include "ORVAControlsExport.h"

#include <QFrame>

class ORVAInventorViewerDummy;
class ORVASecureTimer;
class ORVASoNodeField;

/// A frame with an interactive viewer for the scene of a field.
///
/// A viewer node makes and owns the viewer: the field's own node when it is one, else a new one around it. The frame
/// keeps the viewer node alive.
class ORVACONTROLS_EXPORT ORVAInventorViewer : public QFrame
{
    Q_OBJECT
public:
    /// `event` is a QEvent; non-zero when the caller consumed it.
    using HandleEventCB = int(void* userData, void* viewerNode, void* event);
    using MovieCB = void(
        void* userData, void* viewerNode, const char* prefix, const char* suffix, int count, float rate,
        const char* file);

    explicit ORVAInventorViewer(QWidget* parent, const QString& name = QString(), Qt::WindowFlags flags = {});
    ~ORVAInventorViewer() override;

    void setHandleEventCB(HandleEventCB* callback, void* userData);
    void setMovieCB(MovieCB* callback, void* userData);
    void setSizeHint(const QSize& size);
    QSize sizeHint() const override;
    /// The viewer then appears one turn of the event loop after the frame.
    void showDelayed(bool on) { _showDelayed = on; }

public slots:
    /// `clone` shows a copy of the field's viewer node, with a camera of its own. `type` names the viewer's module.
    void createViewer(ORVASoNodeField* field, bool clone, const QString& type);
    void createViewer(ORVASoNodeField* field, bool clone);
    void createViewer(ORVASoNodeField* field);
    /// Fields of the viewer node as "name value name value".
    void setFieldValues(const QString& values);
    /// For a panel that brings a menu of its own.
    void disableMenu();
    void delayedShow();
    void hideViewer();
    virtual void showViewer();

protected:
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void* createViewerNodeForType(const QString& type);
    void* cloneViewerNode(void* node);
    void releaseViewer();

    HandleEventCB* _handleEventCB = nullptr;
    void* _handleEventData = nullptr;
    MovieCB* _movieCB = nullptr;
    void* _movieData = nullptr;
    void* _viewerNode = nullptr;
    void* _viewer = nullptr;
    ORVAInventorViewerDummy* _container;
    bool _showPending = false;
    bool _showDelayed = false;
    ORVASecureTimer* _timer;
};
