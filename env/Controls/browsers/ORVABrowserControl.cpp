#include "ORVABrowserControl.h"

#include <QScrollBar>

void ORVABrowserControl::setupMinimumSize(const Q3ListView* view, int characterWidth)
{
    const auto number = [this](const char* name, int absent) {
        const ORVATree* const tag = findLocal(QLatin1String(name));
        return tag ? tag->intValue() : absent;
    };
    _minimumSize = QSize(
        view->verticalScrollBar()->sizeHint().width() + number("minLength", 8) * characterWidth,
        number("visibleRows", 4) * view->fontMetrics().lineSpacing());
    _widget->setMinimumSize(_minimumSize);
}

void ORVABrowserControl::postLayoutCall()
{
    if (_widget) {
        _widget->setMinimumSize(_minimumSize.expandedTo(_widget->minimumSize()).boundedTo(_widget->maximumSize()));
    }
    ORVAItemViewControl::postLayoutCall();
}
