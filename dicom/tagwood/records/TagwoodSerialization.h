#pragma once

#include "TagwoodExport.h"

#include <cstdint>
#include <cstdio>
#include <string>

/// Writing data objects as typed records to a sink, and reading them back from a source.
namespace Tagwood_Serialization {

class Sink;
class Source;

class TAGWOOD_EXPORT Serializable
{
public:
    virtual void serializeX(Sink& sink) const = 0;
    virtual ~Serializable() = default;
};

class TAGWOOD_EXPORT Deserializable
{
public:
    /// Replaces the object's content. After an exception it holds what was read until then.
    virtual void deserializeX(Source& source) = 0;
    virtual ~Deserializable() = default;
};

class TAGWOOD_EXPORT Sink
{
public:
    virtual ~Sink() = default;
    virtual void writeX(const void* data, unsigned int size) = 0;
};

class TAGWOOD_EXPORT Source
{
public:
    virtual ~Source() = default;
    /// Reads exactly that many bytes or throws.
    virtual void readX(void* data, unsigned int size) = 0;
    virtual void rewind() = 0;

    /// Throws when the next type code is another one.
    void readTypeX(uint32_t expected);
};

/// Writes to a file without a buffer, so that a full disk is reported by the call that meets it.
class TAGWOOD_EXPORT FileSink : public Sink
{
public:
    explicit FileSink(std::string fileName);
    FileSink(const FileSink&) = delete;
    FileSink& operator=(const FileSink&) = delete;
    ~FileSink() override;

    void writeX(const void* data, unsigned int size) override;

private:
    int _file;
};

class TAGWOOD_EXPORT FileSource : public Source
{
public:
    explicit FileSource(std::string fileName);
    FileSource(const FileSource&) = delete;
    FileSource& operator=(const FileSource&) = delete;
    ~FileSource() override;

    void readX(void* data, unsigned int size) override;
    void rewind() override;

private:
    FILE* _file;
};
} // namespace Tagwood_Serialization
