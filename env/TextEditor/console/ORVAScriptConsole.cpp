/*
 * Runs a script console inside a text edit, where everything before _inputStart is prompt or
 * output and only the text after it is input. Return passes the input through executeLine() to
 * executeCode(), which evaluates it in the module's script context and prints the result, after
 * which appendCommandPrompt() sets a new _inputStart. Keys, paste, drops and input methods are all
 * steered so that they change only the input. While _evaluating is set, keys and pasted text are
 * ignored. Evaluated code may delete the console or the module, so both are checked before they
 * are used again.
 */
#include "ORVAScriptConsole.h"

#include "ORVACompleter.h"
#include "ORVADiagnosis.h"
#include "ORVAFlagGuard.h"
#include "ORVAModule.h"
#include "ORVAPlainText.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptContextFactory.h"
#include "ORVATextEditSearchDialog.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMenu>
#include <QMimeData>
#include <QTextBlock>

namespace {

// Joins the history into one stored string and splits it again, so with another value here a
// history stored earlier would come back as a single entry.
const auto historySeparator = QStringLiteral("@!@MARK@!@");
const auto consoleFileName = QStringLiteral("@@scriptconsole");
// Limits only what is stored; _history itself keeps growing during the session.
constexpr int storedHistoryLength = 32;

/// Links of messages name a command before the file.
const QLatin1String openLinkScheme("orva_open:");

} // namespace

ORVAScriptConsole::ORVAScriptConsole(QWidget* parent, ORVAModule* module, Qt::WindowFlags flags)
    : ORVAPlainTextEdit(parent)
{
    setWindowFlags(flags);
    connect(completer(), &ORVACompleter::completeAgain, this, &ORVAScriptConsole::handleAutoCompletion);
    setModule(module);
}

// --- module and language ---------------------------------------------------------------------------------------------

void ORVAScriptConsole::setModule(ORVAModule* m)
{
    setEnabled(m);
    // Setting the same module again must not wipe the text.
    if (std::exchange(_module, m) == m) {
        return;
    }
    if (m) {
        // The first active language other than "qt" is taken. If there is none, value(0) is an
        // empty string, and setLanguage() falls back to the preference.
        QStringList active = m->scriptContext()->activeLanguages();
        active.removeAll(QStringLiteral("qt"));
        setLanguage(active.value(0));
    }
    clear();
}

void ORVAScriptConsole::setLanguage(const QString& lang)
{
    _language = lang.isEmpty() ? orvaPrefs->variable(QStringLiteral("DefaultScriptConsole")) : lang;
    // The prompt shows the language, so it has to be written anew.
    clear();
}

QStringList ORVAScriptConsole::availableLanguages()
{
    QStringList languages = ORVAScriptContextFactory::self()->availableScriptLanguages();
    languages.removeAll(QStringLiteral("qt"));
    languages.removeAll(QStringLiteral("pyc"));
    return languages;
}

void ORVAScriptConsole::setLanguageFromMenu(int index)
{
    // The index counts in the filtered list, as in the context menu. One out of range gives an
    // empty string and so the preferred language.
    setLanguage(availableLanguages().value(index));
}

// --- input and output ------------------------------------------------------------------------------------------------

void ORVAScriptConsole::clear()
{
    ORVAPlainTextEdit::clear();
    // Also resets _inputStart, which would otherwise point past the end of the emptied text.
    appendCommandPrompt(false);
}

void ORVAScriptConsole::appendCommandPrompt(bool continued)
{
    QTextCursor cursor(document());
    cursor.movePosition(QTextCursor::End);
    if (!document()->isEmpty()) {
        cursor.insertBlock(QTextBlockFormat(), QTextCharFormat());
    }
    cursor.insertText(
        continued ? QStringLiteral("...> ") : QString(_language + QLatin1String("> ")), QTextCharFormat());
    // Input begins right behind the prompt: with the language "py" in an empty document, "py> "
    // puts it at 4. The undo history is dropped so that undo can't remove a prompt or output and
    // leave this position wrong.
    _inputStart = cursor.position();
    document()->clearUndoRedoStacks();
    setTextCursor(cursor);
}

