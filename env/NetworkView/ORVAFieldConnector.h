#pragma once

#include "ORVANetworkViewExport.h"

#include <QPoint>
#include <QRect>

#include <memory>

class ORVAConnectorDetail;
class ORVAField;
class ORVAGLTexture;

/// The pin of one field on a module's box.
///
/// Its module's visual owns it and makes new ones whenever the module's fields change: keep the field, not the pin.
class ORVANETWORKVIEW_EXPORT ORVAFieldConnector
{
public:
    /// A slot is a place between the inputs of a scene-graph group, where a further child can be connected.
    enum State { Normal, Slot };

    ORVAFieldConnector(ORVAField* field, State state);
    ~ORVAFieldConnector();

    ORVAField* field() const { return _field; }
    /// In world units, from the top left corner of the module's frame. Null before the module was laid out.
    const QRect& rect() const { return _rect; }
    void setRect(const QRect& rect) { _rect = rect; }
    QPoint center() const { return {(_rect.left() + _rect.right()) / 2, (_rect.top() + _rect.bottom()) / 2}; }
    /// Where the connection meets the pin's image.
    int middle() const { return _rect.left() + _rect.width() / 2; }
    int width() const;
    int height() const;
    State state() const { return _state; }
    void setState(State state) { _state = state; }
    bool isVisible() const;
    void setHighlighted(bool flag) { _highlighted = flag; }
    bool isHighlighted() const { return _highlighted; }
    ORVAConnectorDetail* detail();
    /// Fields of the very same class on different modules, one of them an input.
    bool canConnectTo(const ORVAFieldConnector* other) const;
    void draw(const QPoint& frameOrigin) const;

private:
    QRect _rect;
    ORVAField* _field;
    State _state;
    bool _highlighted = false;
    ORVAGLTexture* _texture;
    ORVAGLTexture* _highlightTexture;
    std::unique_ptr<ORVAConnectorDetail> _detail;
};
