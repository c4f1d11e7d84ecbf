#include "kxErrorOutput.h"
#include "kxFileNames.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <cstring>
#include <limits>

// Lenient as the texts need it: UTF-8 that encodes single surrogates is read, and single surrogates are written.

namespace {

using Byte = unsigned char;

// Texts are mostly ASCII, which is copied eight characters at a time.
const size_t blockSize = 8;

template <class Unit> using Block __attribute__((vector_size(blockSize * sizeof(Unit)))) = Unit;

template <class Unit> inline bool isAsciiBlock(const Unit* text)
{
    const KXuint64 otherBits = sizeof(Unit) == 1 ? 0x8080808080808080 : 0xff80ff80ff80ff80;
    KXuint64 words[sizeof(Unit)];
    std::memcpy(words, text, sizeof words);
    KXuint64 bits = 0;
    for (const KXuint64 word : words) {
        bits |= word;
    }
    return (bits & otherBits) == 0;
}

template <class Source, class Target> inline void copyBlock(const Source* source, Target* target)
{
    Block<Source> characters;
    std::memcpy(&characters, source, sizeof characters);
    const auto converted = __builtin_convertvector(characters, Block<Target>);
    std::memcpy(target, &converted, sizeof converted);
}

template <class Unit> Unit* allocateUnits(size_t count)
{
    return static_cast<Unit*>(KXAlloc(count * sizeof(Unit), KX_MEMORY_FATAL_RETURN_NULL));
}

bool isTrailing(Byte byte)
{
    return (byte & 0xc0) == 0x80;
}

/// The length of the character at the text, 0 when it is malformed. Never reads behind a terminating 0.
inline unsigned readCharacter(const Byte* text, uint32_t& character)
{
    const unsigned lead = text[0];
    if (lead < 0x80) {
        character = lead;
        return 1;
    }
    if (lead < 0xc2 || lead > 0xf4) {
        return 0;
    }
    const Byte lowest = lead == 0xe0 ? 0xa0 : lead == 0xf0 ? 0x90 : 0x80;
    const Byte highest = lead == 0xf4 ? 0x8f : 0xbf;
    if (text[1] < lowest || text[1] > highest) {
        return 0;
    }
    character = text[1] & 0x3fu;
    if (lead < 0xe0) {
        character |= (lead & 0x1f) << 6;
        return 2;
    }
    if (!isTrailing(text[2])) {
        return 0;
    }
    character = character << 6 | (text[2] & 0x3fu);
    if (lead < 0xf0) {
        character |= (lead & 0x0f) << 12;
        return 3;
    }
    if (!isTrailing(text[3])) {
        return 0;
    }
    character = character << 6 | (text[3] & 0x3fu) | (lead & 0x07) << 18;
    return 4;
}

inline void put(uint32_t*& target, uint32_t character)
{
    *target++ = character;
}

inline void put(uint16_t*& target, uint32_t character)
{
    if (character > 0xffff) {
        character -= 0x10000;
        *target++ = uint16_t(0xd800 + (character >> 10));
        character = 0xdc00 + (character & 0x3ff);
    }
    *target++ = uint16_t(character);
}

inline void put(char*& target, uint32_t character)
{
    *target++ = character > 0xff ? '?' : char(character);
}

/// Converts the text with its terminator; false when it is malformed.
template <class Unit> bool convertUTF8(const Byte* text, const Byte* end, Unit* target)
{
    while (text < end) {
        while (size_t(end - text) >= blockSize && isAsciiBlock(text)) {
            copyBlock(text, target);
            text += blockSize;
            target += blockSize;
        }
        // As many characters as the block may hold before the next look for ASCII.
        for (size_t i = 0; i < blockSize && text < end; ++i) {
            uint32_t character;
            const unsigned length = readCharacter(text, character);
            if (length == 0) {
                return false;
            }
            text += length;
            put(target, character);
        }
    }
    return true;
}

template <class Unit> Unit* convertUTF8(const char* text, const char* functionName)
{
    if (!text) {
        return nullptr;
    }
    const size_t size = std::strlen(text) + 1;
    Unit* result = allocateUnits<Unit>(size);
    const Byte* bytes = reinterpret_cast<const Byte*>(text);
    if (!result || convertUTF8(bytes, bytes + size, result)) {
        return result;
    }
    KXFree(result);
    if (functionName) {
        kx::KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=", functionName, KX_BAD_PARAMETER,
            "Input string is illegal/malformed, returning NULL", __FILE__, __LINE__);
    }
    return nullptr;
}

/// The number of units before the terminator, or -1 with a report when there is none within reach.
KXint64 lengthOfUTF16(const uint16_t* text, const char* functionName)
{
    const KXint64 limit = std::numeric_limits<int>::max();
    KXint64 length = 0;
    while (length < limit && text[length]) {
        ++length;
    }
    if (length < limit) {
        return length;
    }
    kx::KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", functionName, KX_BAD_PARAMETER,
        "Invalid input parameter, probably not correctly terminated, returning NULL", __FILE__, __LINE__);
    return -1;
}

bool isSurrogatePair(const uint16_t* text)
{
    return (text[0] & 0xfc00) == 0xd800 && (text[1] & 0xfc00) == 0xdc00;
}

size_t sizeInUTF8(const uint16_t* text, const uint16_t* end)
{
    size_t size = size_t(end - text);
    while (text < end) {
        while (size_t(end - text) >= blockSize && isAsciiBlock(text)) {
            text += blockSize;
        }
        for (size_t i = 0; i < blockSize && text < end; ++i, ++text) {
            size += (*text >= 0x80) + (*text >= 0x800);
            // Four bytes instead of twice three.
            if (isSurrogatePair(text)) {
                size -= 2;
            }
        }
    }
    return size;
}