QTextCursor ORVAScriptConsole::inputCursor() const
{
    // The range is returned selected, so inserting text through this cursor replaces the whole
    // input.
    return orvaSelectRange(document(), _inputStart, INT_MAX);
}

void ORVAScriptConsole::consoleMessage(const QString& message)
{
    // Outside an evaluation it goes above the prompt.
    QTextCursor cursor(document()->findBlock(_inputStart));
    // The HTML may add a different number of characters than the message has, so the growth is
    // measured. If the count goes from 40 to 52, _inputStart moves by 12 and still marks the same
    // input.
    const int length = document()->characterCount();
    if (_evaluating) {
        cursor.movePosition(QTextCursor::End);
        cursor.insertBlock(QTextBlockFormat(), QTextCharFormat());
        cursor.insertHtml(message);
        setTextCursor(cursor);
    } else {
        cursor.insertHtml(message);
        cursor.insertBlock(QTextBlockFormat(), QTextCharFormat());
        _inputStart += document()->characterCount() - length;
        document()->clearUndoRedoStacks();
    }
}

void ORVAScriptConsole::executeLine(bool storeOnly)
{
    if (_evaluating || !_module) {
        return;
    }
    moveCursor(QTextCursor::End);
    QString line = orvaSelectedText(inputCursor());
    // Drops one trailing space at most. A line of a single space thus counts as empty, which only
    // brings a new prompt: it isn't put in the history, and _pendingInput keeps waiting.
    line.chop(line.endsWith(QLatin1Char(' ')) ? 1 : 0);
    const QPointer<ORVAScriptConsole> alive(this);
    if (!line.isEmpty()) {
        _history += line;
        // One past the newest entry, so that the next Up shows the line just entered.
        _historyIndex = _history.size();
        // Now, since the code may end the program.
        if (!_historyKey.isEmpty()) {
            storeHistory();
            orvaPrefs->writeRegistry();
        }
        // Lines entered with Shift gather here. "a = 1" with Shift+Return and then "b = 2" with
        // Return run together as "a = 1\nb = 2\n". The buffer is emptied before the code runs,
        // because the console may be gone afterwards.
        _pendingInput += line + QLatin1Char('\n');
        if (!storeOnly) {
            executeCode(std::exchange(_pendingInput, QString()));
        }
    }
    if (alive) {
        appendCommandPrompt(storeOnly);
    }
}

void ORVAScriptConsole::executeCode(const QString& code)
{
    // Keeps _evaluating set during the call, which blocks further input and makes consoleMessage()
    // write at the end of the text. It also tells below whether the console survived.
    const ORVAFlagGuard evaluating(this, _evaluating);
    // These are local copies because the code may delete the module or the console.
    const QPointer<ORVAModule> module = _module;
    const QString language = _language;
    const int lengthBefore = document()->characterCount();
    QMetaObject::Connection listening;
    if (ORVADiagnosis::self()) {
        // Connected only for this evaluation, so that messages from elsewhere in the program don't
        // show up as output of the code.
        listening = connect(ORVADiagnosis::self(), &ORVADiagnosis::message, this, &ORVAScriptConsole::consoleMessage);
    }
    // The id -1 lets the code reach the controls of all windows.
    const int windowId = module->currentWindowID();
    // Only the id 0 is replaced by -1; another window id stays as it is. The old id is put back
    // below if the module still exists.
    module->setCurrentWindowID(windowId == 0 ? -1 : windowId);
    const QString result =
        ORVAScriptContext::valueToString(module->scriptContext()->evaluate(language, code, consoleFileName, 0));
    if (module) {
        module->setCurrentWindowID(windowId);
    }
    QObject::disconnect(listening);
    // From here on members are used again, so a deleted console has to leave now.
    if (!evaluating.ownerLives()) {
        return;
    }
    QTextCursor cursor(document());
    cursor.movePosition(QTextCursor::End);
    if (!result.isEmpty()) {
        cursor.insertText(QLatin1Char('\n') + result, QTextCharFormat());
    }
    // Messages count as output too. After "py> 1+1" with the result "2", this block and the one
    // that appendCommandPrompt() adds leave an empty line before the next prompt. Code without any
    // output gets its prompt on the very next line.
    if (document()->characterCount() != lengthBefore) {
        cursor.insertBlock(QTextBlockFormat(), QTextCharFormat());
    }
}

