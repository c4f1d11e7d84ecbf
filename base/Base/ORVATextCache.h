#pragma once

#include <array>
#include <cstdint>
#include <cstring>

/// Remembers what the last texts of an input were decoded to, since names and short values come again and again.
///
/// The texts are not copied: the input must outlive the cache.
template <class Result, size_t entryCount>
class ORVATextCache
{
public:
    /// decode() is called for a text that is not in the cache.
    template <class Decode>
    const Result& find(const char* text, int size, const Decode& decode)
    {
        Entry& entry = _entries[hash(text, size) % entryCount];
        if (entry.size != size || std::memcmp(entry.text, text, static_cast<size_t>(size)) != 0) {
            entry.result = decode();
            entry.text = text;
            entry.size = size;
        }
        return entry.result;
    }

private:
    struct Entry {
        const char* text = nullptr;
        int size = -1;
        Result result{};
    };

    template <class Word>
    static uint64_t load(const char* at)
    {
        Word word;
        std::memcpy(&word, at, sizeof word);
        return word;
    }

    /// Of the ends of the text, which is enough to tell short texts apart.
    static size_t hash(const char* text, int size)
    {
        uint64_t ends = 0;
        if (size >= 8) {
            ends = load<uint64_t>(text) * 31 + load<uint64_t>(text + size - 8);
        } else if (size >= 4) {
            ends = load<uint32_t>(text) * 31 + load<uint32_t>(text + size - 4);
        } else if (size > 0) {
            ends = load<uint8_t>(text) * 31 * 31 + load<uint8_t>(text + size / 2) * 31 + load<uint8_t>(text + size - 1);
        }
        return ((ends + static_cast<uint64_t>(size)) * 0x9E3779B97F4A7C15u) >> 40;
    }

    std::array<Entry, entryCount> _entries;
};
