#include "ORVASimpleWidgetControl.h"

#include <QWidget>

int ORVASimpleWidgetControl::colSizeHint(int column)
{
    if (column != 0 || !_widget) {
        return 0;
    }
    return qMax(_widget->sizeHint().width(), _widget->minimumWidth());
}

bool ORVASimpleWidgetControl::setColSize(int column, int size)
{
    if (column != 0 || !_widget) {
        return false;
    }
    size = qMax(size, 1);
    if (size <= _widget->minimumWidth()) {
        return false;
    }
    _widget->setMinimumWidth(size);
    return true;
}

#include "moc_ORVASimpleWidgetControl.cpp"