// --- history ---------------------------------------------------------------------------------------------------------

void ORVAScriptConsole::setHistory(const QStringList& h)
{
    _history = h;
    _historyIndex = 0;
}

void ORVAScriptConsole::setHistoryStorage(const QString& key)
{
    _historyKey = key;
    // Skipping empty parts makes a missing value an empty history rather than one empty entry.
    _history = orvaPrefs->registryValue(key).split(historySeparator, Qt::SkipEmptyParts);
    _historyIndex = _history.size();
}

void ORVAScriptConsole::storeHistory()
{
    if (_historyKey.isEmpty()) {
        return;
    }
    QStringList entries = _history;
    while (entries.size() > storedHistoryLength) {
        // Every copy of the oldest entry goes, so the result can be shorter than the limit: 33
        // entries with the oldest among them three times leave 30. The string is copied because
        // first() refers into the list being changed.
        entries.removeAll(QString(entries.first()));
    }
    orvaPrefs->setRegistryValue(_historyKey, entries.join(historySeparator));
}

void ORVAScriptConsole::changeHistory()
{
    QTextCursor cursor = inputCursor();
    // The input is selected, so the entry replaces it.
    cursor.insertText(_history.value(_historyIndex));
    setTextCursor(cursor);
}

// --- completion and help ---------------------------------------------------------------------------------------------

ORVAScriptCompletionContext ORVAScriptConsole::analyseUpTo(int position)
{
    if (!_module || !ORVAScriptLanguageCompletion::knowsLanguage(_language)) {
        return {};
    }
    // Only a language that has run something knows "ctx".
    if (!_module->scriptContext()->activeLanguages().contains(_language)) {
        // Evaluating an empty string is enough to make the language active.
        _module->scriptContext()->evaluate(_language, QString(), consoleFileName, 0);
    }
    // In the input the prompt is left out, and in older text the analysis starts at the beginning
    // of the line. The position is then made relative: with _inputStart 40, position 45 becomes
    // offset 5.
    const int start = position >= _inputStart ? _inputStart : document()->findBlock(position).position();
    return ORVAScriptLanguageCompletion::analyseContext(
        _language, 0, orvaSelectRange(document(), start, position), position - start, _module);
}

void ORVAScriptConsole::handleAutoCompletion()
{
    // Older text is not completed, since it can't be edited.
    if (textCursor().position() >= _inputStart) {
        ORVAScriptLanguageCompletion::updateCompleter(
            _language, completer(), analyseUpTo(textCursor().position()), _module);
    }
}

void ORVAScriptConsole::showContextHelp()
{
    if (ORVAScriptLanguageCompletion::knowsLanguage(_language)) {
        // Going to the end of the word analyses all of it, wherever in the word the cursor is.
        ORVAScriptLanguageCompletion::showContextHelp(
            _language, analyseUpTo(endOfWordAt(textCursor()).position()), _module);
    }
}

void ORVAScriptConsole::showTextEditSearchDialog()
{
    ORVATextEditSearchDialog::show(this, tr("Search"), tr("Keyword"));
}

void ORVAScriptConsole::contextMenuEvent(QContextMenuEvent* event)
{
    const QTextCursor click = placeCursorForMenu(event);
    QMenu* const menu = createStandardContextMenu();
    // The standard actions would change the output. They are found by the object names that Qt
    // gives them, and a missing one gives null, which delete accepts.
    if (textCursor().selectionStart() < _inputStart) {
        for (const char* name : {"edit-cut", "edit-delete"}) {
            delete menu->findChild<QAction*>(QLatin1String(name));
        }
    }
    if (const QStringList languages = availableLanguages(); !languages.isEmpty()) {
        menu->addSeparator();
        QMenu* const languageMenu = menu->addMenu(tr("Script Language"));
        for (int i = 0; i < languages.size(); ++i) {
            QAction* const action = languageMenu->addAction(languages[i], this, [this, i] { setLanguageFromMenu(i); });
            // Only the current language is checkable, so the check mark set on every action shows
            // on that one alone.
            action->setCheckable(languages[i] == _language);
            action->setChecked(true);
        }
    }
    ORVAScriptLanguageCompletion::addContextMenuActions(
        event, _language, analyseUpTo(endOfWordAt(click).position()), _module, menu, this);
}

