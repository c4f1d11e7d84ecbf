#include "ORVAScriptLanguageTextEdit.h"

#include "ORVACompleter.h"
#include "ORVAFlagGuard.h"
#include "ORVATextBlockUserData.h"
#include "ORVATextDocumentViewGUI.h"

#include <QKeyEvent>
#include <QSet>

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

QStringList ORVAScriptLanguageTextEdit::namesInText(const QString& prefix) const
{
    QSet<QString> names;
    for (QTextBlock line = document()->begin(); line.isValid(); line = line.next()) {
        const auto* const found = static_cast<const ORVATextBlockUserData*>(line.userData());
        if (!found || found->names.isEmpty()) {
            continue;
        }
        const QString text = line.text();
        const int cursor = line == textCursor().block() ? textCursor().positionInBlock() : -1;
        for (const ORVANameInfo& name : found->names) {
            const QStringRef word = text.midRef(name.position, name.length);
            const bool isTyped = name.position < cursor && cursor <= name.position + name.length;
            if (!isTyped && word.startsWith(prefix, Qt::CaseInsensitive)) {
                names += word.toString();
            }
        }
    }
    QStringList sorted = names.values();
    sorted.sort();
    return sorted;
}

void ORVAScriptLanguageTextEdit::handleAutoCompletion()
{
    ORVAModule* const module = view()->ensureAssociatedModule();
    if (!module) {
        return;
    }
    const ORVAScriptCompletionContext context = analyseUpTo(textCursor(), module);
    const bool isName = context.kind == ORVAScriptCompletionKind::ObjectPath && !context.word.isEmpty() &&
                        !context.word.contains(QLatin1Char('.'));
    ORVAScriptLanguageCompletion::updateCompleter(
        _language, completer(), context, module, isName ? namesInText(context.word) : QStringList());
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
