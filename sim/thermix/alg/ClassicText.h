#pragma once

#include <locale>
#include <sstream>

namespace alg {

/// The parts as a stream writes them in the classic locale, whatever the host program has chosen.
template <class... Parts> std::string classicText(const Parts&... parts)
{
    std::ostringstream stream;
    stream.imbue(std::locale::classic());
    (stream << ... << parts);
    return stream.str();
}
} // namespace alg
