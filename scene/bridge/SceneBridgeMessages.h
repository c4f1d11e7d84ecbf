#pragma once

#include <iostream>

/// The bridge's own messages: one line on standard output.
template <class... Parts> void sceneBridgeReport(const Parts&... parts)
{
    std::cout << "SceneBridge: ";
    (std::cout << ... << parts) << std::endl;
}

/// Every function of the flat interface asks this about the handles that it needs. Reports a null one.
inline bool sceneBridgeIsNull(const void* handle, const char* function)
{
    if (handle) {
        return false;
    }
    sceneBridgeReport(function, ": null handle");
    return true;
}
