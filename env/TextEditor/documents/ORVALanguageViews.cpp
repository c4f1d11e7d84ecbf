/*
 * Maps a file's extension to its document type, icon and view factory through a constant table,
 * with a generic entry for all other files.
 */
#include "ORVALanguageViews.h"

#include "ORVABasics.h"
#include "ORVAODLTextDocumentView.h"
#include "ORVAPythonTextDocumentView.h"
#include "ORVAQSATextDocumentView.h"

namespace {

// Gives each view class a factory of the same signature, so that the table can hold plain function
// pointers.
template <class View> ORVATextDocumentViewGUI* createLanguageView(ORVATextDocumentView* owner, const QString& fileName)
{
    return new View(owner, fileName);
}

ORVATextDocumentViewGUI* createGenericView(ORVATextDocumentView* owner, const QString&)
{
    return new ORVATextDocumentViewGeneric(owner);
}

// Extensions must be in lower case here, since the lookup lowers the file's extension and then
// compares exactly.
const ORVALanguageView languageViews[] = {
    {"py", ORVATextDocumentView::Python, "docicon_py.png", createLanguageView<ORVAPythonTextDocumentView>},
    {"js", ORVATextDocumentView::QSA, "docicon_js.png", createLanguageView<ORVAQSATextDocumentView>},
    {"def", ORVATextDocumentView::Definition, "docicon_odl.png", createLanguageView<ORVAODLTextDocumentView>},
    {"script", ORVATextDocumentView::ModuleScript, "docicon_odl.png", createLanguageView<ORVAODLTextDocumentView>},
    {"prefs", ORVATextDocumentView::Preferences, "docicon_odl.png", createLanguageView<ORVAODLTextDocumentView>},
    {"orva", ORVATextDocumentView::Network, "docicon_odl.png", createLanguageView<ORVAODLTextDocumentView>},
};

// Kept out of the table, so its empty extension is never compared; a file without an extension
// gets here because no entry matches.
const ORVALanguageView genericView = {"", ORVATextDocumentView::Other, "orvanedocicon.png", createGenericView};

} // namespace

// The reference is to a constant with static lifetime, so callers may keep it.
const ORVALanguageView& orvaLanguageViewFor(const QString& fileName)
{
    const QString extension = orvaStringGetFileExtension(fileName).toLower();
    for (const ORVALanguageView& view : languageViews) {
        if (extension == QLatin1String(view.extension)) {
            return view;
        }
    }
    return genericView;
}
