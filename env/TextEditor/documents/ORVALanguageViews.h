#pragma once

#include "ORVATextDocumentView.h"

/// What the editor does with files of one extension.
struct ORVALanguageView
{
    const char* extension;
    ORVATextDocumentView::Type type;
    const char* icon;
    /// A new child of the document.
    ORVATextDocumentViewGUI* (*create)(ORVATextDocumentView* owner, const QString& fileName);
};

/// By the extension in any letter case; the generic view for one that is unknown.
const ORVALanguageView& orvaLanguageViewFor(const QString& fileName);
