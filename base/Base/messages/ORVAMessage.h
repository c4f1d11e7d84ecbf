#pragma once

#include "ORVABaseExport.h"

#include <QByteArray>
#include <QString>
#include <string>
#include <type_traits>

class ORVATree;

/// One message to the diagnosis, printed when the object dies at the end of the statement:
///
///     orvaError("ORVAFile") << "error reading file " << path;
///
/// The text is HTML: write what comes from outside with escaped(). Any thread.
class ORVABASE_EXPORT ORVAMessage
{
public:
    /// type and prefix as for ORVAKXInterface::orvaDebugConstPrint; name is the reporting class or function.
    /// The message stands between the two texts.
    ORVAMessage(
        int type, const char* prefix, const char* name, const QByteArray& file, long line,
        const QString& openingText = QString(), const char* closingText = "");
    ORVAMessage(const ORVAMessage&) = delete;
    ORVAMessage& operator=(const ORVAMessage&) = delete;
    ~ORVAMessage();

    ORVAMessage& operator<<(const QString& text);
    ORVAMessage& operator<<(QLatin1String text);
    ORVAMessage& operator<<(QChar character);
    /// UTF-8
    ORVAMessage& operator<<(const char* text);
    ORVAMessage& operator<<(const QByteArray& text) { return *this << text.constData(); }
    ORVAMessage& operator<<(const std::string& text) { return *this << text.c_str(); }

    ORVAMessage& operator<<(char character);

    template <class Number, class = std::enable_if_t<std::is_arithmetic_v<Number>>>
    ORVAMessage& operator<<(Number number)
    {
        if constexpr (std::is_floating_point_v<Number>) {
            return *this << QByteArray::number(double(number));
        } else {
            return *this << std::to_string(number);
        }
    }

    /// Text from outside, shown as it stands.
    ORVAMessage& escaped(const QString& text);

private:
    int _type;
    const char* _prefix;
    const char* _name;
    QByteArray _file;
    long _line;
    std::string _text;
    const char* _closingText;
};

// The source position is that of the caller.

[[nodiscard]] ORVABASE_EXPORT ORVAMessage
orvaError(const char* name, const char* file = __builtin_FILE(), long line = __builtin_LINE());
[[nodiscard]] ORVABASE_EXPORT ORVAMessage
orvaWarning(const char* name, const char* file = __builtin_FILE(), long line = __builtin_LINE());
/// Shown without a source position.
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaInfo(const char* name = "InfoConst");

// Messages about a definition: they name the node (tag and value) and link to its place in the source file.

/// prefix: "ORVASemanticError:", "ORVASemanticWarning:", "ORVASemanticInfo:", "ORVAParserError: ", ...
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaNodeMessage(const char* prefix, const ORVATree* node);
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaSemanticError(const ORVATree* node);
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaSemanticWarning(const ORVATree* node);
