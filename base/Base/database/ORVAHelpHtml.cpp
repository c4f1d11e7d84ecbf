/*
 * Builds the small parts of generated help pages: escaped names and links, notes, comma lists and
 * tables. The functions for plain text escape it, and their results go unescaped into those that
 * take HTML, so text must be escaped exactly once on its way. Empty input mostly gives empty
 * output, which lets callers append results without asking first.
 */
#include "ORVAHelpHtml.h"

#include "ORVATree.h"

QString orvaTagValue(const ORVATree* node, const char* tag)
{
    const ORVATree* const entry = node->findLocalNoCase(QLatin1String(tag));
    return entry ? entry->getValue() : QString();
}

QString orvaRangeText(const QString& min, const QString& max)
{
    if (min.isEmpty()) {
        return max.isEmpty() ? QString() : QStringLiteral("at most ") + max;
    }
    // Both values go in with one call of arg(), so a "%2" inside the minimum is not taken for a
    // place to fill.
    return max.isEmpty() ? QStringLiteral("at least ") + min : QStringLiteral("%1 to %2").arg(min, max);
}

QString orvaHtmlCode(const QString& text)
{
    return text.isEmpty() ? text : QStringLiteral("<code>%1</code>").arg(text.toHtmlEscaped());
}

QString orvaHtmlName(const QString& text, const QString& anchor)
{
    // The id attribute brings its own leading space, so without an anchor the tag is a plain
    // "<b>".
    const QString id = anchor.isEmpty() ? anchor : QStringLiteral(" id=\"%1\"").arg(anchor.toHtmlEscaped());
    return QStringLiteral("<b%1>%2</b>").arg(id, text.toHtmlEscaped());
}

QString orvaHtmlLink(const QString& address, const QString& text)
{
    return QStringLiteral("<a href=\"%1\" target=\"_top\">%2</a>").arg(address.toHtmlEscaped(), text.toHtmlEscaped());
}

QString orvaHtmlNote(const QString& html)
{
    return QStringLiteral("<span class=\"note\">%1</span>").arg(html);
}

QString orvaHtmlListing(const char* label, const QStringList& items)
{
    if (items.isEmpty()) {
        return {};
    }
    return QStringLiteral("<p>%1 %2</p>\n")
        .arg(orvaHtmlNote(QString::fromUtf8(label) + QLatin1Char(':')), items.join(QLatin1String(", ")));
}

ORVAHelpTable::ORVAHelpTable(std::initializer_list<Column> columns)
{
    for (const Column& column : columns) {
        _head += QStringLiteral("<th align=\"left\" width=\"%1%\">%2</th>")
                     .arg(QString::number(column.percent), QString::fromUtf8(column.title));
    }
}

void ORVAHelpTable::addRow(const QStringList& cells)
{
    // The join supplies the inner cell borders: "a" and "b" give "<td>a</td><td>b</td>". The
    // number of cells is not compared with that of the columns.
    _rows += QStringLiteral("<tr><td>%1</td></tr>\n").arg(cells.join(QLatin1String("</td><td>")));
}

QString ORVAHelpTable::toHtml(const QString& heading) const
{
    // Without rows the heading is dropped, too.
    if (_rows.isEmpty()) {
        return {};
    }
    return (heading.isEmpty() ? heading : QStringLiteral("<h2>%1</h2>\n").arg(heading.toHtmlEscaped())) +
           QStringLiteral("<table class=\"list\" width=\"100%\" cellspacing=\"0\">\n<tr>") + _head +
           QLatin1String("</tr>\n") + _rows + QLatin1String("</table>\n");
}
