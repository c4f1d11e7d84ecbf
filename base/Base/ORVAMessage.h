#pragma once

#include "ORVABaseExport.h"

#include <type_traits>
#include <QByteArray>
#include <QString>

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
    ORVAMessage(int type, const char* prefix, const char* name, const QByteArray& file, long line,
                const QString& openingText = QString(), const QString& closingText = QString());
    ORVAMessage(const ORVAMessage&) = delete;
    ORVAMessage& operator=(const ORVAMessage&) = delete;
    ~ORVAMessage();

    ORVAMessage& operator<<(const QString& text);
    ORVAMessage& operator<<(QLatin1String text);
    ORVAMessage& operator<<(QChar character);
    /// UTF-8
    ORVAMessage& operator<<(const char* text);
    ORVAMessage& operator<<(const QByteArray& text) { return *this << text.constData(); }

    template <class Number, class = std::enable_if_t<std::is_arithmetic_v<Number>>>
    ORVAMessage& operator<<(Number number)
    {
        return *this << QString::number(number);
    }

    /// Text from outside, shown as it stands.
    ORVAMessage& escaped(const QString& text);

private:
    int _type;
    const char* _prefix;
    const char* _name;
    QByteArray _file;
    long _line;
    QString _text;
    QString _closingText;
};

// The source position is that of the caller.

[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaError(const char* name, const char* file = __builtin_FILE(),
                                                    long line = __builtin_LINE());
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaWarning(const char* name, const char* file = __builtin_FILE(),
                                                      long line = __builtin_LINE());
/// Shown without a source position.
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaInfo(const char* name = "InfoConst");

// Messages about a definition: they name the node (tag and value) and link to its place in the source file.

/// prefix: "ORVASemanticError:", "ORVASemanticWarning:", "ORVASemanticInfo:", "ORVAParserError: ", ...
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaNodeMessage(const char* prefix, const ORVATree* node);
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaSemanticError(const ORVATree* node);
[[nodiscard]] ORVABASE_EXPORT ORVAMessage orvaSemanticWarning(const ORVATree* node);
