#pragma once

#include <QTextCodec>

/// Lets Qt open files whose names are no UTF-8. See kxFileNames.h for their texts.
class ORVAFileNameCodec : public QTextCodec
{
public:
    /// For the whole process, where the system's names are UTF-8.
    static void install();

    QByteArray name() const override { return "orvane-file-names"; }
    int mibEnum() const override { return -1; }

protected:
    QString convertToUnicode(const char* bytes, int size, ConverterState* state) const override;
    QByteArray convertFromUnicode(const QChar* text, int size, ConverterState* state) const override;

private:
    explicit ORVAFileNameCodec(const QTextCodec& utf8) : _utf8(utf8) {}

    /// For the contents of files, which come in pieces.
    const QTextCodec& _utf8;
};
