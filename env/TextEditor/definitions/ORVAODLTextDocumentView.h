#pragma once

#include "ORVAODLTextEdit.h"
#include "ORVATextDocumentViewGUI.h"

/// The view of definitions, module scripts, preferences and networks. Its outline shows their groups.
class ORVATEXTEDITOR_EXPORT ORVAODLTextDocumentView : public ORVATextDocumentViewGUI
{
    Q_OBJECT
public:
    ORVAODLTextDocumentView(ORVATextDocumentView* owner, const QString& fileName);

    ORVATextEditBase* editor() const override { return _edit; }
    void setEditorText(const QString& text) override;
    void updateOutline() override;
    bool canCreateAssociatedModule() override { return _edit->canCreateAssociatedModule(); }
    void createAssociatedModule() override { _edit->getModuleForScope(); }

private:
    ORVAODLTextEdit* _edit;
};
