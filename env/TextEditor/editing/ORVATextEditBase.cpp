#include "ORVATextEditBase.h"

#include "ORVACompleter.h"
#include "ORVAIncrementalFindTool.h"
#include "ORVAParenthesisMatcher.h"
#include "ORVAPlainText.h"
#include "ORVATextDocumentViewGUI.h"
#include "ORVATextEditorPreferences.h"
#include "ORVAUtils.h"

#include <QDragEnterEvent>
#include <QKeyEvent>
#include <QMimeData>
#include <QScopedValueRollback>
#include <QSyntaxHighlighter>

ORVATextEditBase::ORVATextEditBase(ORVATextDocumentViewGUI* view)
    : ORVAPlainTextEdit(view), _view(view), _matcher(new ORVAParenthesisMatcher(this))
{
    setLineWrapMode(NoWrap);
    setFont(ORVATextEditorPreferences::current().defaultFont());
    _delayedUpdate.setSingleShot(true);
    _delayedUpdate.setInterval(200);
    connect(&_delayedUpdate, &QTimer::timeout, this, &ORVATextEditBase::doDelayedUpdate);
    connect(completer(), &ORVACompleter::completeAgain, this, &ORVATextEditBase::updateScopeAutoCompleteAllValues);
    connect(this, &QTextEdit::cursorPositionChanged, this, &ORVATextEditBase::slotCursorPositionChanged);
    connect(document(), &QTextDocument::contentsChange, this, &ORVATextEditBase::slotContentsChanged);
}

const ORVATextEditorLanguageBasePrefs& ORVATextEditBase::languagePrefs() const
{
    return ORVATextEditorPreferences::current().defaultPrefs();
}

int ORVATextEditBase::indentSize() const
{
    return ORVATextEditorPreferences::current().indentSize(languagePrefs());
}

int ORVATextEditBase::tabSize() const
{
    return ORVATextEditorPreferences::current().tabSize(languagePrefs());
}

void ORVATextEditBase::applyPreferences()
{
    setFont(ORVATextEditorPreferences::current().defaultFont());
    if (auto* highlighter = document()->findChild<QSyntaxHighlighter*>()) {
        highlighter->rehighlight();
    }
}

void ORVATextEditBase::setCursorPosition(int position)
{
    ORVAIncrementalFindTool::scrollToPosition(this, position);
}

void ORVATextEditBase::setScope(const QString& scope)
{
    if (std::exchange(_scope, scope) != scope) {
        emit scopeChanged(scope);
    }
}

void ORVATextEditBase::slotCursorPositionChanged()
{
    _matcher->match(this);
}

void ORVATextEditBase::slotContentsChanged(int from, int, int)
{
    _lowestChangedPosition = std::min(_lowestChangedPosition, from);
}

// --- keys and pasting ------------------------------------------------------------------------------------------------

void ORVATextEditBase::keyPressEvent(QKeyEvent* event)
{
    // The text edit would put a character of its own there, which is no line end in a file.
    if (event->matches(QKeySequence::InsertLineSeparator)) {
        insertPlainText(QStringLiteral("\n"));
        ensureCursorVisible();
    } else {
        ORVAPlainTextEdit::keyPressEvent(event);
    }
}

bool ORVATextEditBase::handleCommonKey(QKeyEvent* event)
{
    if (completer()->handleKeyEvent(event)) {
        return true;
    }
    if (event->key() == Qt::Key_Space && event->modifiers().testFlag(Qt::ControlModifier)) {
        updateScopeAutoCompleteAllValues();
    } else if (event->key() == Qt::Key_Tab) {
        handleTabKey();
    } else {
        return false;
    }
    event->accept();
    return true;
}

void ORVATextEditBase::handleTabKey()
{
    if (textCursor().hasSelection() || isBlankBeforeCursor()) {
        autoIndentSelection();
    } else {
        insertPlainText(QString(tabSize(), QLatin1Char(' ')));
    }
}

bool ORVATextEditBase::isBlankBeforeCursor() const
{
    const QTextCursor cursor = textCursor();
    return cursor.positionInBlock() <= leadingWhitespaceLength(cursor.block().text());
}

bool ORVATextEditBase::isCursorBetweenBraces() const
{
    const QTextCursor cursor = textCursor();
    const QString line = cursor.block().text();
    return !cursor.hasSelection() && line.leftRef(cursor.positionInBlock()).trimmed().endsWith(QLatin1Char('{')) &&
           line.midRef(cursor.positionInBlock()).trimmed().startsWith(QLatin1Char('}'));
}