// --- keys ------------------------------------------------------------------------------------------------------------

bool ORVAScriptConsole::verifySelectionBeforeDeletion()
{
    const QTextCursor cursor = textCursor();
    // A selection entirely in older text is refused. One that reaches into the input is accepted
    // but collapsed: with _inputStart 40, a selection from 30 to 45 becomes a bare cursor at 40,
    // so the deletion that follows removes nothing.
    if (cursor.selectionEnd() < _inputStart) {
        QApplication::beep();
        return false;
    }
    moveIntoInput();
    return true;
}

void ORVAScriptConsole::moveIntoInput()
{
    if (textCursor().selectionStart() < _inputStart) {
        setTextCursor(orvaSelectRange(document(), _inputStart, _inputStart));
    }
}

void ORVAScriptConsole::cut()
{
    if (verifySelectionBeforeDeletion()) {
        ORVAPlainTextEdit::cut();
    }
}

void ORVAScriptConsole::keyPressEvent(QKeyEvent* e)
{
    // The completer comes first, so that its popup can use keys such as Return and the arrows
    // before the console does.
    if (_evaluating || completer()->handleKeyEvent(e)) {
        return;
    }
    e->accept();
    if (e->key() == Qt::Key_Tab) {
        handleAutoCompletion();
        return;
    }
    if (isReturn(e)) {
        // Nothing may follow but the return, as the executed code may have deleted the console.
        executeLine(e->modifiers().testFlag(Qt::ShiftModifier));
        return;
    }
    const bool isHandled = handleConsoleKey(e);
    if (!isHandled) {
        ORVAPlainTextEdit::keyPressEvent(e);
    }
    // Completion runs after the base class has changed the text, so it sees the new character or
    // the effect of Backspace. Other keys close the popup, except Shift, which is pressed on the
    // way to a capital letter.
    const bool isTyped = !e->text().isEmpty() && (e->text().at(0).isPrint() || e->key() == Qt::Key_Backspace);
    if (isTyped && !isHandled) {
        handleAutoCompletion();
    } else if (e->key() != Qt::Key_Shift) {
        completer()->hidePopup();
    }
}

// Returns true if the key is dealt with and the base class must not see it.
bool ORVAScriptConsole::handleConsoleKey(const QKeyEvent* event)
{
    QTextCursor cursor = textCursor();
    const bool shift = event->modifiers().testFlag(Qt::ShiftModifier);
    if (event->matches(QKeySequence::HelpContents)) {
        showContextHelp();
    } else if (event->key() == Qt::Key_Home) {
        // Home stops behind the prompt instead of at the start of the line.
        cursor.setPosition(_inputStart, shift ? QTextCursor::KeepAnchor : QTextCursor::MoveAnchor);
        setTextCursor(cursor);
    } else if (event->key() == Qt::Key_Left && !shift && cursor.position() <= _inputStart) {
        QApplication::beep();
    } else if (event->key() == Qt::Key_Up || event->key() == Qt::Key_Down) {
        if (const int index = _historyIndex + (event->key() == Qt::Key_Up ? -1 : 1);
            index >= 0 && index < _history.size()) {
            // The index moves only within the list. With three entries and index 3, Up gives 2,
            // the newest; Down from there would give 3 and is ignored.
            _historyIndex = index;
            changeHistory();
        }
    } else if (event->text().isEmpty() || !event->text().at(0).isPrint()) {
        return handleDeletionKey(event);
    } else if (!cursor.hasSelection()) {
        // Typing with the cursor in older text goes to the start of the input, and the base class
        // then inserts the character there.
        moveIntoInput();
        return false;
    } else {
        return !verifySelectionBeforeDeletion();
    }
    return true;
}

