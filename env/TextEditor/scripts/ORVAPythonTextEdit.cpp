#include "ORVAPythonTextEdit.h"

#include "ORVATextEditorPreferences.h"

#include <algorithm>
#include <QKeyEvent>
#include <QRegularExpression>

ORVAPythonTextEdit::ORVAPythonTextEdit(ORVATextDocumentViewGUI* view)
    : ORVAScriptLanguageTextEdit(view, QStringLiteral("py"))
{
}

int ORVAPythonTextEdit::indentSize() const
{
    // A block deeper than four, or than most others, is one that the user is shifting.
    static const QRegularExpression block(
        QStringLiteral("^( *)(?:class|def|for|if|try|while|with)\\b.*:(?: *#.*)?\\n(?: *\\n)*\\1( {1,4}) *\\S"),
        QRegularExpression::MultilineOption);
    QMap<int, int> counts;
    for (QRegularExpressionMatchIterator blocks = block.globalMatch(toPlainText()); blocks.hasNext();) {
        ++counts[blocks.next().capturedLength(2)];
    }
    const auto most = std::max_element(counts.cbegin(), counts.cend());
    return most == counts.cend() ? ORVAScriptLanguageTextEdit::indentSize() : most.key();
}

const ORVATextEditorLanguageBasePrefs& ORVAPythonTextEdit::languagePrefs() const
{
    return ORVATextEditorPreferences::current().pythonPrefs();
}

bool ORVAPythonTextEdit::typeKey(QKeyEvent* event)
{
    if (isReturn(event)) {
        insertIndentedLine(false);
        return false;
    }
    const bool isBackspace = event->key() == Qt::Key_Backspace;
    if (isBackspace && !textCursor().hasSelection() && !textCursor().atBlockStart() && isBlankBeforeCursor()) {
        // To the step before, also from between two.
        const int width = leadingWhitespaceLength(textCursor().block().text());
        shiftLines(-((width - 1) % indentSize() + 1));
        return false;
    }
    ORVATextEditBase::keyPressEvent(event);
    const bool opensArgument = event->text().size() == 1 && QLatin1String("(\"'").contains(event->text());
    return isBackspace || opensArgument || typesWordCharacter(event);
}

QString ORVAPythonTextEdit::scopeAt(const QTextCursor& cursor)
{
    _restartPoints.dropFrom(takeLowestChangedPosition());
    ORVAPythonScopeReader reader = _restartPoints.before(cursor.block());
    if (cursor.positionInBlock() >= leadingWhitespaceLength(cursor.block().text())) {
        reader.readLine(cursor.block());
    }
    return reader.scope();
}

void ORVAPythonTextEdit::autoIndentLine()
{
    const QTextBlock line = textCursor().block();
    if (line.previous().isValid()) {
        _restartPoints.dropFrom(takeLowestChangedPosition());
        setIndentations({{line, _restartPoints.before(line).nextIndentation(indentSize())}});
        moveBehindIndentation();
    }
}

#include "moc_ORVAPythonTextEdit.cpp"
