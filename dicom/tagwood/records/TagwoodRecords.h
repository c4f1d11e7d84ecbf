#pragma once

#include "TagwoodSerialization.h"

#include <vector>

// The records that data objects are written as. For the library's own use.
namespace Tagwood_Serialization {

enum class RecordType : uint32_t { UInt = 2, Text = 9, Pair = 10, Vector = 11, Enumeration = 15 };

void writeType(Sink& sink, RecordType type);
/// Without a type code.
void writeNumber(Sink& sink, uint32_t number);
void writeRecord(Sink& sink, RecordType type, uint32_t number);
void writeText(Sink& sink, const std::string& text);

void readType(Source& source, RecordType type);
uint32_t readNumber(Source& source);
uint32_t readRecord(Source& source, RecordType type);
std::string readText(Source& source);
/// Takes memory as the bytes come in, since the size may be a lie.
std::vector<uint8_t> readBytes(Source& source, uint32_t size);

/// Hands small pieces on as large blocks. Made by the outermost object that is written; those inside use its buffer.
class BufferedSink : public Sink
{
public:
    explicit BufferedSink(Sink& sink) : _sink(sink) {}
    void writeX(const void* data, unsigned int size) override;
    void flush();

private:
    Sink& _sink;
    std::vector<uint8_t> _buffer;
};

template <typename Write> void writeBuffered(Sink& sink, const Write& write)
{
    if (dynamic_cast<BufferedSink*>(&sink)) {
        write(sink);
        return;
    }
    BufferedSink buffer(sink);
    write(buffer);
    buffer.flush();
}

/// Counts how deep trees lie in each other while they are read or written, so that no file can exhaust the stack.
class Nesting
{
public:
    Nesting() { ++_depth; }
    Nesting(const Nesting&) = delete;
    Nesting& operator=(const Nesting&) = delete;
    ~Nesting() { --_depth; }

    bool isTooDeep() const { return _depth > 256; }
    void check(const char* method) const;

private:
    static thread_local int _depth;
};
} // namespace Tagwood_Serialization
