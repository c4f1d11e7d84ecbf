#include "SoGlintLongWork.h"

#include "gnBreakChecker.h"
#include "kxOpenGL.h"
#include "YTStatus.h"

#include <Inventor/lists/SoNodeList.h>
#include <Inventor/sensors/SoOneShotSensor.h>

#include <chrono>

namespace {

/// Otherwise the mouse moves of a turn would blank every frame.
constexpr std::chrono::milliseconds uninterruptedTime(250);
constexpr double redrawDelaySeconds = 0.15;

/// Traversals and sensors still use a node after its own function has returned.
void keepUntilIdle(SoNode* node)
{
    static auto* const kept = new SoNodeList;
    static auto* const release = new SoOneShotSensor([](void*, SoSensor*) { kept->truncate(0); }, nullptr);
    kept->append(node);
    if (!release->isScheduled()) {
        release->schedule();
    }
}

void makeCurrentAgain(const kx::GLContext& context)
{
    if (context.isValid() && !context.isCurrent()) {
        kx::GLContext::activate(context);
    }
}

} // namespace

struct SoGlintLongWork::Scope::Start
{
    bool hadOwner = false;
    kx::GLContext context = kx::GLContext::current();
    std::chrono::steady_clock::time_point time = std::chrono::steady_clock::now();
};

SoGlintLongWork::SoGlintLongWork(SoNode* node)
    : _node(node), _redraw([](void* self, SoSensor*) { static_cast<SoNode*>(self)->touch(); }, node)
{
}

void SoGlintLongWork::redrawLater()
{
    if (!_redraw.isScheduled()) {
        _redraw.setTimeFromNow(SbTime(redrawDelaySeconds));
        _redraw.schedule();
    }
}

SoGlintLongWork::Scope::Scope(SoGlintLongWork& work) : _work(work), _start(std::make_unique<Start>())
{
    _start->hadOwner = _work._node->getRefCount() > 0;
    _work._node->ref();
    ++_work._depth;
}

SoGlintLongWork::Scope::~Scope()
{
    makeCurrentAgain(_start->context);
    --_work._depth;
    if (_start->hadOwner && _work._node->getRefCount() == 1) {
        keepUntilIdle(_work._node);
    }
    _work._node->unrefNoDelete();
}

void SoGlintLongWork::Scope::reportProgress(const char* activity) const
{
    YTStatus::updateProgress(_work._node->getTypeId().getName().getString(), activity);
    makeCurrentAgain(_start->context);
}

bool SoGlintLongWork::Scope::shouldStopDrawing(bool mayStop) const
{
    if (mayStop) {
        // A driver that only queues the work would reach the end of any drawing before the input comes.
        glFinish();
    }
    // A report may run the event loop, which takes the input out of the queue.
    if (!mayStop || !gnBreakChecker::_checkForBreakEvent(nullptr)) {
        reportProgress("drawing");
        return false;
    }
    if (std::chrono::steady_clock::now() - _start->time < uninterruptedTime) {
        return false;
    }
    _work.redrawLater();
    return true;
}
