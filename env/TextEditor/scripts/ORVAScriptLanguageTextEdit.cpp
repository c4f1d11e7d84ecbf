#include "ORVAScriptLanguageTextEdit.h"

#include "ORVACompleter.h"
#include "ORVAFlagGuard.h"
#include "ORVATextDocumentViewGUI.h"

#include <QKeyEvent>

ORVAScriptLanguageTextEdit::ORVAScriptLanguageTextEdit(ORVATextDocumentViewGUI* view, const QString& language)
    : ORVATextEditBase(view), _language(language)
{
}

bool ORVAScriptLanguageTextEdit::typesWordCharacter(const QKeyEvent* event)
{
    return !event->text().isEmpty() && ORVACompleter::isWordCharWithDots(event->text().at(0));
}

void ORVAScriptLanguageTextEdit::keyPressEvent(QKeyEvent* event)
{
    const ORVAFlagGuard inKeyPress(this, _inKeyPress);
    if (handleCommonKey(event)) {
        updateScope(false);
        return;
    }
    const bool completes = typeKey(event);
    // Shift comes before a capital of the word that is being completed.
    if (!completes && event->key() != Qt::Key_Shift) {
        completer()->hidePopup();
    }
    updateScope(completes);
}

void ORVAScriptLanguageTextEdit::slotCursorPositionChanged()
{
    ORVATextEditBase::slotCursorPositionChanged();
    if (!_inKeyPress) {
        updateScope(false);
    }
}

void ORVAScriptLanguageTextEdit::updateScope(bool showCompletion)
{
    setScope(scopeAt(textCursor()));
    if (showCompletion) {
        handleAutoCompletion();
    }
}

ORVAScriptCompletionContext ORVAScriptLanguageTextEdit::analyseUpTo(QTextCursor end, ORVAModule* module) const
{
    const int column = end.positionInBlock();
    end.clearSelection();
    end.movePosition(QTextCursor::StartOfBlock, QTextCursor::KeepAnchor);
    return ORVAScriptLanguageCompletion::analyseContext(
        _language, end.block().previous().userState(), end, column, module);
}

void ORVAScriptLanguageTextEdit::handleAutoCompletion()
{
    if (ORVAModule* module = view()->ensureAssociatedModule()) {
        ORVAScriptLanguageCompletion::updateCompleter(
            _language, completer(), analyseUpTo(textCursor(), module), module);
    }
}

void ORVAScriptLanguageTextEdit::showContextHelp()
{
    ORVAModule* const module = view()->ensureAssociatedModule();
    ORVAScriptLanguageCompletion::showContextHelp(_language, analyseUpTo(endOfWordAt(textCursor()), module), module);
}

void ORVAScriptLanguageTextEdit::contextMenuEvent(QContextMenuEvent* event)
{
    const QTextCursor click = placeCursorForMenu(event);
    if (ORVAModule* module = view()->ensureAssociatedModule()) {
        ORVAScriptLanguageCompletion::addContextMenuActions(
            event, _language, analyseUpTo(endOfWordAt(click), module), module, createStandardContextMenu(), this);
    } else {
        ORVATextEditBase::contextMenuEvent(event);
    }
}

#include "moc_ORVAScriptLanguageTextEdit.cpp"
