#pragma once

#include "kxErrorOutput.h"

#include <string>
#include <vector>

/// Collects what is reported while it lives, in place of the console.
class Reports
{
public:
    Reports()
    {
        kx::KXErrorOutput.reset();
        kx::KXErrorOutput.sendMessagesToCout(false);
        kx::KXErrorOutput.addErrorOutputCB(this, collect);
    }
    ~Reports() { kx::KXErrorOutput.reset(); }

    std::vector<std::string> texts;
    std::vector<kx::ErrorOutputInfos> infos;

    /// The messages since the last call.
    std::vector<std::string> takeMessages()
    {
        std::vector<std::string> messages;
        for (const auto& info : infos) {
            messages.push_back(info.message);
        }
        infos.clear();
        texts.clear();
        return messages;
    }

private:
    static void collect(void* self, const char* text, const kx::ErrorOutputInfos& info)
    {
        static_cast<Reports*>(self)->texts.push_back(text);
        static_cast<Reports*>(self)->infos.push_back(info);
    }
};
