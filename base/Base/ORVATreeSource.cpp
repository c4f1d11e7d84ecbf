#include "ORVAODLScanner.h"
#include "ORVATree.h"

#include <cstring>

QString ORVATree::Source::value(uint32_t offset) const
{
    if (form == Packed) {
        return packedValue(offset);
    }
    const char* const begin = bytes.constData() + offset;
    ORVAODLScanner scanner(begin, bytes.constData() + bytes.size());
    const ORVAODLToken token = scanner.next();
    return decode(token.text, token.size);
}

QString ORVATree::Source::decode(const char* text, int size) const
{
    if (form == Latin1Text) {
        return QString::fromLatin1(text, size);
    }
    // The decoder takes a byte order mark at the beginning for no part of the text.
    const bool hasMark = size >= 3 && std::memcmp(text, "\xEF\xBB\xBF", 3) == 0;
    const QString decoded = QString::fromUtf8(text, size);
    return hasMark ? QChar(QChar::ByteOrderMark) + decoded : decoded;
}
