#include "ORVAFieldConnector.h"

#include "ORVAConnectorDetail.h"
#include "ORVAField.h"
#include "ORVAGLCanvas.h"
#include "ORVAGLTexture.h"
#include "ORVAModule.h"
#include "ORVANetworkPrefs.h"
#include "ORVASharedTextures.h"

#include <cstring>

namespace {

constexpr int slotWidth = 6;
constexpr int heightWithoutImage = 16;

bool areOfOneClass(const ORVAField* a, const ORVAField* b)
{
    return std::strcmp(a->metaObject()->className(), b->metaObject()->className()) == 0;
}

} // namespace

ORVAFieldConnector::ORVAFieldConnector(ORVAField* field, State state)
    : _field(field), _state(state),
      _texture(ORVASharedTextures::loadTexture(field->getClassName() + QStringLiteral(".tif"))),
      _highlightTexture(ORVASharedTextures::loadTexture(field->getClassName() + QStringLiteral("High.tif")))
{
}

ORVAFieldConnector::~ORVAFieldConnector() = default;

int ORVAFieldConnector::width() const
{
    // Neighbouring pins overlap by one unit on each side.
    return _state == Slot || !_texture ? slotWidth : _texture->width() - 2;
}

int ORVAFieldConnector::height() const
{
    return _texture ? _texture->height() : heightWithoutImage;
}

bool ORVAFieldConnector::isVisible() const
{
    return _state != Slot && !_field->isHidden();
}

ORVAConnectorDetail* ORVAFieldConnector::detail()
{
    if (!_detail) {
        _detail = std::make_unique<ORVAConnectorDetail>(_field, qobject_cast<ORVAModule*>(_field->owner()));
    }
    return _detail.get();
}

bool ORVAFieldConnector::canConnectTo(const ORVAFieldConnector* other) const
{
    return _field->owner() != other->_field->owner() && _field->isInput() != other->_field->isInput() &&
           areOfOneClass(_field, other->_field);
}

void ORVAFieldConnector::draw(const QPoint& frameOrigin) const
{
    const QRect rect = _rect.translated(frameOrigin);
    ORVAGLCanvas* const canvas = ORVAGLCanvas::current();
    if (_state == Slot) {
        if (_highlighted) {
            canvas->setColor(ORVANetworkPrefs::invisibleConnectorColor());
            canvas->fill(rect);
        }
        return;
    }
    if (ORVAGLTexture* const texture = _highlighted ? _highlightTexture : _texture) {
        canvas->setColor(0xffffffff);
        texture->drawFlipped(
            float(rect.left() + (rect.width() - texture->width()) / 2),
            float(rect.top() + (rect.height() - texture->height()) / 2), false, _field->isInput());
    }
}
