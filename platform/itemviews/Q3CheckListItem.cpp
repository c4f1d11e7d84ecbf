#include "Q3CheckListItem.h"

#include "Q3ListView.h"

#include <QPainter>
#include <QStyleOptionButton>

Q3CheckListItem::Q3CheckListItem(Q3ListView* parent, const QString& text, Type type)
    : Q3ListViewItem(parent, {text}), _type(type)
{
}

Q3CheckListItem::Q3CheckListItem(Q3ListViewItem* parent, const QString& text, Type type)
    : Q3ListViewItem(parent, {text}), _type(type)
{
}

Q3CheckListItem::Q3CheckListItem(Q3ListView* parent, Q3ListViewItem* after, const QString& text, Type type)
    : Q3ListViewItem(parent, after, {text}), _type(type)
{
}

Q3CheckListItem::Q3CheckListItem(Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text, Type type)
    : Q3ListViewItem(parent, after, {text}), _type(type)
{
}

void Q3CheckListItem::setOn(bool on)
{
    if (on == _on || _type == RadioButtonController) {
        return;
    }
    const Q3ListViewItemPointer self(this);
    if (on && _type == RadioButton) {
        Q3ListViewItem* first = parent() ? parent()->firstChild() : listView() ? listView()->firstChild() : nullptr;
        for (Q3ListViewItem* item = first; item; item = item->nextSibling()) {
            Q3CheckListItem* other = item->rtti() == 1 ? static_cast<Q3CheckListItem*>(item) : nullptr;
            if (other && other != this && other->_type == RadioButton && other->_on) {
                other->setOn(false);
                break;
            }
        }
        if (!self.item()) {
            return;
        }
    }
    _on = on;
    repaint();
    stateChange(on);
}

void Q3CheckListItem::activate()
{
    if (isEnabled()) {
        setOn(_type == RadioButton || !_on);
    }
}

int Q3CheckListItem::indicatorWidth(int column) const
{
    const Q3ListView* view = listView();
    if (column != 0 || _type == RadioButtonController || !view) {
        return 0;
    }
    const bool isRadio = _type == RadioButton;
    return view->style()->pixelMetric(
               isRadio ? QStyle::PM_ExclusiveIndicatorWidth : QStyle::PM_IndicatorWidth, nullptr, view) +
           2 * view->itemMargin() + 2;
}

void Q3CheckListItem::setup()
{
    Q3ListViewItem::setup();
    if (const Q3ListView* view = listView()) {
        const int indicator = view->style()->pixelMetric(QStyle::PM_IndicatorHeight, nullptr, view);
        setHeight(std::max(height(), indicator + 2 * view->itemMargin()));
    }
}

int Q3CheckListItem::width(const QFontMetrics& metrics, const Q3ListView* view, int column) const
{
    return Q3ListViewItem::width(metrics, view, column) + indicatorWidth(column);
}

void Q3CheckListItem::paintCell(QPainter* painter, const QPalette& palette, int column, int width, int alignment)
{
    const int indicator = indicatorWidth(column);
    if (indicator == 0) {
        Q3ListViewItem::paintCell(painter, palette, column, width, alignment);
        return;
    }
    const Q3ListView* view = listView();
    const bool isRadio = _type == RadioButton;
    QStyleOptionButton option;
    option.initFrom(view);
    option.palette = palette;
    option.state.setFlag(QStyle::State_Enabled, isEnabled() && view->isEnabled());
    option.state.setFlag(QStyle::State_HasFocus, false);
    option.state |= _on ? QStyle::State_On : QStyle::State_Off;
    const int side = indicator - 2 * view->itemMargin() - 2;
    option.rect = QRect(view->itemMargin() + 2, (height() - side) / 2, side, side);
    painter->fillRect(0, 0, indicator, height(), palette.brush(QPalette::Base));
    view->style()->drawPrimitive(
        isRadio ? QStyle::PE_IndicatorRadioButton : QStyle::PE_IndicatorItemViewItemCheck, &option, painter, view);
    painter->save();
    painter->translate(indicator, 0);
    Q3ListViewItem::paintCell(painter, palette, column, width - indicator, alignment);
    painter->restore();
}
