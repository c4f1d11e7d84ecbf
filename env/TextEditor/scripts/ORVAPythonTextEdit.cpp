#include "ORVAPythonTextEdit.h"

#include "ORVATextEditorPreferences.h"

#include <QKeyEvent>

ORVAPythonTextEdit::ORVAPythonTextEdit(ORVATextDocumentViewGUI* view)
    : ORVAScriptLanguageTextEdit(view, QStringLiteral("py"))
{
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
        dedentSelection();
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
