#pragma once

#include "SoGlintSupport.h"

#include <Inventor/sensors/SoAlarmSensor.h>

#include <memory>

/// A node's reading, building and drawing, during which the event loop may run.
///
/// Events can change the node's fields, draw it in another viewer or delete it. So the node asks isRunning() before it
/// frees or reloads anything, and leaves that to the frame which redrawLater() brings about.
class SOGLINT_EXPORT SoGlintLongWork
{
public:
    /// Keeps the node alive, beyond the traversal if nobody else does, and leaves the OpenGL context current that was.
    class Scope
    {
    public:
        explicit Scope(SoGlintLongWork& work);
        ~Scope();
        Scope(const Scope&) = delete;
        Scope& operator=(const Scope&) = delete;

        void reportProgress(const char* activity) const;
        /// Between two pieces of a drawing. Reports progress; true when the user's input should end the drawing, which
        /// is then repeated later. Of a long drawing about `queuedPieces` are left to the driver at a time.
        bool shouldStopDrawing(bool mayStop, int queuedPieces = 1) const;

    private:
        struct Start;

        SoGlintLongWork& _work;
        std::unique_ptr<Start> _start;
    };

    explicit SoGlintLongWork(SoNode* node);

    bool isRunning() const { return _depth > 0; }
    /// Touches the node after the waiting input has been handled.
    void redrawLater();

private:
    SoNode* _node;
    int _depth = 0;
    bool _wasDrawingShort = false; ///< the last one
    SoAlarmSensor _redraw;
};
