#include "ORVANetworkView.h"

#include "ORVAGLNetworkView.h"

#include <QGridLayout>
#include <QScrollBar>

ORVANetworkView::ORVANetworkView(QWidget* parent)
    : QWidget(parent), _glView(new ORVAGLNetworkView(this)), _verticalBar(new QScrollBar(Qt::Vertical, this)),
      _horizontalBar(new QScrollBar(Qt::Horizontal, this))
{
    // Else glView() gives scripts a pointer that they can't call.
    qRegisterMetaType<ORVAGLNetworkView*>();
    auto* const layout = new QGridLayout(this);
    layout->setSpacing(0);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(_glView, 0, 0);
    layout->addWidget(_verticalBar, 0, 1);
    layout->addWidget(_horizontalBar, 1, 0);
    setFocusProxy(_glView);
    connect(_glView, &ORVAGLNetworkView::needsScrollBarUpdate, this, &ORVANetworkView::updateScrollBars);
    connect(_verticalBar, &QScrollBar::valueChanged, this, &ORVANetworkView::updateViewFromScrollBars);
    connect(_horizontalBar, &QScrollBar::valueChanged, this, &ORVANetworkView::updateViewFromScrollBars);
}

ORVANetworkView::~ORVANetworkView() = default;

void ORVANetworkView::setNetwork(ORVANetwork* network)
{
    _glView->setNetwork(network);
}

ORVANetwork* ORVANetworkView::network()
{
    return _glView->network();
}

ORVAGLNetworkView* ORVANetworkView::glView()
{
    return _glView;
}

void ORVANetworkView::showAll()
{
    _glView->showAll();
}

void ORVANetworkView::updateScrollBars()
{
    if (!network()) {
        return;
    }
    const float visibleWidth = float(_glView->width()) / _glView->zoomFactor();
    const float visibleHeight = float(_glView->height()) / _glView->zoomFactor();
    const QRect visible(int(_glView->originX()), int(_glView->originY()), int(visibleWidth), int(visibleHeight));
    const QRect all = _glView->modulesRect().united(visible);
    _updating = true;
    _horizontalActive =
        updateScrollBar(_horizontalBar, all.left(), all.left() + all.width(), _glView->originX(), visibleWidth);
    _verticalActive =
        updateScrollBar(_verticalBar, all.top(), all.top() + all.height(), _glView->originY(), visibleHeight);
    _updating = false;
}

bool ORVANetworkView::updateScrollBar(QScrollBar* bar, int first, int end, float origin, float visible)
{
    if (float(end - first) < visible) {
        bar->setRange(0, 0);
        return false;
    }
    bar->setRange(first, int(float(end) - visible));
    bar->setValue(int(origin));
    bar->setSingleStep(int(visible / 10));
    bar->setPageStep(int(visible));
    return true;
}

void ORVANetworkView::updateViewFromScrollBars()
{
    if (!_updating) {
        _glView->setOrigin(
            _horizontalActive ? float(_horizontalBar->value()) : _glView->originX(),
            _verticalActive ? float(_verticalBar->value()) : _glView->originY());
    }
}

#include "moc_ORVANetworkView.cpp"
