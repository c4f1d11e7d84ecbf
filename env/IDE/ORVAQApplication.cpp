#include "ORVAQApplication.h"

#include "kxUtilsAPI.h"

#include <algorithm>

namespace {

using EventFilterCallback = int (*)(void* userData, void* event);
constexpr int sentByClient = 0x80;

} // namespace

ORVAQApplication::ORVAQApplication(int& argc, char** argv) : QApplication(argc, argv)
{
    installNativeEventFilter(this);
    KXSetEventFilterApplicationHook(hook, this);
}

ORVAQApplication::~ORVAQApplication()
{
    KXSetEventFilterApplicationHook(nullptr, nullptr);
}

void ORVAQApplication::hook(
    void* application, int mode, void* callback, void* userData, int firstMessage, int lastMessage)
{
    auto& filters = static_cast<ORVAQApplication*>(application)->_eventFilters;
    if (mode == 0) {
        filters.append({callback, userData, firstMessage, lastMessage});
        return;
    }
    const auto found = std::find_if(filters.begin(), filters.end(), [&](const EventFilter& filter) {
        return filter.callback == callback && filter.userData == userData;
    });
    if (found != filters.end()) {
        filters.erase(found);
    }
}

bool ORVAQApplication::nativeEventFilter(const QByteArray& eventType, void* message, long* result)
{
    if (_eventFilters.isEmpty() || eventType != "xcb_generic_event_t") {
        return false;
    }
    const int id = *static_cast<const uint8_t*>(message) & ~sentByClient;
    const auto filters = _eventFilters;
    for (const EventFilter& filter : filters) {
        const bool takesAll = filter.firstMessage == 0 && filter.lastMessage == 0;
        const bool isInRange = id >= filter.firstMessage && id <= filter.lastMessage;
        if ((takesAll || isInRange) &&
            reinterpret_cast<EventFilterCallback>(filter.callback)(filter.userData, message) == 1) {
            *result = 0;
            return true;
        }
    }
    return false;
}

#include "moc_ORVAQApplication.cpp"
