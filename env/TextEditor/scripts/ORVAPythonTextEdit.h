#pragma once

#include "ORVAPythonScopeReader.h"
#include "ORVARestartPoints.h"
#include "ORVAScriptLanguageTextEdit.h"

/// The text edit for Python: Return keeps the indentation that the block needs, Backspace leaves the block.
class ORVATEXTEDITOR_EXPORT ORVAPythonTextEdit : public ORVAScriptLanguageTextEdit
{
    Q_OBJECT
public:
    explicit ORVAPythonTextEdit(ORVATextDocumentViewGUI* view);
    /// That of most blocks, if there are any: Python refuses blocks whose lines begin at different widths.
    int indentSize() const override;

public slots:
    /// By the statement above.
    void autoIndentLine() override;

protected:
    bool typeKey(QKeyEvent* event) override;
    QString scopeAt(const QTextCursor& cursor) override;
    const ORVATextEditorLanguageBasePrefs& languagePrefs() const override;

private:
    ORVARestartPoints<ORVAPythonScopeReader> _restartPoints;
};
