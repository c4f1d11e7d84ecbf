#include "ORVAFileNameCodec.h"

#include "kxFileNames.h"

void ORVAFileNameCodec::install()
{
    if (const QTextCodec* const codec = codecForLocale(); codec && codec->name() == "UTF-8") {
        // Qt owns all codecs.
        setCodecForLocale(new ORVAFileNameCodec(*codec));
    }
}

QString ORVAFileNameCodec::convertToUnicode(const char* bytes, int size, ConverterState* state) const
{
    return state ? _utf8.toUnicode(bytes, size, state)
                 : QString::fromStdString(kx::textOfFileName(std::string(bytes, size_t(size))));
}

QByteArray ORVAFileNameCodec::convertFromUnicode(const QChar* text, int size, ConverterState* state) const
{
    return state ? _utf8.fromUnicode(text, size, state)
                 : QByteArray::fromStdString(kx::fileNameOfText(QString::fromRawData(text, size).toStdString()));
}
