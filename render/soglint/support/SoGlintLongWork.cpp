#include "SoGlintLongWork.h"

#include "gnBreakChecker.h"
#include "kxOpenGL.h"
#include "YTStatus.h"

#include <Inventor/lists/SoNodeList.h>
#include <Inventor/sensors/SoOneShotSensor.h>

#include <chrono>
#include <utility>

namespace {

/// Otherwise the mouse moves of a turn would blank every frame.
constexpr std::chrono::milliseconds uninterruptedTime(250);
/// A shorter drawing is over before the user misses an answer.
constexpr std::chrono::milliseconds shortDrawingTime(400);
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
    /// A driver that only queues the work would reach the end of any drawing before the input comes. One piece may
    /// stay in the queue, so that the driver is never idle.
    void waitForFormerPiece()
    {
        if (!GLEW_ARB_sync) {
            glFinish();
            return;
        }
        if (const GLsync former = std::exchange(fence, glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0))) {
            const GLuint64 oneSecond = 1'000'000'000;
            glClientWaitSync(former, GL_SYNC_FLUSH_COMMANDS_BIT, oneSecond);
            glDeleteSync(former);
        }
    }

    std::chrono::steady_clock::duration elapsed() const { return std::chrono::steady_clock::now() - time; }

    GLsync fence = nullptr;
    int pieces = 0;
    bool isStoppable = false;
    bool isStopped = false;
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
    if (_start->fence) {
        glDeleteSync(_start->fence);
    }
    if (_start->isStoppable) {
        glFinish();
        _work._wasDrawingShort = !_start->isStopped && _start->elapsed() < shortDrawingTime;
    }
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

bool SoGlintLongWork::Scope::shouldStopDrawing(bool mayStop, int queuedPieces) const
{
    mayStop = mayStop && !YTStatus::_drawsPicture;
    _start->isStoppable = mayStop;
    // Waiting costs a fifth of a frame.
    const bool isLong = !_work._wasDrawingShort || _start->elapsed() > shortDrawingTime;
    if (mayStop && isLong && ++_start->pieces % queuedPieces == 0) {
        _start->waitForFormerPiece();
    }
    // A report may run the event loop, which takes the input out of the queue.
    if (!mayStop || !gnBreakChecker::_checkForBreakEvent(nullptr)) {
        reportProgress("drawing");
        return false;
    }
    if (_start->elapsed() < uninterruptedTime) {
        return false;
    }
    _work.redrawLater();
    _start->isStopped = true;
    return true;
}
