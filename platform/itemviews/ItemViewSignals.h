#pragma once

#include <QVector>

#include <deque>
#include <functional>
#include <memory>

/// Keeps an item view's own work and that of its listeners apart.
///
/// While the view handles an event its signals wait; they go out when that work is done, so a listener may rebuild the
/// list or delete the view. What a listener removes lives until the listener has returned.
class ItemViewSignals
{
    struct State
    {
        int holds = 0;
        int delivering = 0;
        bool viewIsGone = false;
        std::deque<std::function<void()>> waiting;
        std::vector<std::shared_ptr<void>> removed;
    };

public:
    ItemViewSignals() = default;
    ItemViewSignals(const ItemViewSignals&) = delete;
    ItemViewSignals& operator=(const ItemViewSignals&) = delete;
    ~ItemViewSignals() { _state->viewIsGone = true; }

    /// Signals wait while one of these lives.
    class Hold
    {
    public:
        explicit Hold(const ItemViewSignals& signalsOfView) : _state(signalsOfView._state) { ++_state->holds; }
        Hold(const Hold&) = delete;
        Hold& operator=(const Hold&) = delete;
        ~Hold()
        {
            if (--_state->holds == 0) {
                deliver(_state);
            }
        }

    private:
        std::shared_ptr<State> _state;
    };

    void send(std::function<void()> signal)
    {
        _state->waiting.push_back(std::move(signal));
        if (_state->holds == 0) {
            deliver(_state);
        }
    }

    /// Deletes the item, but not while the view or a listener may still use it.
    template <class Item> void dispose(Item* item)
    {
        std::shared_ptr<void> owned(item, [](void* removed) { delete static_cast<Item*>(removed); });
        if (_state->holds > 0 || _state->delivering > 0) {
            _state->removed.push_back(std::move(owned));
        }
    }

private:
    static void deliver(const std::shared_ptr<State> state)
    {
        ++state->delivering;
        while (!state->viewIsGone && state->holds == 0 && !state->waiting.empty()) {
            const std::function<void()> signal = std::move(state->waiting.front());
            state->waiting.pop_front();
            signal();
        }
        if (--state->delivering == 0 && state->holds == 0) {
            const std::vector<std::shared_ptr<void>> removed = std::move(state->removed);
            state->removed.clear();
        }
    }

    std::shared_ptr<State> _state = std::make_shared<State>();
};
