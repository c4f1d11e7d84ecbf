#pragma once

// What the generated help pages are put together from. They keep to the HTML that Qt's rich text shows too.

#include "ORVABaseExport.h"

#include <initializer_list>
#include <QStringList>

class ORVATree;

/// The value of the child with that tag in any letter case; empty without one.
QString orvaTagValue(const ORVATree* node, const char* tag);
/// "0 to 1", "at least 0" or "at most 1".
QString orvaRangeText(const QString& min, const QString& max);

// These take plain text.
ORVABASE_EXPORT QString orvaHtmlCode(const QString& text);
/// What a row is about; links can lead to it by the anchor.
ORVABASE_EXPORT QString orvaHtmlName(const QString& text, const QString& anchor = QString());
ORVABASE_EXPORT QString orvaHtmlLink(const QString& address, const QString& text);

// These take HTML.
ORVABASE_EXPORT QString orvaHtmlNote(const QString& html);
/// "Label: a, b, c"; nothing without items.
ORVABASE_EXPORT QString orvaHtmlListing(const char* label, const QStringList& items);

class ORVABASE_EXPORT ORVAHelpTable
{
public:
    struct Column
    {
        const char* title;
        int percent;
    };

    ORVAHelpTable(std::initializer_list<Column> columns);

    /// Takes HTML.
    void addRow(const QStringList& cells);
    /// Empty without rows.
    QString toHtml(const QString& heading = QString()) const;

private:
    QString _head;
    QString _rows;
};
