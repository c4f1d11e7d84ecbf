#pragma once

#include <locale>
#include <sstream>

/// For information texts, whose numbers look the same in every locale.
class bxTextStream : public std::ostringstream
{
public:
    bxTextStream() { imbue(std::locale::classic()); }
    explicit bxTextStream(int numDecimals) : bxTextStream()
    {
        setf(std::ios::fixed, std::ios::floatfield);
        precision(numDecimals);
    }
};
