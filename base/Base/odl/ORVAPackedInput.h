#pragma once

#include <QIODevice>
#include <QString>
#include <QtEndian>

#include <cstdint>
#include <vector>

/// What a device has from its position on, read a piece at a time.
class ORVAPackedInput
{
public:
    /// UTF-16 in big-endian order.
    struct Text
    {
        const char* begin = nullptr;
        int size = 0;

        QString toString() const
        {
            QString result(size / 2, Qt::Uninitialized);
            qFromBigEndian<quint16>(begin, size / 2, result.data());
            return result;
        }
    };

    explicit ORVAPackedInput(QIODevice* device) : _device(device), _unread(device->bytesAvailable()) {}

    /// The next bytes, valid until the next call; null when there are not so many.
    const char* takeBytes(size_t size)
    {
        if (size > static_cast<size_t>(_end - _at) && !readPiece(size)) {
            return nullptr;
        }
        const char* const bytes = _at;
        _at += size;
        return bytes;
    }

    template <class Number> bool take(Number& number)
    {
        const char* const bytes = takeBytes(sizeof number);
        if (bytes) {
            number = qFromBigEndian<Number>(bytes);
        }
        return bytes;
    }

    bool take(Text& text)
    {
        uint32_t size = 0;
        if (!take(size)) {
            return false;
        }
        text.size = size == noText ? 0 : static_cast<int>(size);
        text.begin = text.size >= 0 && text.size % 2 == 0 ? takeBytes(static_cast<size_t>(text.size)) : nullptr;
        return text.begin;
    }

    bool has(int64_t size) const { return size - (_end - _at) <= _unread; }

    /// Leaves the device behind the last byte taken.
    void finish()
    {
        if (!_device->isSequential()) {
            _device->seek(_device->pos() - (_end - _at));
        }
    }

private:
    bool readPiece(size_t wanted);

    static constexpr uint32_t noText = 0xFFFFFFFF;

    QIODevice* _device;
    int64_t _unread;
    std::vector<char> _piece;
    const char* _at = nullptr;
    const char* _end = nullptr;
};