inline char* putUTF8(char* target, uint32_t character)
{
    if (character < 0x80) {
        *target++ = char(character);
        return target;
    }
    if (character < 0x800) {
        *target++ = char(0xc0 | character >> 6);
    } else {
        if (character < 0x10000) {
            *target++ = char(0xe0 | character >> 12);
        } else {
            *target++ = char(0xf0 | character >> 18);
            *target++ = char(0x80 | (character >> 12 & 0x3f));
        }
        *target++ = char(0x80 | (character >> 6 & 0x3f));
    }
    *target++ = char(0x80 | (character & 0x3f));
    return target;
}
} // namespace

uint16_t* KXConvertUTF8ToUTF16(const char* text)
{
    KX_TRACE("KXConvertUTF8ToUTF16( )");
    return convertUTF8<uint16_t>(text, "KXConvertUTF8ToUTF16");
}

uint32_t* KXConvertUTF8ToUTF32(const char* text)
{
    KX_TRACE("KXConvertUTF8ToUTF32( )");
    return convertUTF8<uint32_t>(text, "KXConvertUTF8ToUTF32");
}

char* KXConvertUTF8ToLatin1(const char* text)
{
    KX_TRACE("KXConvertUTF8ToLatin1( )");
    return convertUTF8<char>(text, nullptr);
}

char* KXConvertUTF16ToUTF8(const uint16_t* text)
{
    KX_TRACE("KXConvertUTF16ToUTF8( )");
    const KXint64 length = text ? lengthOfUTF16(text, "KXConvertUTF16ToUTF8()") : -1;
    if (length < 0) {
        return nullptr;
    }
    const uint16_t* const end = text + length;
    char* result = allocateUnits<char>(sizeInUTF8(text, end) + 1);
    if (!result) {
        return nullptr;
    }
    char* target = result;
    while (text < end) {
        while (size_t(end - text) >= blockSize && isAsciiBlock(text)) {
            copyBlock(text, target);
            text += blockSize;
            target += blockSize;
        }
        for (size_t i = 0; i < blockSize && text < end; ++i) {
            uint32_t character = *text;
            if (isSurrogatePair(text)) {
                character = 0x10000 + ((character & 0x3ff) << 10) + (*++text & 0x3ff);
            }
            target = putUTF8(target, character);
            ++text;
        }
    }
    *target = 0;
    return result;
}

char* KXConvertUTF16ToLatin1(const uint16_t* text)
{
    KX_TRACE("KXConvertUTF16ToLatin1( )");
    const KXint64 length = text ? lengthOfUTF16(text, "KXConvertUTF16ToLatin1()") : -1;
    char* result = length < 0 ? nullptr : allocateUnits<char>(size_t(length) + 1);
    for (KXint64 i = 0; result && i <= length; ++i) {
        result[i] = text[i] > 0xff ? '?' : char(text[i]);
    }
    return result;
}

char* KXConvertLatin1ToUTF8(const char* text)
{
    KX_TRACE("KXConvertLatin1ToUTF8( )");
    const size_t length = text ? std::strlen(text) : 0;
    if (!text || length >= size_t(std::numeric_limits<int>::max())) {
        return nullptr;
    }
    size_t size = length + 1;
    for (size_t i = 0; i < length; ++i) {
        size += Byte(text[i]) >> 7;
    }
    char* result = allocateUnits<char>(size);
    char* target = result;
    for (size_t i = 0; result && i <= length; ++i) {
        target = putUTF8(target, Byte(text[i]));
    }
    return result;
}

uint16_t* KXConvertLatin1ToUTF16(const char* text)
{
    KX_TRACE("KXConvertLatin1ToUTF16( )");
    const size_t size = text ? std::strlen(text) + 1 : 0;
    if (!text || size >= size_t(std::numeric_limits<int>::max())) {
        return nullptr;
    }
    uint16_t* result = allocateUnits<uint16_t>(size);
    for (size_t i = 0; result && i < size; ++i) {
        result[i] = Byte(text[i]);
    }
    return result;
}

std::string kx::textOfFileName(const std::string& name)
{
    std::string text;
    for (size_t i = 0; i < name.size();) {
        const uint32_t firstStandIn = 0xef80, lastStandIn = 0xefff;
        uint32_t character = 0;
        const unsigned length = readCharacter(reinterpret_cast<const Byte*>(name.data()) + i, character);
        const bool isSurrogate = character >= 0xd800 && character < 0xe000;
        if (length && !isSurrogate && (character < firstStandIn || character > lastStandIn)) {
            text.append(name, i, length);
            i += length;
        } else {
            const Byte byte = Byte(name[i++]);
            text += {char(0xee), char(0xbc | byte >> 6), char(0x80 | (byte & 0x3f))};
        }
    }
    return text;
}

std::string kx::fileNameOfText(const std::string& text)
{
    std::string name;
    for (size_t i = 0; i < text.size(); ++i) {
        if (Byte(text[i]) == 0xee && i + 2 < text.size() && (Byte(text[i + 1]) & 0xfe) == 0xbe) {
            name += char((Byte(text[i + 1]) & 3) << 6 | (Byte(text[i + 2]) & 0x3f));
            i += 2;
        } else {
            name += text[i];
        }
    }
    return name;
}
