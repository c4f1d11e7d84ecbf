#include "ORVAParenthesisMatcher.h"

#include "ORVADarkColors.h"
#include "ORVATextBlockUserData.h"

#include <QTextEdit>

namespace {

const QVector<ORVAParenthesisInfo>& bracketsOf(const QTextBlock& block)
{
    static const QVector<ORVAParenthesisInfo> none;
    const auto* const data = static_cast<const ORVATextBlockUserData*>(block.userData());
    return data ? data->parentheses : none;
}

/// -1 when the line has no bracket of that kind there.
int indexOfBracket(const QTextBlock& block, ORVAParenthesisInfo::Kind kind, int column)
{
    const QVector<ORVAParenthesisInfo>& brackets = bracketsOf(block);
    const auto found = std::find_if(brackets.begin(), brackets.end(), [&](const ORVAParenthesisInfo& bracket) {
        return bracket.kind == kind && bracket.position == column;
    });
    return found == brackets.end() ? -1 : int(found - brackets.begin());
}

/// Brackets of all shapes count alike; only the partner is compared.
ORVAParenthesisMatcher::MatchType selectToPartner(QTextCursor* cursor, int index)
{
    QTextBlock block = cursor->block();
    const ORVAParenthesisInfo own = bracketsOf(block)[index];
    const bool forward = own.kind == ORVAParenthesisInfo::Opening;
    int depth = 0;
    while (block.isValid()) {
        const QVector<ORVAParenthesisInfo>& brackets = bracketsOf(block);
        for (; index >= 0 && index < brackets.size(); index += forward ? 1 : -1) {
            const ORVAParenthesisInfo& other = brackets[index];
            depth += other.kind == own.kind ? 1 : -1;
            if (depth == 0) {
                static const QString shapes = QStringLiteral("()[]{}");
                cursor->setPosition(block.position() + other.position + (forward ? 1 : 0), QTextCursor::KeepAnchor);
                const bool fits = shapes.indexOf(own.character) / 2 == shapes.indexOf(other.character) / 2;
                return fits ? ORVAParenthesisMatcher::Match : ORVAParenthesisMatcher::Mismatch;
            }
        }
        block = forward ? block.next() : block.previous();
        index = forward ? 0 : bracketsOf(block).size() - 1;
    }
    return ORVAParenthesisMatcher::NoMatch;
}

} // namespace

ORVAParenthesisMatcher::ORVAParenthesisMatcher(QObject* parent) : QObject(parent)
{
    _matchedFormat.setBackground(orvaBackColor({240, 240, 240}));
    _mismatchedFormat.setBackground(orvaBackColor({255, 200, 200}));
    _currentLineFormat.setBackground(orvaBackColor({250, 250, 250}));
    _currentLineFormat.setProperty(QTextFormat::FullWidthSelection, true);
}

ORVAParenthesisMatcher::MatchType ORVAParenthesisMatcher::match(QTextCursor* cursor)
{
    cursor->clearSelection();
    const int column = cursor->positionInBlock();
    int index = indexOfBracket(cursor->block(), ORVAParenthesisInfo::Opening, column);
    if (index < 0) {
        index = indexOfBracket(cursor->block(), ORVAParenthesisInfo::Closing, column - 1);
    }
    return index < 0 ? NoMatch : selectToPartner(cursor, index);
}

void ORVAParenthesisMatcher::match(QTextEdit* edit)
{
    QTextCursor cursor = edit->textCursor();
    cursor.clearSelection();
    QList<QTextEdit::ExtraSelection> marks;
    if (cursor.block().length() <= longestColouredLine) {
        marks.append({cursor, _currentLineFormat});
    }
    if (const MatchType type = match(&cursor); type != NoMatch) {
        for (const int position : {cursor.selectionStart(), cursor.selectionEnd() - 1}) {
            cursor.setPosition(position);
            cursor.setPosition(position + 1, QTextCursor::KeepAnchor);
            marks.append({cursor, type == Match ? _matchedFormat : _mismatchedFormat});
        }
    }
    edit->setExtraSelections(marks);
}

#include "moc_ORVAParenthesisMatcher.cpp"
