#pragma once

#include "KXExport.h"

#include <string>
#include <vector>

namespace kx {

class KX_EXPORT Tools
{
public:
    /// The pieces between separators, empty ones included; none for an empty text.
    static std::vector<std::string> separate(const std::string& text, const std::string& separator);
    static std::string replace(const std::string& text, const std::string& from, const std::string& to);
    /// Both give false when the file cannot be written.
    static bool appendToLog(const std::string& file, const std::string& text);
    static bool clearLogFile(const std::string& file, bool remove);
};

} // namespace kx
