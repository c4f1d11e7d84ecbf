#pragma once

#include "ORVAFieldObserver.h"
#include "ORVASmallQObject.h"

#include <QPoint>
#include <QPointer>
#include <QRect>
#include <QSize>
#include <QString>

#include <memory>

class ORVAField;
class ORVAGLNetworkView;
class ORVAGLTexture;
class ORVAModule;
class QEvent;

/// What is shown beside a connector when the view is close enough: the field's tool tip and a slice of its image.
///
/// The slice is fetched between two paints, never inside one.
class ORVAConnectorDetail : public ORVASmallQObject
{
    Q_OBJECT

public:
    ORVAConnectorDetail(ORVAField* field, ORVAModule* owner);

    /// In world units, from the centre of the module's frame.
    void setRect(const QRect& rect) { _rect = rect; }
    QSize thumbnailSize() const;
    QString detailText(float zoom) const;
    QSize layoutSize(float zoom) const;
    void draw(ORVAGLNetworkView* view);
    bool hitThumbnail(const QPoint& position) const;
    /// Dragging up and down on the thumbnail goes through the slices. True when the event is taken.
    bool handleEvent(ORVAGLNetworkView* view, QEvent* event);

public slots:
    void fieldChanged();

private:
    QPoint center() const;
    /// The thumbnail's place in _rect, both for drawing and for the mouse.
    QRect thumbnailRect() const;
    void fetchThumbnail();

    QPointer<ORVAField> _field;
    ORVAModule* _owner;
    /// The one that waits for the thumbnail.
    QPointer<ORVAGLNetworkView> _view;
    QRect _rect;
    std::unique_ptr<ORVAGLTexture> _thumbnail;
    int _slice = 0;
    int _timePoint = 0;
    bool _stale = true;
    bool _fetching = false;
    QPoint _lastPosition;
    ORVAFieldObserver _observer;
};
