#pragma once

#include "DicomInput.h"

#include <string>

namespace Tagwood_OFFIS {

/// A file by its name.
class OffisInput : public DicomInput
{
public:
    /// Throws when the file cannot be opened.
    explicit OffisInput(const std::string& fileName);
    OffisInput(const OffisInput&) = delete;
    OffisInput& operator=(const OffisInput&) = delete;
    ~OffisInput() override;

    int64_t size() const override { return _size; }

private:
    int64_t readFile(char* buffer, int64_t length, int64_t position) override;

    const int _file;
    int64_t _size = 0;
};
} // namespace Tagwood_OFFIS
