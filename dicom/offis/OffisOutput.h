#pragma once

#include "NewFile.h"

#include <cstdio>
#include <string>

namespace Tagwood_OFFIS {

/// A file that takes its name only when it is whole. Until then, and after a failure, what had that name stays.
///
/// Devices and pipes are written directly. Failures throw a Tagwood::Exception.
class OffisOutput
{
public:
    explicit OffisOutput(const std::string& fileName);
    OffisOutput(const OffisOutput&) = delete;
    OffisOutput& operator=(const OffisOutput&) = delete;
    ~OffisOutput();

    /// A further way to the file, which the caller closes.
    FILE* openStream() const;
    /// While that stream is still open: DCMTK would close it and keep silent about a full disk.
    void commit(FILE* stream);

private:
    [[noreturn]] void fail(const std::string& why) const;

    const std::string _name;
    NewFile::Replacement _replacement;
    int _file;
};
} // namespace Tagwood_OFFIS