bool ORVAScriptConsole::handleDeletionKey(const QKeyEvent* event)
{
    // Each key maps to the move that selects what it deletes. Plain Backspace is missing on
    // purpose: it is checked here but carried out by the base class.
    static const std::pair<QKeySequence::StandardKey, QTextCursor::MoveOperation> deletions[] = {
        {QKeySequence::DeleteStartOfWord, QTextCursor::PreviousWord},
        {QKeySequence::DeleteEndOfWord, QTextCursor::NextWord},
        {QKeySequence::DeleteEndOfLine, QTextCursor::EndOfBlock},
        {QKeySequence::DeleteCompleteLine, QTextCursor::StartOfBlock},
        {QKeySequence::Delete, QTextCursor::NextCharacter},
        {QKeySequence::Cut, QTextCursor::NoMove}};
    const auto* const deletion = std::find_if(
        std::begin(deletions), std::end(deletions), [event](const auto& row) { return event->matches(row.first); });
    if (deletion == std::end(deletions) && event->key() != Qt::Key_Backspace) {
        return false;
    }
    QTextCursor cursor = textCursor();
    if (cursor.hasSelection()) {
        if (event->matches(QKeySequence::Cut)) {
            cut();
        } else if (verifySelectionBeforeDeletion()) {
            // The cursor is fetched again because the check may have collapsed the selection,
            // which the copy above still holds.
            textCursor().removeSelectedText();
        }
        return true;
    }
    const bool isBackspace = deletion == std::end(deletions);
    // Backspace needs a character of input before it, so it is refused at _inputStart itself,
    // where the forward deletions are still allowed.
    if (cursor.position() < _inputStart + (isBackspace ? 1 : 0)) {
        QApplication::beep();
        return true;
    }
    if (!isBackspace) {
        cursor.movePosition(deletion->second, QTextCursor::KeepAnchor);
        // Keeps backward moves out of the prompt. With _inputStart 40 and the cursor at 42, a word
        // start at 38 is raised to 40, and only two characters go.
        cursor.setPosition(std::max(cursor.position(), _inputStart), QTextCursor::KeepAnchor);
        cursor.removeSelectedText();
    }
    return !isBackspace;
}

// --- other ways into the text ----------------------------------------------------------------------------------------

void ORVAScriptConsole::insertFromMimeData(const QMimeData* source)
{
    if (!_evaluating) {
        moveIntoInput();
        // Only the plain text is taken, without the formatting of the source.
        insertPlainText(source->text());
        ensureCursorVisible();
    }
}

void ORVAScriptConsole::inputMethodEvent(QInputMethodEvent* event)
{
    // Events without text leave the cursor alone, so a selection in the output survives them.
    if (!event->commitString().isEmpty() || !event->preeditString().isEmpty()) {
        moveIntoInput();
    }
    ORVAPlainTextEdit::inputMethodEvent(event);
}

void ORVAScriptConsole::dropEvent(QDropEvent* event)
{
    if (textCursor().selectionStart() < _inputStart) {
        // A move would delete the dragged text from the output.
        event->setDropAction(Qt::CopyAction);
    }
    ORVAPlainTextEdit::dropEvent(event);
}

void ORVAScriptConsole::mousePressEvent(QMouseEvent* event)
{
    _pressedAnchor = anchorAt(event->pos());
    ORVAPlainTextEdit::mousePressEvent(event);
}

void ORVAScriptConsole::mouseMoveEvent(QMouseEvent* event)
{
    // A drag starts here, and out of a text that can't be edited it only copies.
    const QPointer<ORVAScriptConsole> alive(this);
    const Qt::TextInteractionFlags flags = textInteractionFlags();
    if (event->buttons() && textCursor().selectionStart() < _inputStart) {
        setTextInteractionFlags(flags & ~Qt::TextEditable);
    }
    ORVAPlainTextEdit::mouseMoveEvent(event);
    // The base class may run a whole drag with its own event loop, during which the console can be
    // deleted.
    if (alive) {
        setTextInteractionFlags(flags);
    }
}

void ORVAScriptConsole::mouseReleaseEvent(QMouseEvent* event)
{
    const QString anchor = std::exchange(_pressedAnchor, QString());
    ORVAPlainTextEdit::mouseReleaseEvent(event);
    // Press and release must be on the same link, so dragging across a link or selecting from it
    // to other text opens nothing.
    if (anchor.startsWith(openLinkScheme) && anchorAt(event->pos()) == anchor) {
        orvaPrefs->runCommandOnFileWithLineNo(QStringLiteral("open"), anchor.mid(openLinkScheme.size()));
    }
}

#include "moc_ORVAScriptConsole.cpp"
