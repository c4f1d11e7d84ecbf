#pragma once

#include "orvaSceneAdditionsExport.h"

#include <cstdint>
#include <memory>

/// The process's 3D mouse. The normal one asks the desktop's 3D-mouse service.
class ORVASCENEADDITIONS_EXPORT PadLink
{
public:
    struct Event
    {
        enum Kind { Motion, ButtonPressed, ButtonReleased, Rest };
        Kind kind = Rest;
        /// Raw device values: right, up and away from the user are positive.
        int16_t translation[3] = {};
        int16_t rotation[3] = {};
        int button = 0;
    };

    virtual ~PadLink();

    /// False when there is no service or no device.
    virtual bool open() = 0;
    virtual void close() = 0;
    /// Becomes readable when events wait. Valid while open.
    virtual int descriptor() const = 0;
    /// False when no event waits.
    virtual bool nextEvent(Event& event) = 0;
    /// False once the service has gone. Its descriptor stays readable for ever.
    virtual bool isAlive() const;
    virtual void beep();

    static PadLink& instance();
    /// Replaces the normal one; null brings it back. Not while a device is open.
    static void install(std::unique_ptr<PadLink> link);
};
