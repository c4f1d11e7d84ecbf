/*
 * Plays a pad from memory: a queue holds the events, and a pipe carries one byte for each of them,
 * so that whoever watches the descriptor wakes up. A test calls script or scriptMotion, and the
 * reader then fetches with nextEvent. Counters and the isPluggedIn switch are public for the test
 * to read and set.
 */
#pragma once

#include "PadLink.h"

#include <deque>
#include <unistd.h>

/// A 3D mouse that does what a test says.
class ScriptedPad : public PadLink
{
public:
    ScriptedPad() { static_cast<void>(pipe(_pipe)); }
    ~ScriptedPad() override
    {
        ::close(_pipe[0]);
        ::close(_pipe[1]);
    }

    void script(const Event& event)
    {
        _events.push_back(event);
        static_cast<void>(write(_pipe[1], "x", 1));
    }

    void scriptMotion(int x, int y, int z, int rx, int ry, int rz)
    {
        Event event;
        event.kind = Event::Motion;
        const int values[6] = {x, y, z, rx, ry, rz};
        for (int i = 0; i < 3; ++i) {
            event.translation[i] = int16_t(values[i]);
            event.rotation[i] = int16_t(values[i + 3]);
        }
        script(event);
    }

    bool open() override
    {
        ++numOpened;
        return isPluggedIn;
    }
    void close() override { ++numClosed; }
    int descriptor() const override { return _pipe[0]; }
    bool nextEvent(Event& event) override
    {
        // The pipe blocks, so reading without a waiting event would hang the test. Taking one byte
        // per event keeps the descriptor readable exactly while events are queued.
        if (_events.empty()) {
            return false;
        }
        char byte;
        static_cast<void>(read(_pipe[0], &byte, 1));
        event = _events.front();
        _events.pop_front();
        return true;
    }
    bool isAlive() const override { return isPluggedIn; }
    void beep() override { ++numBeeps; }

    bool isPluggedIn = true;
    int numOpened = 0;
    int numClosed = 0;
    int numBeeps = 0;

private:
    int _pipe[2];
    std::deque<Event> _events;
};
