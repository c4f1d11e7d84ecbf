#pragma once

#include "ORVATextEditorExport.h"

#include <QStringList>

class ORVACompleter;
class ORVAField;
class ORVAModule;
class QContextMenuEvent;
class QMenu;
class QObject;
class QTextCursor;
class QWidget;

/// What is being typed.
enum class ORVAScriptCompletionKind {
    /// A chain of names and dots.
    ObjectPath,
    ImportedModule,
    /// The text in ctx.field("...
    FieldName,
    /// The name behind ctx.field("name").
    FieldMember,
    ModuleName,
    ControlName,
    /// The arguments of a call.
    CallSignature,
    None
};

/// Good until scripts run again.
struct ORVAScriptCompletionContext
{
    ORVAScriptCompletionKind kind = ORVAScriptCompletionKind::None;
    QString word;
    /// The module whose field, inner module or control is being named.
    ORVAModule* module = nullptr;
    ORVAField* field = nullptr;
};

/// Completion and help for the script before a cursor, in the languages "py" and "js". What there is to offer comes
/// from the living scripts of a module; without one only the language itself is known.
class ORVATEXTEDITOR_EXPORT ORVAScriptLanguageCompletion
{
public:
    static bool knowsLanguage(const QString& language);

    /// The text is the cursor's selection, which begins in that state of the tokenizer; it is read up to the offset.
    static ORVAScriptCompletionContext
    analyseContext(const QString& language, int state, const QTextCursor& text, int offset, ORVAModule* module);

    /// Shows or hides the popup. The names are further ones that a word may become.
    static void updateCompleter(
        const QString& language, ORVACompleter* completer, const ORVAScriptCompletionContext& context,
        ORVAModule* module, const QStringList& names = QStringList());
    static void
    showContextHelp(const QString& language, const ORVAScriptCompletionContext& context, ORVAModule* module);
    /// Runs a menu with entries for help above those of the standard menu, which it takes. The widget must have a slot
    /// showContextHelp().
    static void addContextMenuActions(
        const QContextMenuEvent* event, const QString& language, const ORVAScriptCompletionContext& context,
        ORVAModule* module, QMenu* standardMenu, QWidget* widget);

    /// What scripts can reach of the object, sorted.
    static QStringList memberNames(const QObject* object);
};
