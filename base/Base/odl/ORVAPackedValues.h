#pragma once

#include "ORVAPackedInput.h"

#include <QByteArray>
#include <QString>

/// The values of a tree read from a binary file, in little space, until somebody asks for them.
class ORVAPackedValues
{
public:
    /// The values of so many bytes of input fit without being moved; memory that they leave free is never touched.
    explicit ORVAPackedValues(int64_t inputSize);

    /// Where the value lies: never 0, which stands for a value that could not be kept.
    uint32_t append(const ORVAPackedInput::Text& value);
    QByteArray takeBytes();

    static QString read(const QByteArray& bytes, uint32_t offset);

private:
    QByteArray _bytes;
    int _size = 1;
};
