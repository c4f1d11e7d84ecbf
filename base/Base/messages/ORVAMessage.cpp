#include "ORVAMessage.h"

#include "ORVABasics.h"
#include "ORVAKXInterface.h"
#include "ORVATree.h"

#include <cstring>

namespace {

/// The names of our sources live as long as the program.
QByteArray fileName(const char* file)
{
    return QByteArray::fromRawData(file, int(std::strlen(file)));
}

} // namespace

ORVAMessage::ORVAMessage(
    int type, const char* prefix, const char* name, const QByteArray& file, long line, const QString& openingText,
    const char* closingText)
    : _type(type), _prefix(prefix), _name(name), _file(file), _line(line), _closingText(closingText)
{
    _text.reserve(200);
    *this << openingText;
}

ORVAMessage::~ORVAMessage()
{
    if (_globalDebugStream) {
        _text += _closingText;
        ORVAKXInterface::orvaDebugConstPrint(_type, _prefix, _name, _text.c_str(), "", _file.constData(), _line);
    }
}

ORVAMessage& ORVAMessage::operator<<(const QString& text)
{
    return text.isEmpty() ? *this : *this << text.toUtf8();
}

ORVAMessage& ORVAMessage::operator<<(QLatin1String text)
{
    return *this << QString(text);
}

ORVAMessage& ORVAMessage::operator<<(QChar character)
{
    return *this << QString(character);
}

ORVAMessage& ORVAMessage::operator<<(char character)
{
    _text += character;
    return *this;
}

ORVAMessage& ORVAMessage::operator<<(const char* text)
{
    _text += text;
    return *this;
}

ORVAMessage& ORVAMessage::escaped(const QString& text)
{
    return *this << text.toHtmlEscaped();
}

ORVAMessage orvaError(const char* name, const char* file, long line)
{
    return ORVAMessage(2, "ORVAError: ", name, fileName(file), line);
}

ORVAMessage orvaWarning(const char* name, const char* file, long line)
{
    return ORVAMessage(1, "ORVAWarning: ", name, fileName(file), line);
}

ORVAMessage orvaInfo(const char* name)
{
    return ORVAMessage(1, "ORVAInfo: ", name, "", -1);
}

ORVAMessage orvaNodeMessage(const char* prefix, const ORVATree* node)
{
    const QString tag = node->getName() + QLatin1Char(' ') + node->getValue();
    return ORVAMessage(
        1, prefix, "", node->getFile().isEmpty() ? "(null)" : node->getFile().toUtf8(), node->getLine(),
        orvaValString(tag) + QLatin1String(" :<font color = red>"), "</font>");
}

ORVAMessage orvaSemanticError(const ORVATree* node)
{
    return orvaNodeMessage("ORVASemanticError:", node);
}

ORVAMessage orvaSemanticWarning(const ORVATree* node)
{
    return orvaNodeMessage("ORVASemanticWarning:", node);
}
