#include "ORVAMessage.h"

#include "ORVABasics.h"
#include "ORVAKXInterface.h"
#include "ORVATree.h"

ORVAMessage::ORVAMessage(int type, const char* prefix, const char* name, const QByteArray& file, long line,
                         const QString& openingText, const QString& closingText)
    : _type(type)
    , _prefix(prefix)
    , _name(name)
    , _file(file)
    , _line(line)
    , _text(openingText)
    , _closingText(closingText)
{
}

ORVAMessage::~ORVAMessage()
{
    if (_globalDebugStream) {
        _text += _closingText;
        ORVAKXInterface::orvaDebugConstPrint(_type, _prefix, _name, _text.toUtf8().constData(), "", _file.constData(),
                                             _line);
    }
}

ORVAMessage& ORVAMessage::operator<<(const QString& text)
{
    _text += text;
    return *this;
}

ORVAMessage& ORVAMessage::operator<<(QLatin1String text)
{
    _text += text;
    return *this;
}

ORVAMessage& ORVAMessage::operator<<(QChar character)
{
    _text += character;
    return *this;
}

ORVAMessage& ORVAMessage::operator<<(const char* text)
{
    _text += QString::fromUtf8(text);
    return *this;
}

ORVAMessage& ORVAMessage::escaped(const QString& text)
{
    return *this << text.toHtmlEscaped();
}

ORVAMessage orvaError(const char* name, const char* file, long line)
{
    return ORVAMessage(2, "ORVAError: ", name, file, line);
}

ORVAMessage orvaWarning(const char* name, const char* file, long line)
{
    return ORVAMessage(1, "ORVAWarning: ", name, file, line);
}

ORVAMessage orvaInfo(const char* name)
{
    return ORVAMessage(1, "ORVAInfo: ", name, "", -1);
}

ORVAMessage orvaNodeMessage(const char* prefix, const ORVATree* node)
{
    const QString tag = node->getName() + QLatin1Char(' ') + node->getValue();
    return ORVAMessage(1, prefix, "", node->getFile().isEmpty() ? "(null)" : node->getFile().toUtf8(), node->getLine(),
                       orvaValString(tag.toHtmlEscaped()) + QLatin1String(" :<font color = red>"),
                       QStringLiteral("</font>"));
}

ORVAMessage orvaSemanticError(const ORVATree* node)
{
    return orvaNodeMessage("ORVASemanticError:", node);
}

ORVAMessage orvaSemanticWarning(const ORVATree* node)
{
    return orvaNodeMessage("ORVASemanticWarning:", node);
}
