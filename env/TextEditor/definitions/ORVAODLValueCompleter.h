#pragma once

#include "ORVATextEditorExport.h"

#include <QStringList>

class ORVAModule;
class ORVATree;
class ORVATreeValidatorTagEntry;

/// The values that a tag of the definition language may have, by the kind of value that the language gives it.
class ORVATEXTEDITOR_EXPORT ORVAODLValueCompleter
{
public:
    /// Not sorted. The value is what was typed so far; the scope tree is the chain of the enclosing groups. Entry and
    /// module may be null.
    static QStringList getCompletionList(
        const ORVATreeValidatorTagEntry* tagEntry, const QString& value, ORVAModule* module, const QString& fileName,
        const ORVATree* scopeTree);
    /// Only then is it worth creating the module.
    static bool checkIfGetCompletionListRequiresModule(const ORVATreeValidatorTagEntry* tagEntry);

    /// The directory that "$(LOCAL)" or "$(MODULES)" stands for in that file; any other text as it is.
    static QString expandODLVariable(const QString& text, const QString& fileName);

    // These append to the result.

    /// The entries of the directory that the text names before its last "/". No extensions means all files.
    static void completeFilename(
        QStringList& result, const QString& text, const QString& fileName, bool directoriesOnly,
        const QStringList& extensions);
    /// Fields, and inner modules with a dot, of the module that the value names before its last dot. An internal field
    /// is never one of the module itself.
    static void
    fillFieldList(QStringList& result, const QString& value, ORVAModule* module, bool soNodeOnly, bool internal);
    static void fillModuleList(QStringList& result, const QString& prefix, ORVAModule* module);
};
