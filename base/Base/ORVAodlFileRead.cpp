#include "ORVAodlFileRead.h"

#include "ORVAFile.h"

#include <cstring>

bool ORVAodlFileRead::readFile(const QString& path)
{
    setByteArray(ORVAFile::readFileAsBytes(path, false));
    const bool complete = !_bytes.isNull() || !ORVAFile::exists(path) ||
                          (!ORVAFile::isDir(path) && ORVAFile::isReadable(path) && ORVAFile::fileSize(path) == 0);
    if (std::memchr(_bytes.constData(), '\r', static_cast<size_t>(_bytes.size()))) {
        _bytes.replace("\r\n", "\n");
    }
    return complete;
}

void ORVAodlFileRead::setString(const QString& text)
{
    setByteArray(text.toLatin1());
}

void ORVAodlFileRead::setByteArray(const QByteArray& bytes)
{
    _bytes = bytes;
    _position = 0;
}

uint8_t ORVAodlFileRead::get()
{
    const uint8_t byte = peek();
    next();
    return byte;
}

void ORVAodlFileRead::next()
{
    if (!eof()) {
        ++_position;
    }
}

void ORVAodlFileRead::prev()
{
    if (_position > 0) {
        --_position;
    }
}

bool ORVAodlFileRead::put(uint8_t byte)
{
    if (eof()) {
        return false;
    }
    _bytes[_position] = static_cast<char>(byte);
    ++_position;
    return true;
}

bool ORVAodlFileRead::seek(int offset)
{
    if (offset < 0 || offset >= getSize()) {
        return false;
    }
    _position = offset;
    return true;
}
