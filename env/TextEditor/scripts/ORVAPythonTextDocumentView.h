#pragma once

#include "ORVATextDocumentViewGUI.h"

/// The view of a Python file, which belongs to the module of the same name. Its outline shows classes and functions.
class ORVATEXTEDITOR_EXPORT ORVAPythonTextDocumentView : public ORVATextDocumentViewGUI
{
    Q_OBJECT
public:
    ORVAPythonTextDocumentView(ORVATextDocumentView* owner, const QString& fileName);

    ORVATextEditBase* editor() const override { return _edit; }
    void setEditorText(const QString& text) override;
    void updateOutline() override;

private:
    ORVATextEditBase* _edit;
};
