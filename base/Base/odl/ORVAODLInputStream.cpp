/*
 * Holds a byte array and a read position that its methods keep between zero and the size, so that
 * reading at the end yields 0xFF.
 */
#include "ORVAODLInputStream.h"

#include "ORVAFile.h"

namespace {

constexpr uint8_t endByte = 0xFF;

}

void ORVAODLInputStream::setString(const QString& text)
{
    setByteArray(text.toLatin1());
}

void ORVAODLInputStream::setByteArray(const QByteArray& bytes)
{
    _bytes = bytes;
    _position = 0;
}

bool ORVAODLInputStream::readFile(const QString& path)
{
    setByteArray(ORVAFile::readFileAsBytes(path, true));
    // An empty array that is not null counts as a successful read.
    return !_bytes.isNull() || !ORVAFile::exists(path);
}

uint8_t ORVAODLInputStream::get()
{
    const uint8_t byte = peek();
    next();
    return byte;
}

uint8_t ORVAODLInputStream::peek(int ahead) const
{
    return ahead < getSize() - _position ? static_cast<uint8_t>(_bytes[_position + ahead]) : endByte;
}

void ORVAODLInputStream::next()
{
    if (!eof()) {
        ++_position;
    }
}

void ORVAODLInputStream::prev()
{
    if (_position > 0) {
        --_position;
    }
}

bool ORVAODLInputStream::seek(int offset)
{
    // The end is no valid target, so seek(0) fails in an empty stream.
    if (offset < 0 || offset >= getSize()) {
        return false;
    }
    _position = offset;
    return true;
}
