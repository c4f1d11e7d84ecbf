#include "ORVAPythonTextDocumentView.h"

#include "ORVAPythonSyntaxHighlighter.h"
#include "ORVAPythonTextEdit.h"
#include "ORVATextDocumentOutline.h"
#include "ORVATextEditor.h"

ORVAPythonTextDocumentView::ORVAPythonTextDocumentView(ORVATextDocumentView* owner, const QString& fileName)
    : ORVATextDocumentViewGUI(owner), _edit(new ORVAPythonTextEdit(this))
{
    setModuleTypeFromFile(fileName);
    new ORVAPythonSyntaxHighlighter(_edit->document());
    setEditorWidget(_edit);
}

void ORVAPythonTextDocumentView::setEditorText(const QString& text)
{
    _edit->setPlainText(expandIndentation<ORVAPythonTokenizer>(text, ORVAPythonTokenizer::isInString));
}

void ORVAPythonTextDocumentView::updateOutline()
{
    ORVATextEditor::self()->outline()->setEntries(ORVAOutlineBuilder::read<ORVAPythonScopeReader>(_edit->document()));
}

#include "moc_ORVAPythonTextDocumentView.cpp"
