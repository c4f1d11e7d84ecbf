#pragma once

#include "ORVAODLScopeReader.h"
#include "ORVARestartPoints.h"
#include "ORVATextEditBase.h"
#include "ORVATree.h"

class ORVACompleterItem;
class ORVAModule;
class ORVATreeValidatorGroupEntry;
class ORVATreeValidatorTagEntry;

/// The text edit for the definition language. It knows the groups around the cursor, and from the language's own
/// definition which tags and values they allow.
class ORVATEXTEDITOR_EXPORT ORVAODLTextEdit : public ORVATextEditBase
{
    Q_OBJECT
public:
    explicit ORVAODLTextEdit(ORVATextDocumentViewGUI* view);

    bool shouldAutoIndentOnPaste() const override { return true; }

public slots:
    /// By the braces, from the column of the enclosing group's tag on.
    void autoIndentSelection() override;
    /// With showAllCompletions the list isn't narrowed by what was typed.
    void updateScope(bool showCompletion, bool showAllCompletions = false);
    void updateScopeAutoCompleteAllValues() override { updateScope(true, true); }
    void slotCursorPositionChanged() override;
    void showContextHelp() override;
    void showScriptingHelp();
    void openFileGivenByScopeTag();
    void openScriptingFunctionGivenByScopeTag();
    /// The cursor is in the definition of a known module in a ".def" file.
    bool canCreateAssociatedModule();
    /// Attaches the module that the text at the cursor defines, and creates it if need be. Null when there is none.
    ORVAModule* getModuleForScope();
    void doDelayedUpdate() override { updateScope(false); }

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    const ORVATextEditorLanguageBasePrefs& languagePrefs() const override;

private:
    enum CompletionMode { TagCompletion, ValueCompletion };

    ORVAODLScopeReader findODLScope(const QTextBlock& line, int position);
    /// Sets the scope tree and the group entry.
    void createTreeFromStack(const QVector<ORVAODLTagInfo>& scopeStack);
    bool isDefinitionFile() const;
    QString fileName() const;
    /// Empty unless the cursor is in a module's definition.
    QString typeInScope() const;

    CompletionMode completionMode(bool showAll) const;
    void completeTag(bool showAll);
    void completeValue(bool showAll);
    QStringList directiveValues(const QString& typed) const;
    /// The entry of the tag at the cursor, else that of the group around it; may be null.
    ORVATreeValidatorTagEntry* entryForHelp();
    /// "file$line" of the function that the tag's value names; empty when unknown.
    QString scriptFunctionLocation();

    ORVARestartPoints<ORVAODLScopeReader> _restartPoints;
    ORVAODLTagInfo _tagInfo;
    /// The enclosing groups as a chain of nodes, from the outermost.
    ORVATreePtr _scopeTree;
    /// What the innermost one allows; null when the language doesn't know it.
    ORVATreeValidatorGroupEntry* _groupEntry = nullptr;
    bool _inKeyPress = false;
};
