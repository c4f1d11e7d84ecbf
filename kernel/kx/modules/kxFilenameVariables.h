#pragma once

#include <string>

namespace kx {

/// Whether a file name begins with a variable, such as "$(NETWORK)/series", or the tilde. Only the environment knows
/// what these stand for: a definition's script writes the true name into a second field of the module.
inline bool hasFilenameVariable(const std::string& name)
{
    return name.compare(0, 2, "$(") == 0 || name.compare(0, 2, "~/") == 0;
}

} // namespace kx
