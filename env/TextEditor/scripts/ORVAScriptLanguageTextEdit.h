#pragma once

#include "ORVAScriptLanguageCompletion.h"
#include "ORVATextEditBase.h"

/// What the text edits of the script languages share: completion, help and a context menu, all of which ask the
/// scripts of the attached module, and create that module when there is none.
class ORVATEXTEDITOR_EXPORT ORVAScriptLanguageTextEdit : public ORVATextEditBase
{
    Q_OBJECT
public slots:
    void handleAutoCompletion();
    void showContextHelp() override;
    void slotCursorPositionChanged() override;
    void updateScope(bool showCompletion);
    void updateScopeAutoCompleteAllValues() override { updateScope(true); }

protected:
    /// The language is the extension of its files.
    ORVAScriptLanguageTextEdit(ORVATextDocumentViewGUI* view, const QString& language);

    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

    /// Does to the text what the key asks for. True when a completion is to follow.
    virtual bool typeKey(QKeyEvent* event) = 0;
    virtual QString scopeAt(const QTextCursor& cursor) = 0;
    static bool typesWordCharacter(const QKeyEvent* event);

private:
    /// Of the line from its start to there.
    ORVAScriptCompletionContext analyseUpTo(QTextCursor end, ORVAModule* module) const;
    /// Sorted, without the one that is being typed.
    QStringList namesInText(const QString& prefix) const;

    QString _language;
    bool _inKeyPress = false;
};
