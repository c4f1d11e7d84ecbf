#pragma once

#include "SoBrixIncrementalUpdaterSettings.h"

#include <Inventor/nodes/SoNode.h>
#include <Inventor/nodes/SoSubNode.h>
#include <Inventor/sensors/SoAlarmSensor.h>
#include <Inventor/sensors/SoOneShotSensor.h>
#include <map>

/// Asks for finer frames a third of a second after a coarse one. The first in a scope serves all volumes after it.
///
/// Viewers are told apart by their render actions. An alarm makes every viewer of the node draw, so it counts for all
/// of them, and for all other updaters in them: else these would take the frame for an interaction and ask again.
class SoBrixIncrementalUpdater : public SoNode
{
    using inherited = SoNode;
    SO_NODE_HEADER(SoBrixIncrementalUpdater);

public:
    static void initClass();
    SoBrixIncrementalUpdater();

    void doAction(SoAction* action) override;
    void callback(SoCallbackAction* action) override;
    void getBoundingBox(SoGetBoundingBoxAction* action) override;
    void handleEvent(SoHandleEventAction* action) override;
    void pick(SoPickAction* action) override;
    void GLRender(SoGLRenderAction* action) override;

    SoBrixIncrementalUpdaterSettings& settingsFor(const SoGLRenderAction* viewer, unsigned volumeId)
    {
        return _viewers[viewer].records[volumeId];
    }
    bool alarmFiredForThisFrame(const SoGLRenderAction* viewer) { return _viewers[viewer].alarmFiredForThisFrame; }
    /// Puts off a refresh that is waiting.
    void scheduleRefresh();

protected:
    ~SoBrixIncrementalUpdater() override;

private:
    struct Viewer
    {
        bool alarmFired = false;
        bool alarmFiredForThisFrame = false;
        std::map<unsigned, SoBrixIncrementalUpdaterSettings> records;
    };

    static void alarmCB(void* self, SoSensor*);
    static void framesDrawnCB(void* self, SoSensor*);
    void refresh();
    bool wantsRefinement() const;

    SoAlarmSensor _alarm;
    /// Lets frames go first that show a change: fine ones take long, and may be given up.
    SoOneShotSensor _framesDrawn;
    /// The keys are never followed: their viewers may be gone.
    std::map<const SoGLRenderAction*, Viewer> _viewers;
};
