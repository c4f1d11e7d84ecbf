#include "ORVAQSATextDocumentView.h"

#include "ORVAQSASyntaxHighlighter.h"
#include "ORVAQSATextEdit.h"
#include "ORVATextDocumentOutline.h"
#include "ORVATextEditor.h"

ORVAQSATextDocumentView::ORVAQSATextDocumentView(ORVATextDocumentView* owner, const QString& fileName)
    : ORVATextDocumentViewGUI(owner), _edit(new ORVAQSATextEdit(this))
{
    setModuleTypeFromFile(fileName);
    new ORVAQSASyntaxHighlighter(_edit->document());
    setEditorWidget(_edit);
}

void ORVAQSATextDocumentView::setEditorText(const QString& text)
{
    _edit->setPlainText(expandIndentation<ORVAQSATokenizer>(text, ORVAQSATokenizer::isInString));
}

void ORVAQSATextDocumentView::updateOutline()
{
    ORVATextEditor::self()->outline()->setEntries(ORVAOutlineBuilder::read<ORVAQSAScopeReader>(_edit->document()));
}

#include "moc_ORVAQSATextDocumentView.cpp"
