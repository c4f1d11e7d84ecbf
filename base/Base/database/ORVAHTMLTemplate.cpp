/*
 * Splits the text of a page into plain pieces and placeholders, and sets values into style
 * patterns. The constructor walks the text once and keeps the pieces in their order, so that
 * filling a page only has to join them. A placeholder carries its pattern with it, and the style
 * tree is not needed after construction.
 */
#include "ORVAHTMLTemplate.h"

#include "ORVATree.h"

#include <algorithm>

ORVAHTMLTemplate::ORVAHTMLTemplate(
    const QString& text, const ORVATree* styles, const std::function<void(const QString&)>& warn)
{
    int done = 0;
    int at = 0;
    QString last;
    // A "(" at index 0 is passed over, as it has no "$" or "@" before it. "Hi $(A)[b]!" becomes
    // the pieces "Hi ", "$(A)[b]" and "!".
    while ((at = text.indexOf(QLatin1Char('('), at + 1)) > 0) {
        const QChar kind = text[at - 1];
        if (kind != QLatin1Char('$') && kind != QLatin1Char('@')) {
            continue;
        }
        const int start = at - 1;
        int end = text.indexOf(QLatin1Char(')'), at) + 1;
        if (end == 0) {
            // The name told is that of the placeholder before this one. The rest of the text stays
            // plain.
            warn(QStringLiteral("Variable %1 Variable-Error, missing \")\"").arg(last));
            break;
        }
        Placeholder placeholder;
        placeholder.name = last = text.mid(start, end - start);
        placeholder.pattern = QStringLiteral("%0");
        if (end < text.size() && text[end] == QLatin1Char('[')) {
            const int styleEnd = text.indexOf(QLatin1Char(']'), end);
            if (styleEnd < 0) {
                warn(QStringLiteral("Variable %1 Style-Error, missing \"]\"").arg(last));
            } else {
                placeholder.style = text.mid(end + 1, styleEnd - end - 1);
                end = styleEnd + 1;
                if (const ORVATree* style = styles->findLocal(placeholder.style)) {
                    placeholder.pattern = style->getValue();
                } else if (kind == QLatin1Char('$')) {
                    // Only values need a known style. For a list the name is kept for the fill
                    // callback, with "%0" as the pattern.
                    warn(QStringLiteral("Variable %1 Unknown Style %2").arg(last, placeholder.style));
                }
            }
        }
        _pieces.push_back({text.mid(done, start - done), std::nullopt});
        _pieces.push_back({text.mid(start, end - start), placeholder});
        done = end;
        at = end - 1;
    }
    _pieces.push_back({text.mid(done), std::nullopt});
}

bool ORVAHTMLTemplate::contains(const QString& name) const
{
    return std::any_of(_pieces.begin(), _pieces.end(), [&](const Piece& piece) {
        return piece.placeholder && piece.placeholder->name == name;
    });
}

QString ORVAHTMLTemplate::Placeholder::styled(const QStringList& items) const
{
    QString result;
    for (int i = 0; i < pattern.size(); ++i) {
        // A single digit counts: "%10" is item 1 and then "0". With the items "a" and "b", "%1:
        // %0" gives "b: a".
        const int item = i + 1 < pattern.size() && pattern[i] == QLatin1Char('%') ? pattern[i + 1].unicode() - '0' : -1;
        if (item < 0 || item > 9) {
            result += pattern[i];
            continue;
        }
        result += items.value(item);
        ++i;
    }
    return result;
}
