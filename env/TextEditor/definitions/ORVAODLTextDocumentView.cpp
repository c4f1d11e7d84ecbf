/*
 * Joins the edit, highlighter and outline of the definition language in one view; the outline is
 * built from the edit's document by ORVAODLScopeReader.
 */
#include "ORVAODLTextDocumentView.h"

#include "ORVAODLSyntaxHighlighter.h"
#include "ORVAODLTokenizer.h"
#include "ORVATextDocumentOutline.h"
#include "ORVATextDocumentView.h"
#include "ORVATextEditor.h"

ORVAODLTextDocumentView::ORVAODLTextDocumentView(ORVATextDocumentView* owner, const QString& fileName)
    : ORVATextDocumentViewGUI(owner), _edit(new ORVAODLTextEdit(this))
{
    // Definition files get no type here, because there it depends on the group that the cursor is
    // in.
    if (owner->type() == ORVATextDocumentView::ModuleScript) {
        setModuleTypeFromFile(fileName);
    }
    new ORVAODLSyntaxHighlighter(_edit->document());
    setEditorWidget(_edit);
}

void ORVAODLTextDocumentView::setEditorText(const QString& text)
{
    _edit->setPlainText(expandIndentation<ORVAODLTokenizer>(text, ORVAODLSyntaxHighlighter::isInString));
}

void ORVAODLTextDocumentView::updateOutline()
{
    ORVATextEditor::self()->outline()->setEntries(ORVAOutlineBuilder::read<ORVAODLScopeReader>(_edit->document()));
}

#include "moc_ORVAODLTextDocumentView.cpp"
