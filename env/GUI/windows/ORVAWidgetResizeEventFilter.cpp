#include "ORVAWidgetResizeEventFilter.h"

#include "ORVAMessage.h"

#include <QResizeEvent>

namespace {

/// A lower bound wins over an upper one that it exceeds.
int bounded(int size, int minimum, int maximum)
{
    return size < minimum ? minimum : qMin(size, maximum);
}

} // namespace

ORVAWidgetResizeEventFilter::ORVAWidgetResizeEventFilter(QObject* parent) : QObject(parent) {}

ORVAWidgetResizeEventFilter::~ORVAWidgetResizeEventFilter()
{
    setWidgetToObserve(nullptr);
}

void ORVAWidgetResizeEventFilter::setWidgetToObserve(QWidget* widget)
{
    if (_widgetToObserve) {
        _widgetToObserve->removeEventFilter(this);
    }
    _widgetToObserve = widget;
    if (widget) {
        widget->installEventFilter(this);
    }
}

void ORVAWidgetResizeEventFilter::setObservedWidgetsInsets(int left, int right, int top, int bottom)
{
    _horizontalInset = left + right;
    _verticalInset = top + bottom;
}

bool ORVAWidgetResizeEventFilter::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() != QEvent::Resize || watched != _widgetToObserve || !_widgetToResize) {
        return false;
    }
    QSize minimum = _widgetToResize->minimumSize();
    QSize maximum = _widgetToResize->maximumSize();
    const auto tighten = [this](int bit, const QSize& hint, const char* hintName, const char* limitName, auto apply) {
        if (!(_sizeHintMode & bit)) {
            return;
        }
        if (hint.isValid()) {
            apply(hint);
        } else {
            orvaWarning("ORVAWidgetResizeEventFilter")
                << "Cannot use a " << hintName << " as " << limitName << " size if it is invalid";
        }
    };
    const auto raise = [&minimum](const QSize& hint) { minimum = minimum.expandedTo(hint); };
    const auto lower = [&maximum](const QSize& hint) { maximum = maximum.boundedTo(hint); };
    const QSize hint = _widgetToResize->sizeHint();
    const QSize minimumHint = _widgetToResize->minimumSizeHint();
    tighten(SIZE_HINT_AS_MINIMUM_SIZE, hint, "size hint", "minimum", raise);
    tighten(SIZE_HINT_AS_MAXIMUM_SIZE, hint, "size hint", "maximum", lower);
    tighten(MINIMUM_SIZE_HINT_AS_MINIMUM_SIZE, minimumHint, "minimum size hint", "minimum", raise);
    tighten(MINIMUM_SIZE_HINT_AS_MAXIMUM_SIZE, minimumHint, "minimum size hint", "maximum", lower);

    const QSize size = static_cast<QResizeEvent*>(event)->size();
    _widgetToResize->resize(
        bounded(size.width(), minimum.width() + _horizontalInset, maximum.width() - _horizontalInset),
        bounded(size.height(), minimum.height() + _verticalInset, maximum.height() - _verticalInset));
    return false;
}

#include "moc_ORVAWidgetResizeEventFilter.cpp"
