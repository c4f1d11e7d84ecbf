#pragma once

#include "ORVATree.h"

#include <array>
#include <cstdint>
#include <cstring>

/// The interned names of the bytes that an input has for them, so that a name that comes again is not decoded again.
class ORVANameCache
{
public:
    /// decode() gives the name of a text that is not in the cache.
    template <class Decode> const QString* find(const char* text, size_t size, const Decode& decode)
    {
        if (size > longestText) {
            return ORVATree::constString(decode());
        }
        Entry& entry = _entries[hash(text, size) % _entries.size()];
        if (!entry.name || entry.size != size || std::memcmp(entry.text, text, size) != 0) {
            entry.name = ORVATree::constString(decode());
            entry.size = size;
            std::memcpy(entry.text, text, size);
        }
        return entry.name;
    }

private:
    static constexpr size_t longestText = 32;

    struct Entry
    {
        const QString* name = nullptr;
        size_t size = 0;
        char text[longestText];
    };

    template <class Word> static uint64_t load(const char* at)
    {
        Word word;
        std::memcpy(&word, at, sizeof word);
        return word;
    }

    /// Of the first and the last bytes, which is enough to tell most names apart.
    static size_t hash(const char* text, size_t size)
    {
        uint64_t ends = 0;
        if (size >= 8) {
            ends = load<uint64_t>(text) * 31 + load<uint64_t>(text + size - 8);
        } else if (size >= 4) {
            ends = load<uint32_t>(text) * 31 + load<uint32_t>(text + size - 4);
        } else if (size > 0) {
            ends = (load<uint8_t>(text) * 31 + load<uint8_t>(text + size / 2)) * 31 + load<uint8_t>(text + size - 1);
        }
        return ((ends + size) * 0x9E3779B97F4A7C15u) >> 40;
    }

    std::array<Entry, 256> _entries;
};
