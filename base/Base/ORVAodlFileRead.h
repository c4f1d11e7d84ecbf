#pragma once

#include "ORVABaseExport.h"

#include <QByteArray>
#include <QString>

/// The bytes that the parser reads, from a file, an archive or a text.
class ORVABASE_EXPORT ORVAodlFileRead
{
public:
    /// False when the file exists but could not be read in full; a missing file reads as empty.
    bool readFile(const QString& path);
    /// Takes the Latin-1 bytes of the text.
    void setString(const QString& text);
    void setByteArray(const QByteArray& bytes);

    /// The byte at the position; 0xFF at the end, where eof() tells it from a byte of that value.
    uint8_t peek() const { return eof() ? endByte : static_cast<uint8_t>(_bytes[_position]); }
    uint8_t get();
    void next();
    void prev();
    bool put(uint8_t byte);
    bool seek(int offset);
    int tell() const { return _position; }
    int getSize() const { return _bytes.size(); }
    bool eof() const { return _position >= _bytes.size(); }
    const QByteArray& data() const { return _bytes; }

private:
    static constexpr uint8_t endByte = 0xFF;

    QByteArray _bytes;
    int _position = 0;
};
