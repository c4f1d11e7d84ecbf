#pragma once

#include "sceneBridge.h"

#include <string>

inline std::string textOfField(void* field)
{
    std::string text(InvFieldGetValueSize(field) + 1, '\0');
    InvFieldGetValue(field, text.data(), int(text.size()));
    text.pop_back();
    return text;
}

inline std::string sceneText(void* node)
{
    void* action = InvCreateWriteAction();
    InvWriteActionUseBuffer(action);
    InvWriteActionApplyNode(action, node);
    size_t size = 0;
    const char* text = static_cast<const char*>(InvWriteActionGetBuffer(action, &size));
    const std::string result(text, size);
    InvDeleteWriteAction(action);
    return result;
}
