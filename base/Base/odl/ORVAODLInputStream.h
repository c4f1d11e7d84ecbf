#pragma once

#include "ORVABaseExport.h"

#include <QByteArray>
#include <QString>

/// The bytes that the editor's tokenizers read; offsets into it are character indices of the Latin-1 text.
class ORVABASE_EXPORT ORVAODLInputStream
{
public:
    /// Characters beyond Latin-1 become "?".
    void setString(const QString& text);
    void setByteArray(const QByteArray& bytes);
    /// False when the file exists but cannot be read in full. The stream is empty then, as it is for a missing file.
    bool readFile(const QString& path);

    /// The byte at the position; 0xFF at the end, where eof() tells it from a byte of that value.
    uint8_t get();
    uint8_t peek(int ahead = 0) const;
    void next();
    void prev();
    bool seek(int offset);
    int tell() const { return _position; }
    int getSize() const { return _bytes.size(); }
    bool eof() const { return _position >= _bytes.size(); }
    const QByteArray& data() const { return _bytes; }

protected:
    QByteArray _bytes;
    int _position = 0;
};
