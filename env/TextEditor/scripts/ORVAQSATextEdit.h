#pragma once

#include "ORVAQSAIndenter.h"
#include "ORVAQSAScopeReader.h"
#include "ORVARestartPoints.h"
#include "ORVAScriptLanguageTextEdit.h"

/// The text edit for JavaScript, which indents by brackets and statements.
class ORVATEXTEDITOR_EXPORT ORVAQSATextEdit : public ORVAScriptLanguageTextEdit
{
    Q_OBJECT
public:
    explicit ORVAQSATextEdit(ORVATextDocumentViewGUI* view);

public slots:
    /// The line in which a selection ends is left out, unless it also begins there.
    void autoIndentSelection() override;

protected:
    bool typeKey(QKeyEvent* event) override;
    QString scopeAt(const QTextCursor& cursor) override;
    const ORVATextEditorLanguageBasePrefs& languagePrefs() const override;

private:
    void dropChangedPoints();
    ORVAQSAIndenter indenterBefore(const QTextBlock& line);

    ORVARestartPoints<ORVAQSAScopeReader> _scopePoints;
    ORVARestartPoints<ORVAQSAIndenter> _indentPoints;
    /// The sizes of indentation and tab that those were made with.
    std::pair<int, int> _indentSizes;
};
