#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <string>
#include <vector>

/// What a Tester and its child, the program kxmoduletest, tell each other. Both come from one build.
///
/// The order is the child's command line. The answers are records on a pipe, each sent as it arises, so that a crash
/// loses none of them.
namespace kx::protocol {

/// The places in the command line. The libraries to load follow one another to its end.
enum Argument {
    ParentId = 1,
    Folder,
    TypeName,
    Tests,
    ImageMode,
    ImgSizeLimit,
    MSecsPerModule,
    MSecsPerTest,
    ReportsLeaks,
    FirstLibrary
};

/// The child's end of the pipe. Not standard output, where a module may write.
constexpr int pipeDescriptor = 3;

struct Record
{
    enum Kind : uint32_t {
        MemoryUnchecked, ///< the child has no allocation layer
        Progress,        ///< texts: the progress, the error collector's description
        Finding,         ///< numbers: kind, importance; texts: place, first and second argument
        KernelMessage,   ///< number: its type; text: the message
        Result,          ///< number: the tests that ran to their end
        Refusal          ///< in place of a result: there is no module to test, and a finding has said why
    };

    Kind kind;
    uint32_t numbers[2];
    std::string texts[3];
};

struct RecordHead
{
    Record::Kind kind;
    uint32_t numbers[2];
    uint32_t lengths[3];
};

inline std::string encode(const Record& record)
{
    RecordHead head{record.kind, {record.numbers[0], record.numbers[1]}, {}};
    std::string bytes(sizeof head, '\0');
    for (size_t i = 0; i < std::size(record.texts); ++i) {
        head.lengths[i] = uint32_t(record.texts[i].size());
        bytes += record.texts[i];
    }
    std::memcpy(bytes.data(), &head, sizeof head);
    return bytes;
}

/// Takes the first record off the bytes, if the whole of it is there.
inline std::optional<Record> takeRecord(std::string_view& bytes)
{
    RecordHead head;
    if (bytes.size() < sizeof head) {
        return std::nullopt;
    }
    std::memcpy(&head, bytes.data(), sizeof head);
    if (bytes.size() < sizeof head + head.lengths[0] + head.lengths[1] + head.lengths[2]) {
        return std::nullopt;
    }
    bytes.remove_prefix(sizeof head);
    Record record{head.kind, {head.numbers[0], head.numbers[1]}, {}};
    for (size_t i = 0; i < std::size(record.texts); ++i) {
        record.texts[i] = bytes.substr(0, head.lengths[i]);
        bytes.remove_prefix(head.lengths[i]);
    }
    return record;
}

} // namespace kx::protocol
