/*
 * Splits a text into pieces, measures each with a QTextDocument and draws them from left to right.
 * The first call that needs the pieces goes through parts(), which keeps their HTML, alignment and
 * size in the row. The documents themselves live in a cache shared by all rows, so drawing asks
 * for them again and lays them out anew if they were dropped.
 */
#include "ORVASimpleRichTextRow.h"

#include <QAbstractTextDocumentLayout>
#include <QCache>
#include <QCoreApplication>
#include <QPainter>
#include <QTextDocument>
#include <QTextOption>
#include <QtMath>

namespace {

// Wide enough that ordinary lines break only where the text says so; the width really used comes
// from idealWidth().
constexpr int layoutWidth = 2048;
/// More than a screen shows at a time.
constexpr int keptDocuments = 1000;

const struct
{
    QLatin1String prefix;
    Qt::AlignmentFlag alignment;
} partAlignments[] = {
    {QLatin1String("<align=center>"), Qt::AlignVCenter},
    {QLatin1String("<align=bottom>"), Qt::AlignBottom},
    {QLatin1String("<align=top>"), Qt::AlignTop},
};

// The font is part of the key because it changes the layout. Each document costs 1, so the limit
// counts documents, and QCache deletes those it drops.
QCache<QPair<QString, QFont>, QTextDocument> laidOutParts(keptDocuments);

/// Valid until the next call.
QTextDocument* laidOut(const QString& html, const QFont& font)
{
    if (QTextDocument* known = laidOutParts.object({html, font})) {
        return known;
    }
    if (laidOutParts.isEmpty()) {
        // Fonts must go before the application object.
        qAddPostRoutine([] { laidOutParts.clear(); });
    }
    auto* const document = new QTextDocument;
    // The cache owns the document from here on.
    laidOutParts.insert({html, font}, document);
    document->setUndoRedoEnabled(false);
    document->setDocumentMargin(0);
    document->setDefaultFont(font);
    // Also text that runs to the left stands at the left, and not at the far end of the layout.
    QTextOption option = document->defaultTextOption();
    option.setAlignment(Qt::AlignLeft | Qt::AlignAbsolute);
    document->setDefaultTextOption(option);
    document->setHtml(html);
    document->setTextWidth(layoutWidth);
    return document;
}

} // namespace

const std::vector<ORVASimpleRichTextRow::Part>& ORVASimpleRichTextRow::parts() const
{
    // Text and font are fixed at construction, so sizes found once stay right.
    if (!_parts.empty()) {
        return _parts;
    }
    for (const QString& piece : _text.split(QStringLiteral("<split>"), Qt::SkipEmptyParts)) {
        Part part{piece, Qt::AlignTop, {}};
        for (const auto& known : partAlignments) {
            if (piece.startsWith(known.prefix)) {
                // The mark is cut off so that it does not reach the HTML. It counts only at the
                // very start of a piece, so one after a space stays in the text.
                part = {piece.mid(known.prefix.size()), known.alignment, {}};
            }
        }
        const QTextDocument* const document = laidOut(part.html, _font);
        // Fractions are rounded up, or the last pixels of a piece could be cut off.
        part.size = QSize(qCeil(document->idealWidth()), qCeil(document->size().height()));
        _parts.push_back(part);
    }
    return _parts;
}

int ORVASimpleRichTextRow::widthUsed() const
{
    // Three pieces 30, 40 and 50 pixels wide with a spacing of 4 take 128; a row without pieces
    // takes 0.
    int width = _spacing * qMax(0, count() - 1);
    for (const Part& part : parts()) {
        width += part.size.width();
    }
    return width;
}

int ORVASimpleRichTextRow::height() const
{
    int greatest = 0;
    for (const Part& part : parts()) {
        greatest = qMax(greatest, part.size.height());
    }
    return greatest;
}

void ORVASimpleRichTextRow::draw(
    QPainter* painter, int x, int y, const QRect& clip, const QPalette& palette, const QBrush* paper) const
{
    QAbstractTextDocumentLayout::PaintContext context;
    context.palette = palette;
    for (const Part& part : parts()) {
        // In a clip 20 pixels high, a piece of 14 leaves 6: it moves down by 6 at the bottom, by 3
        // in the centre and not at all at the top.
        const int room = clip.height() - part.size.height();
        const int offset = part.alignment == Qt::AlignBottom ? room : part.alignment == Qt::AlignVCenter ? room / 2 : 0;
        painter->save();
        // The clip is in the caller's coordinates, so it must be set before the painter is moved.
        painter->setClipRect(clip, Qt::IntersectClip);
        painter->translate(x, y + offset);
        if (paper) {
            painter->fillRect(QRect(QPoint(), part.size), *paper);
        }
        laidOut(part.html, _font)->documentLayout()->draw(painter, context);
        painter->restore();
        x += part.size.width() + _spacing;
    }
}
