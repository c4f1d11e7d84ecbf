#include "ORVAQSATextEdit.h"

#include "ORVATextEditorPreferences.h"

ORVAQSATextEdit::ORVAQSATextEdit(ORVATextDocumentViewGUI* view) : ORVAScriptLanguageTextEdit(view, QStringLiteral("js"))
{
}

const ORVATextEditorLanguageBasePrefs& ORVAQSATextEdit::languagePrefs() const
{
    return ORVATextEditorPreferences::current().qsaPrefs();
}

bool ORVAQSATextEdit::typeKey(QKeyEvent* event)
{
    if (isReturn(event)) {
        insertIndentedLine(isCursorBetweenBraces());
    } else {
        ORVATextEditBase::keyPressEvent(event);
    }
    return typesWordCharacter(event);
}

void ORVAQSATextEdit::dropChangedPoints()
{
    const int changed = takeLowestChangedPosition();
    _scopePoints.dropFrom(changed);
    _indentPoints.dropFrom(changed);
}

QString ORVAQSATextEdit::scopeAt(const QTextCursor& cursor)
{
    dropChangedPoints();
    ORVAQSAScopeReader reader = _scopePoints.before(cursor.block());
    reader.readLine(cursor.block(), cursor.positionInBlock());
    return reader.scope();
}

ORVAQSAIndenter ORVAQSATextEdit::indenterBefore(const QTextBlock& line)
{
    ORVAQSAIndenter::indentWidth = indentSize();
    ORVAQSAIndenter::continuationWidth = 2 * indentSize();
    ORVAQSAIndenter::tabWidth = tabSize();
    if (const std::pair sizes(indentSize(), tabSize()); std::exchange(_indentSizes, sizes) != sizes) {
        _indentPoints.dropFrom(0);
    }
    dropChangedPoints();
    return _indentPoints.before(line);
}

void ORVAQSATextEdit::autoIndentSelection()
{
    const QTextCursor cursor = textCursor();
    const QTextBlock first = document()->findBlock(cursor.selectionStart());
    const QTextBlock last = document()->findBlock(cursor.selectionEnd());
    const QTextBlock end = last == first ? last.next() : last;

    ORVAQSAIndenter indenter = indenterBefore(first);
    std::vector<Indentation> indentations;
    for (QTextBlock line = first; line != end; line = line.next()) {
        QString text = line.text();
        const int blanks = leadingWhitespaceLength(text);
        if (!indenter.isInString() && (blanks < text.size() || !cursor.hasSelection())) {
            const int width = indenter.indentFor(text);
            indentations.push_back({line, width});
            text.replace(0, blanks, QString(width, QLatin1Char(' ')));
        }
        indenter.readLine(text);
    }
    setIndentations(indentations);
    moveBehindIndentation();
}

#include "moc_ORVAQSATextEdit.cpp"