void ORVATextEditBase::indentInLastStep()
{
    const QScopedValueRollback joining(_joinsLastStep, true);
    autoIndentLine();
}

void ORVATextEditBase::insertAsStep(const QString& text)
{
    QTextCursor cursor = textCursor();
    cursor.beginEditBlock();
    cursor.insertText(text);
    cursor.endEditBlock();
    setTextCursor(cursor);
}

void ORVATextEditBase::insertAndIndent(const QString& text)
{
    insertAsStep(text);
    indentInLastStep();
}

void ORVATextEditBase::insertIndentedLine(bool betweenBraces)
{
    insertAndIndent(betweenBraces ? QStringLiteral("\n\n") : QStringLiteral("\n"));
    if (betweenBraces) {
        setTextCursor(QTextCursor(textCursor().block().previous()));
        indentInLastStep();
    }
}

void ORVATextEditBase::dragEnterEvent(QDragEnterEvent* event)
{
    if (ORVAUtils::getLocalFilesFromUrls(event->mimeData()->urls()).isEmpty()) {
        ORVAPlainTextEdit::dragEnterEvent(event);
    } else {
        event->ignore();
    }
}

void ORVATextEditBase::insertFromMimeData(const QMimeData* source)
{
    if (source->text().isEmpty()) {
        return;
    }
    const int start = textCursor().selectionStart();
    insertAsStep(source->text());
    if (shouldAutoIndentOnPaste()) {
        const QTextCursor end = textCursor();
        setTextCursor(orvaSelectRange(document(), start, end.position()));
        indentInLastStep();
        setTextCursor(end);
    }
}

// --- indentation -----------------------------------------------------------------------------------------------------

int ORVATextEditBase::leadingWhitespaceLength(const QString& text)
{
    const auto isBlank = [](QChar character) {
        return character == QLatin1Char(' ') || character == QLatin1Char('\t');
    };
    return int(std::find_if_not(text.begin(), text.end(), isBlank) - text.begin());
}

ORVATextEditBase::LineRange ORVATextEditBase::lineRangeOfCursor(const QTextCursor& cursor)
{
    const QTextDocument* const document = cursor.document();
    return {
        document->findBlock(cursor.selectionStart()),
        document->findBlock(cursor.selectionEnd() - (cursor.hasSelection() ? 1 : 0))};
}

void ORVATextEditBase::setIndentations(const std::vector<Indentation>& indentations)
{
    QTextCursor cursor(document());
    bool isChanging = false;
    for (const Indentation& indentation : indentations) {
        const QString text = indentation.line.text();
        const QStringRef present = text.leftRef(leadingWhitespaceLength(text));
        const QString wanted(std::max(indentation.width, 0), QLatin1Char(' '));
        if (present == wanted) {
            continue;
        }
        cursor.setPosition(indentation.line.position());
        if (!std::exchange(isChanging, true)) {
            _joinsLastStep ? cursor.joinPreviousEditBlock() : cursor.beginEditBlock();
        }
        cursor.setPosition(indentation.line.position() + present.size(), QTextCursor::KeepAnchor);
        cursor.insertText(wanted);
    }
    if (isChanging) {
        cursor.endEditBlock();
    }
}

void ORVATextEditBase::moveBehindIndentation()
{
    QTextCursor cursor = textCursor();
    if (!cursor.hasSelection() && isBlankBeforeCursor()) {
        cursor.setPosition(cursor.block().position() + leadingWhitespaceLength(cursor.block().text()));
        setTextCursor(cursor);
    }
}

void ORVATextEditBase::indentSelection()
{
    shiftLines(indentSize());
}

void ORVATextEditBase::dedentSelection()
{
    shiftLines(-indentSize());
}

void ORVATextEditBase::shiftLines(int delta)
{
    const bool hadSelection = textCursor().hasSelection();
    const int column = textCursor().positionInBlock();
    const auto [first, last] = lineRangeOfCursor(textCursor());
    std::vector<Indentation> indentations;
    for (QTextBlock line = first; line != last.next(); line = line.next()) {
        const int width = leadingWhitespaceLength(line.text());
        indentations.push_back({line, width});
        // The lines keep their places relative to each other.
        if (width < line.length() - 1) {
            delta = std::max(delta, -width);
        }
    }
    for (Indentation& indentation : indentations) {
        indentation.width += delta;
    }
    setIndentations(indentations);

    const int start = first.position() + (hadSelection ? 0 : std::max(column + delta, 0));
    setTextCursor(orvaSelectRange(document(), start, hadSelection ? last.position() + last.length() - 1 : start));
}

#include "moc_ORVATextEditBase.cpp"
