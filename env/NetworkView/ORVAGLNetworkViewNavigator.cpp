/*
 * Moves a network view to a new zoom or origin in timed steps, one queued change after the other.
 * Starting the queue hands the view to the front operation, lets it measure its way and starts its
 * timer. Each tick turns the elapsed time into a share of the way and applies it. The last tick
 * signals the end, on which the queue drops that operation and starts the next. An operation
 * measures when its turn comes and not when it is queued, because those before it change the view.
 */
#include "ORVAGLNetworkViewNavigator.h"

#include "ORVAGLNetworkView.h"
#include "ORVAMessage.h"

#include <QTimer>

#include <algorithm>
#include <cmath>

namespace {

const char* const navigatorClass = "ORVAGLNetworkViewNavigator";

} // namespace

// --- operations ------------------------------------------------------------------------------------------------------

ORVAGLNetworkViewNavigatorOperation::ORVAGLNetworkViewNavigatorOperation(float speed, int steps)
    : _speed(speed), _steps(steps)
{
}

ORVAGLNetworkViewNavigatorOperation::~ORVAGLNetworkViewNavigatorOperation() = default;

void ORVAGLNetworkViewNavigatorOperation::start()
{
    if (_steps < 1) {
        orvaError(navigatorClass) << "Cannot execute network navigator operation because it has no steps";
        return;
    }
    if (!_view) {
        orvaError(navigatorClass)
            << "Cannot execute network navigator operation because it has no network view to operate on";
        return;
    }
    // Without a duration there is no timer: one step goes straight to the target and signals the
    // end before this returns.
    if (_duration == 0) {
        operationStep();
        return;
    }
    // At least 1, because the steps divide by it. 1000 ms in 50 steps give 20, and a tick after 65
    // ms then counts as 65 / 20 = 3 steps.
    _interval = std::max(1, _duration / _steps);
    _step = 0;
    _timer = new QTimer(this);
    connect(_timer, &QTimer::timeout, this, &ORVAGLNetworkViewNavigatorOperation::operationStep);
    _lastStep.start();
    _timer->start(_interval);
}

void ORVAGLNetworkViewNavigatorOperation::operationStep()
{
    // stop() takes the view away but leaves the deletion to the event loop, so a tick may still
    // come in between.
    if (!_view) {
        return;
    }
    // A late timer makes the next step larger, not the operation longer.
    _step = _interval == 0 ? _steps : std::min(_steps, _step + std::max(1, int(_lastStep.restart() / _interval)));
    const bool last = _step >= _steps;
    moveView(last ? 1 : float(_step) / float(_steps));
    if (last) {
        if (_timer) {
            _timer->stop();
        }
        emit finished(this);
    }
}

ORVAGLNetworkViewNavigatorZoom::ORVAGLNetworkViewNavigatorZoom(float targetZoom, float speed, int steps)
    : ORVAGLNetworkViewNavigatorOperation(speed, steps), _targetZoom(targetZoom)
{
}

void ORVAGLNetworkViewNavigatorZoom::prepare()
{
    // From zoom 1 to 0.5 at speed 0.1 this takes 0.5 * 100 / 0.1 = 500 ms.
    _duration = _speed > 0 ? int(std::floor(std::abs(_view->zoomFactor() - _targetZoom) * 100 / _speed)) : 0;
}

void ORVAGLNetworkViewNavigatorZoom::moveView(float t)
{
    // Each step starts from the zoom reached so far: from 1 to 2 in two steps it is 1.71, then 2.
    // The last step sets the target itself, without rounding.
    _view->zoomToCenter(t < 1 ? ORVAGLNetworkView::zoomInterpolate(_view->zoomFactor(), _targetZoom, t) : _targetZoom);
}

ORVAGLNetworkViewNavigatorTranslation::ORVAGLNetworkViewNavigatorTranslation(
    const QPointF& target, float speed, int steps)
    : ORVAGLNetworkViewNavigatorOperation(speed, steps), _target(target)
{
}

void ORVAGLNetworkViewNavigatorTranslation::prepare()
{
    _start = {_view->originX(), _view->originY()};
    // Overwrites the scaled target with the world point, so this may run only once per operation.
    // (1000, 500) at zoom 0.5 becomes (2000, 1000).
    _target /= double(_view->zoomFactor());
    const QPointF way = _target - _start;
    _duration = _speed > 0 ? int(std::floor(std::hypot(way.x(), way.y()) / double(_speed))) : 0;
}

void ORVAGLNetworkViewNavigatorTranslation::moveView(float t)
{
    const QPointF origin = _start + (_target - _start) * double(t);
    _view->setOrigin(float(origin.x()), float(origin.y()));
}

// --- the queue -------------------------------------------------------------------------------------------------------

ORVAGLNetworkViewNavigator::ORVAGLNetworkViewNavigator(ORVAGLNetworkView* view) : _view(view) {}

ORVAGLNetworkViewNavigator::~ORVAGLNetworkViewNavigator() = default;

void ORVAGLNetworkViewNavigator::addZoom(float targetZoom, float speed, int steps)
{
    _operations.push_back(std::make_unique<ORVAGLNetworkViewNavigatorZoom>(targetZoom, speed, steps));
}

void ORVAGLNetworkViewNavigator::addTranslation(const QPointF& target, float speed, int steps)
{
    _operations.push_back(std::make_unique<ORVAGLNetworkViewNavigatorTranslation>(target, speed, steps));
}

// Runs the front operation, which stays in the queue until it has finished. Call it only while
// none is running, or the front one is connected and prepared twice.
void ORVAGLNetworkViewNavigator::start()
{
    if (_operations.empty()) {
        return;
    }
    ORVAGLNetworkViewNavigatorOperation* const operation = _operations.front().get();
    connect(
        operation, &ORVAGLNetworkViewNavigatorOperation::finished, this,
        &ORVAGLNetworkViewNavigator::finishedOperation);
    operation->setView(_view);
    operation->prepare();
    operation->start();
}

void ORVAGLNetworkViewNavigator::stop()
{
    // One of them may be the sender of the signal that led here.
    for (std::unique_ptr<ORVAGLNetworkViewNavigatorOperation>& operation : _operations) {
        operation->blockSignals(true);
        operation->setView(nullptr);
        // The event loop deletes it now. If the queue still owned it, clear() would delete it at
        // once.
        operation.release()->deleteLater();
    }
    _operations.clear();
}

void ORVAGLNetworkViewNavigator::finishedOperation(const ORVAGLNetworkViewNavigatorOperation* operation)
{
    if (_operations.empty()) {
        orvaError(navigatorClass) << "No operations in list!";
        return;
    }
    ORVAGLNetworkViewNavigatorOperation* const first = _operations.front().release();
    _operations.pop_front();
    // It is still emitting the signal that led here.
    first->blockSignals(true);
    first->deleteLater();
    if (first != operation) {
        orvaWarning(navigatorClass) << "The finished operation is not the first network navigator operation!";
    }
    // Operations without a duration finish inside this call, so a queue of them is done when the
    // first start() returns.
    start();
}

#include "moc_ORVAGLNetworkViewNavigator.cpp"
