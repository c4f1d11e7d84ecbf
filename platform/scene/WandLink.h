#pragma once

#include "orvaSceneAdditionsExport.h"

#include <cstdint>
#include <memory>

/// What a Wii remote last reported.
struct WiiRemoteState
{
    float infraredX = 0;
    float infraredY = 0;
    uint8_t rawAcceleration[3] = {};
    float acceleration[3] = {};
};

struct WiiRemoteEvent
{
    enum Kind { Nothing = -1, Infrared = 0, Motion = 1, ButtonPressed = 2, ButtonReleased = 3 };
    int kind = Nothing;
    int remote = 0;
    int button = -1;
    /// One for each remote; the link keeps them.
    const WiiRemoteState* const* states = nullptr;
};

/// The process's Wii remotes. There are none until somebody installs a link to them.
class ORVASCENEADDITIONS_EXPORT WandLink
{
public:
    virtual ~WandLink();

    /// -1 on failure. `remote` is -1 for all.
    virtual int enable(int eventMask, int remote) = 0;
    virtual void disable(int remote) = 0;
    /// False when no event waits. `isFirst` begins a round of polling.
    virtual bool pollEvent(WiiRemoteEvent& event, bool isFirst, int remote) = 0;

    /// Null when there is none.
    static WandLink* instance();
    static void install(std::unique_ptr<WandLink> link);
};
