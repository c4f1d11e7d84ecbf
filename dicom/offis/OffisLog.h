#pragma once

#include <string>
#include <utility>
#include <vector>

namespace Tagwood_OFFIS {

/// Hands DCMTK's remarks about files to Tagwood's logging handler instead of the standard error stream.
///
/// What makes a file unreadable is in the exception anyhow.
void takeOverLog();

/// Calls the same handler; level 1 is a warning, 2 an error.
void logRemark(const std::string& text, int level);

/// Keeps the remarks of this thread back while it lives.
class HeldRemarks
{
public:
    HeldRemarks();
    HeldRemarks(const HeldRemarks&) = delete;
    HeldRemarks& operator=(const HeldRemarks&) = delete;
    ~HeldRemarks();

    bool isEmpty() const { return _remarks.empty(); }
    void drop() { _remarks.clear(); }

private:
    friend void logRemark(const std::string& text, int level);

    std::vector<std::pair<std::string, int>> _remarks;
};
} // namespace Tagwood_OFFIS
