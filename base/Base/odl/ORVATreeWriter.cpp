// How a tree is written as text.

#include "ORVAEncodings.h"
#include "ORVATree.h"

#include "ORVAMessage.h"

#include <QTextStream>

#include <algorithm>
#include <ostream>

// The text forms of a tree.

namespace {

constexpr int indentation = 2;
constexpr int manyChildren = 3;
constexpr int manyDescendants = 8;

QString indentBlanks(int level, int indent)
{
    return QString((level - 1) * indent, QLatin1Char(' '));
}

bool needsQuotes(const QString& text)
{
    static const QString marks = QStringLiteral(" \t\r\f\n\"*@\\{}=");
    return text.startsWith(QLatin1String("//")) ||
           std::any_of(text.begin(), text.end(), [](QChar character) { return marks.contains(character); });
}

bool fitsLatin1(const ORVATree* tree)
{
    const ORVATreeChildren& nodes = tree->children();
    return std::all_of(nodes.begin(), nodes.end(), [](const ORVATree* child) {
        return orvaFitsLatin1(child->getName()) && orvaFitsLatin1(child->getValue()) && fitsLatin1(child);
    });
}

} // namespace

QString ORVATree::escapeString(const QString& text)
{
    if (!needsQuotes(text)) {
        return text;
    }
    QString escaped = text;
    escaped.replace(QLatin1Char('\\'), QLatin1String("\\\\"));
    // Files are read with "\r\n" as one line end; the backslash keeps the two characters apart.
    escaped.replace(QLatin1String("\r\n"), QLatin1String("\r\\\n"));
    if (!escaped.contains(QLatin1Char('"')) && !escaped.startsWith(QLatin1Char('*'))) {
        return QLatin1Char('"') + escaped + QLatin1Char('"');
    }
    escaped.replace(QLatin1String("*\""), QLatin1String("*\\\""));
    return QLatin1String("\"*") + escaped + QLatin1String("*\"");
}

void ORVATree::writeToTextStream(int encoding, QTextStream& stream, bool header) const
{
    if (encoding != Latin1 && encoding != Utf8) {
        orvaError("ORVATree") << "unsupported encoding, writing latin1";
        encoding = Latin1;
    }
    if (encoding == Latin1 && !fitsLatin1(this)) {
        encoding = Utf8;
        header = true;
    }
    stream.setCodec(encoding == Utf8 ? "UTF-8" : "ISO-8859-1");
    if (header) {
        stream << "// ODL v1 " << (encoding == Utf8 ? "utf8" : "latin1") << '\n';
    }
    writeToTextStream(stream, 0, indentation);
}

void ORVATree::writeToTextStream(QTextStream& stream, int level, int indent) const
{
    if (level > 0) {
        const QString value = escapeString(getValue());
        stream << indentBlanks(level, indent) << escapeString(getName());
        if (count() == 0) {
            stream << " = " << (value.isEmpty() ? QStringLiteral("\"\"") : value) << '\n';
            return;
        }
        stream << ' ' << value << " {\n";
    }
    for (const ORVATree* child : children()) {
        child->writeToTextStream(stream, level + 1, indent);
    }
    if (level > 0) {
        stream << indentBlanks(level, indent) << "}\n";
    }
}

QString ORVATree::writeToString() const
{
    QString text;
    QTextStream stream(&text);
    writeToTextStream(stream, 0, indentation);
    stream.flush();
    return text;
}

bool ORVATree::printToStream(
    std::ostream& stream, int number, bool useUnresolved, bool printAll, int level, int indent) const
{
    QByteArray marker;
    if (level > 0) {
        const QString& unresolved = getUnresolvedValue();
        const QByteArray name = escapeString(getName()).toLatin1();
        const QByteArray value =
            escapeString(useUnresolved && !unresolved.isEmpty() ? unresolved : getValue()).toLatin1();
        stream << indentBlanks(level, indent).toLatin1().constData() << name.constData() << ' ';
        if (count() == 0) {
            stream << "= " << (value.isEmpty() ? "\"\"" : value.constData()) << '\n';
            return true;
        }
        stream << value.constData() << " {\n";
        marker = "   //<odl> " + name + ' ' + value;
    }
    for (const ORVATree* child : children()) {
        child->printToStream(stream, number, useUnresolved, printAll, level + 1, indent);
        if (child->count() > manyChildren) {
            stream << '\n';
        }
    }
    if (level > 0) {
        stream << indentBlanks(level, indent).toLatin1().constData() << '}'
               << (deepCount() >= manyDescendants ? marker.constData() : "") << '\n';
    }
    return true;
}
