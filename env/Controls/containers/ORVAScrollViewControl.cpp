#include "ORVAScrollViewControl.h"

#include "ORVAEnumResolve.h"
#include "ORVALayoutOfNode.h"
#include "ORVAMessage.h"
#include "ORVAWidgetResizeEventFilter.h"

#include <QScrollArea>
#include <QScrollBar>
#include <QStyle>
#include <QStyleOptionSlider>

namespace {

/// Content that is too high gets a scroll bar, which would take its room from the content's width.
class ScrollArea : public QScrollArea
{
public:
    using QScrollArea::QScrollArea;

    QSize sizeHint() const override
    {
        if (!widget()) {
            return QScrollArea::sizeHint();
        }
        // The base class remembers what the content asked for before its labels were aligned.
        const int line = fontMetrics().height();
        const QSize content = widget()->sizeHint();
        QSize size = content + QSize(2 * frameWidth(), 2 * frameWidth());
        if (verticalScrollBarPolicy() == Qt::ScrollBarAlwaysOn) {
            size.rwidth() += verticalScrollBar()->sizeHint().width();
        }
        if (horizontalScrollBarPolicy() == Qt::ScrollBarAlwaysOn) {
            size.rheight() += horizontalScrollBar()->sizeHint().height();
        }
        size = size.boundedTo(QSize(36 * line, 24 * line));
        if (verticalScrollBarPolicy() == Qt::ScrollBarAsNeeded && content.height() > size.height()) {
            size.rwidth() += verticalScrollBar()->sizeHint().width();
        }
        return size;
    }
};

} // namespace

ORVAScrollViewControl::ORVAScrollViewControl()
{
    _ignoreAutoLayout = true;
    _expandX = true;
    _expandY = true;
}

void ORVAScrollViewControl::setup(QWidget* parent)
{
    _scrollArea = new ScrollArea(parent);
    _scrollArea->setWidgetResizable(true);
    _frame = _scrollArea;
    _widget = _scrollArea;
    handleFrameTags();
}

void ORVAScrollViewControl::setupChildren()
{
    static const QString* const verticalTag = ORVATree::constString("vscroller");
    static const QString* const horizontalTag = ORVATree::constString("hscroller");

    QString layoutName;
    QWidget* inner = orvaCreateLayoutOfNode(this, _isSecondRun, nullptr, _contextInfo, layoutName);
    if (!inner) {
        (orvaSemanticError(_tree) << "Layout could not be created: ").escaped(layoutName);
        return;
    }
    QStyleOptionSlider option;
    const int inset = _scrollArea->style()->pixelMetric(QStyle::PM_ScrollBarExtent, &option);
    auto* filter = new ORVAWidgetResizeEventFilter(inner);
    filter->setObservedWidgetsInsets(inset, inset, inset, inset);
    filter->setWidgetToResize(inner);
    filter->setWidgetToObserve(_scrollArea->viewport());
    filter->setSizeHintMode(ORVAWidgetResizeEventFilter::MINIMUM_SIZE_HINT_AS_MINIMUM_SIZE);
    _scrollArea->setWidget(inner);
    _scrollArea->setVerticalScrollBarPolicy(
        ORVAEnumResolve::scrollBarMode(constFindLocal(verticalTag), Qt::ScrollBarAsNeeded));
    _scrollArea->setHorizontalScrollBarPolicy(
        ORVAEnumResolve::scrollBarMode(constFindLocal(horizontalTag), Qt::ScrollBarAsNeeded));
}

/// Tabs ask for sizes before the labels are aligned, and all layouts in between remember them.
void ORVAScrollViewControl::postLayoutCall()
{
    ORVAFrameControl::postLayoutCall();
    if (!_scrollArea) {
        return;
    }
    const QList<QWidget*> contents = _scrollArea->findChildren<QWidget*>();
    for (QWidget* widget : contents) {
        widget->updateGeometry();
    }
    for (QWidget* widget = _scrollArea; widget && !widget->isWindow(); widget = widget->parentWidget()) {
        widget->updateGeometry();
    }
}
