#include "ORVAFreeFloatLayout.h"

#include <QWidget>

ORVAFreeFloatLayout::ORVAFreeFloatLayout() = default;

ORVAFreeFloatLayout::~ORVAFreeFloatLayout()
{
    qDeleteAll(_items);
}

void ORVAFreeFloatLayout::addItemAt(QLayoutItem* item, const QPoint& position)
{
    _sizeIsValid = false;
    QWidget* const widget = item->widget();
    if (!widget) {
        delete item;
        return;
    }
    const QPoint corner(qMax(0, position.x()), qMax(0, position.y()));
    const QRect geometry(corner, widget->sizeHint().expandedTo(widget->minimumSize()));
    item->setGeometry(geometry);
    _items.append(item);
    _boundingRect |= geometry;
}

bool ORVAFreeFloatLayout::setFrame(QWidget* widget, const QRect& frame)
{
    for (QLayoutItem* item : qAsConst(_items)) {
        if (item->widget() == widget) {
            item->setGeometry(frame);
            widget->update();
            return true;
        }
    }
    return false;
}

QRect ORVAFreeFloatLayout::frame(const QWidget* widget) const
{
    for (QLayoutItem* item : _items) {
        if (item->widget() == widget) {
            return widget->geometry();
        }
    }
    return {};
}

void ORVAFreeFloatLayout::setGeometry(const QRect& geometry)
{
    QLayout::setGeometry(geometry);
    if (!_sizeIsValid) {
        _size = _boundingRect.size();
        _sizeIsValid = true;
    }
}

QLayoutItem* ORVAFreeFloatLayout::takeAt(int index)
{
    return index >= 0 && index < _items.size() ? _items.takeAt(index) : nullptr;
}

ORVAFreeFloatLayoutFrame::ORVAFreeFloatLayoutFrame(QWidget* parent) : QFrame(parent), _layout(new ORVAFreeFloatLayout)
{
    setLayout(_layout);
}

#include "moc_ORVAFreeFloatLayout.cpp"
