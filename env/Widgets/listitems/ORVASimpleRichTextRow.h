#pragma once

#include "ORVAWidgetsExport.h"

#include <QFont>
#include <QSize>
#include <QString>

#include <vector>

class QBrush;
class QPainter;
class QPalette;
class QRect;

/// Pieces of rich text side by side, separated by "<split>" in the text.
///
/// A piece stands at the top unless it begins with "<align=center>" or "<align=bottom>". Nothing is laid out before it
/// is measured or drawn, and only sizes are kept, so long lists can hold many rows.
class ORVAWIDGETS_EXPORT ORVASimpleRichTextRow
{
public:
    ORVASimpleRichTextRow(const QString& text, const QFont& font) : _text(text), _font(font) {}

    const QFont& font() const { return _font; }
    /// The number of pieces.
    int count() const { return int(parts().size()); }
    void setSpacing(int pixels) { _spacing = pixels; }
    int widthUsed() const;
    int height() const;
    /// The pieces are aligned within the clip rectangle's height. The paper may be null.
    void draw(QPainter* painter, int x, int y, const QRect& clip, const QPalette& palette, const QBrush* paper) const;

private:
    struct Part
    {
        QString html;
        Qt::AlignmentFlag alignment;
        QSize size;
    };

    const std::vector<Part>& parts() const;

    QString _text;
    QFont _font;
    mutable std::vector<Part> _parts;
    int _spacing = 4;
};
