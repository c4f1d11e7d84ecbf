/*
 * Builds the candidates for a tag's value from the kind of value that its validator entry allows.
 * getCompletionList returns the rule's own values if there are some; otherwise the kind in lower
 * case picks a function or a word list from the constant tables below, or a directory listing. The
 * sources that need a module stand in a table of their own, which
 * checkIfGetCompletionListRequiresModule also reads, so that a caller can ask before it creates
 * one. Candidates for dotted names and file paths carry the part before the last separator, while
 * what was typed after it narrows nothing.
 */
#include "ORVAODLValueCompleter.h"

#include "ORVABasics.h"
#include "ORVAEnumField.h"
#include "ORVAFieldFactory.h"
#include "ORVAGlobalEventFilter.h"
#include "ORVAModule.h"
#include "ORVAModuleDatabase.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVATreeValidatorTagEntry.h"
#include "ORVATreeValueValidator.h"

#include <QDir>
#include <QFontDatabase>

namespace {

// Holds the value by reference, so a request must not outlive the call that it is made for. The
// module is null when only a general source can be chosen.
struct ValueRequest
{
    const QString& value;
    ORVAModule* module;
    const ORVATree* scopeTree;
};

// Splits at every single space, so two in a row would add an empty candidate.
QStringList wordsOf(const char* text)
{
    return QString::fromLatin1(text).split(QLatin1Char(' '));
}

/// What stands before the last dot; empty without one.
QString ownerInPath(const QString& path)
{
    // Without a dot lastIndexOf gives -1, and left(-1) would return the whole text; hence the
    // lower bound of 0. "a.b.c" gives "a.b".
    return path.left(std::max(path.lastIndexOf(QLatin1Char('.')), 0));
}

QStringList fieldNamesOf(ORVAModule* module, bool soNodeOnly)
{
    if (!soNodeOnly) {
        return module->parameters() + module->inputs() + module->outputs();
    }
    QStringList names;
    for (const ORVAField* field : module->outputFields()) {
        if (field->shortClassName() == QLatin1String("SoNode")) {
            names += field->getName();
        }
    }
    return names;
}

// The flags are template parameters so that each combination is a plain function with the
// signature that the tables store.
template <bool soNodeOnly, bool internal> QStringList fieldValues(const ValueRequest& request)
{
    QStringList names;
    ORVAODLValueCompleter::fillFieldList(names, request.value, request.module, soNodeOnly, internal);
    return names;
}

QStringList scriptFunctions(const ValueRequest& request)
{
    const QString object = ownerInPath(request.value);
    const QString path = object.isEmpty() ? object : QString(object + QLatin1Char('.'));
    QStringList names =
        request.module->scriptContext()->introspection(QString(), object, ORVAAbstractScriptContext::FunctionNames);
    // Cuts the arguments off and puts the typed owner back: after "tools.r" a name "run(x)"
    // becomes "tools.run". Functions that differ only in their arguments end up as equal entries.
    for (QString& name : names) {
        name = path + name.section(QLatin1Char('('), 0, 0);
    }
    return names;
}

/// Of the field that an enclosing description or button bar is about.
QStringList enumItemsInScope(const ValueRequest& request)
{
    // Goes from the outermost group inwards, and the first match ends the search even if its field
    // is unknown. The count check has to come first, because the body reads child 0.
    for (const ORVATree* group = request.scopeTree; group && group->count() > 0; group = group->getChild(0)) {
        const bool isDescription = orvaStringEqual(group->getName(), QStringLiteral("description")) &&
                                   orvaStringEqual(group->getChild(0)->getName(), QStringLiteral("field"));
        if (isDescription || orvaStringEqual(group->getName(), QStringLiteral("buttonbar"))) {
            const QString name = (isDescription ? group->getChild(0) : group)->getValue();
            // The cast gives null for a missing field as well as for one that isn't an enum, so
            // one check covers both.
            auto* const field = qobject_cast<ORVAEnumField*>(request.module->lookupField(name));
            return field ? field->items() : QStringList();
        }
    }
    return {};
}

// Each genre is followed by those below it, before its next sibling. A null tree gives an empty
// list.
QStringList genreNamesBelow(const ORVATree* tree)
{
    ORVATreeVector genres;
    if (tree) {
        tree->findAllLocal(genres, QStringLiteral("genre"));
    }
    QStringList names;
    for (const ORVATree* genre : genres) {
        names << genre->getValue() << genreNamesBelow(genre);
    }
    return names;
}

QStringList globalGroupNames(const ValueRequest&)
{
    QStringList names;
    for (const ORVAModuleEntry* entry : ORVAModuleDatabase::self()->modules()) {
        if (const ORVATree* group =
                entry->isValid() ? entry->tree()->findLocalNoCase(QStringLiteral("group")) : nullptr) {
            // One module may name several groups, and many modules share a group, so the
            // duplicates are removed at the end.
            names += group->getValue().split(ORVATree::listSeparator(), Qt::SkipEmptyParts);
        }
    }
    names.removeDuplicates();
    return names;
}

// An unset name gives no candidate at all instead of an empty one.
QStringList ownUserName(const ValueRequest&)
{
    const QString name = orvaPrefs->variable(QStringLiteral("UserName"));
    return name.isEmpty() ? QStringList() : QStringList(name);
}

using ValueSources = QMap<QString, QStringList (*)(const ValueRequest&)>;

// Keys must be in lower case, as the kind is lowered before the lookup. These functions may use
// the module unchecked, because getCompletionList looks here only when it has one.
const ValueSources sourcesWithModule = {
    {"field", fieldValues<false, false>},
    {"fieldexpression", fieldValues<false, false>},
    {"field_or_double", fieldValues<false, false>},
    {"sonodefield", fieldValues<true, false>},
    {"internalfield", fieldValues<false, true>},
    {"script", scriptFunctions},
    {"enumitem", enumItemsInScope},
    {"moduleinstancename", [](const ValueRequest& request) { return request.module->modules(); }},
};

// These ignore the request, so they work without a module. A kind that stood in both tables would
// be served from this one.
const ValueSources generalSources = {
    {"color", [](const ValueRequest&) { return QColor::colorNames(); }},
    {"fieldtype", [](const ValueRequest&) { return ORVAFieldFactory::typeNames(); }},
    {"fontfamily", [](const ValueRequest&) { return QFontDatabase().families(); }},
    {"eventnamelist", [](const ValueRequest&) { return ORVAGlobalEventFilter::eventNames(); }},
    {"genrenamelist", [](const ValueRequest&) { return genreNamesBelow(orvaPrefs->getGenreScopes()); }},
    {"groupnamelist", globalGroupNames},
    {"authors", ownUserName},
};

const QMap<QString, const char*> fixedValues = {
    {"translatedkeysequence", "Ctrl+ Alt+"},
    {"layoutname", "Table Vertical Horizontal Grid Splitter"},
    {"viewertype", "SoExaminerViewer SoRenderArea"},
};

} // namespace

// Looks only at the kind. Even after a true result getCompletionList may return the rule's own
// values and leave the module unused.
bool ORVAODLValueCompleter::checkIfGetCompletionListRequiresModule(const ORVATreeValidatorTagEntry* tagEntry)
{
    return tagEntry && sourcesWithModule.contains(tagEntry->getAllowedValue().toLower());
}

QStringList ORVAODLValueCompleter::getCompletionList(
    const ORVATreeValidatorTagEntry* tagEntry, const QString& value, ORVAModule* module, const QString& fileName,
    const ORVATree* scopeTree)
{
    if (!tagEntry) {
        return {};
    }
    const ORVATreeValueValidator* const rule = tagEntry->valueValidator();
    QStringList values = rule ? rule->possibleValues() : QStringList();
    if (!values.isEmpty()) {
        return values;
    }
    const QString kind = tagEntry->getAllowedValue().toLower();
    // The module table supplies the default for a kind that isn't general. Without a module
    // "field" therefore gives a null function and falls through to the branches below, none of
    // which takes it.
    if (const auto source = generalSources.value(kind, module ? sourcesWithModule.value(kind) : nullptr)) {
        values = source({value, module, scopeTree});
    } else if (const char* words = fixedValues.value(kind)) {
        values = wordsOf(words);
    } else if (kind == QLatin1String("directory")) {
        completeFilename(values, value, fileName, true, {});
    } else if (kind.endsWith(QLatin1String("file")) && rule) {
        completeFilename(values, value, fileName, false, rule->possibleFileExtensions());
    }
    return values;
}

// Only a text that is exactly the variable is replaced; "$(LOCAL)/x" comes back unchanged, so
// completeFilename passes the first path component alone.
QString ORVAODLValueCompleter::expandODLVariable(const QString& text, const QString& fileName)
{
    if (text == QLatin1String("$(LOCAL)")) {
        return orvaStringRemoveLastPathComponent(fileName);
    }
    return text == QLatin1String("$(MODULES)") ? orvaPrefs->variable(QStringLiteral("MODULES")) : text;
}

void ORVAODLValueCompleter::completeFilename(
    QStringList& result, const QString& text, const QString& fileName, bool directoriesOnly,
    const QStringList& extensions)
{
    const QLatin1Char slash('/');
    // True for an empty text and for each beginning up to the full "$(LOCAL)". With a slash after
    // it the text is longer than the variable, and the directory is listed instead.
    if (QStringLiteral("$(LOCAL)").startsWith(text)) {
        result += QStringLiteral("$(LOCAL)/[+]");
        return;
    }
    const QString first = text.section(slash, 0, 0);
    const QString path = text.contains(slash) ? text.left(text.lastIndexOf(slash) + 1) : QString(text + slash);
    QStringList patterns;
    for (const QString& extension : extensions) {
        patterns += QLatin1String("*.") + extension;
    }
    // For "$(LOCAL)/img/ic" first is "$(LOCAL)" and path is "$(LOCAL)/img/". Only the directory to
    // read gets the expanded variable; the candidates keep it as typed.
    const QDir directory(expandODLVariable(first, fileName) + path.mid(first.size()));
    // AllDirs exempts folders from the name patterns, so one can still descend when only certain
    // files are wanted. NoDot drops "." but keeps ".." for going up.
    const QDir::Filters folders = QDir::AllDirs | QDir::NoDot;
    for (const QString& entry : directory.entryList(patterns, directoriesOnly ? folders : folders | QDir::Files)) {
        result += path + entry;
    }
}

void ORVAODLValueCompleter::fillFieldList(
    QStringList& result, const QString& value, ORVAModule* module, bool soNodeOnly, bool internal)
{
    const QLatin1Char dot('.');
    const bool isInner = value.contains(dot);
    // For "a.b.fi" the owner is the inner module "a.b" and each candidate starts with "a.b.". An
    // unknown inner module adds nothing.
    ORVAModule* const owner = isInner ? module->module(ownerInPath(value)) : module;
    if (!owner) {
        return;
    }
    const QString path = value.left(value.lastIndexOf(dot) + 1);
    // An internal field needs a dotted value: at first only the inner modules are offered, and
    // once "sub." is accepted the fields of "sub" follow.
    if (isInner || !internal) {
        for (const QString& name : fieldNamesOf(owner, soNodeOnly)) {
            result += path + name;
        }
    }
    for (const QString& name : owner->modules()) {
        result += path + name + dot;
    }
}

// Unlike fillFieldList this one filters by the prefix, in any letter case, and adds no dot. An
// empty prefix matches every inner module; the module must not be null.
void ORVAODLValueCompleter::fillModuleList(QStringList& result, const QString& prefix, ORVAModule* module)
{
    for (const QString& name : module->modules()) {
        if (name.startsWith(prefix, Qt::CaseInsensitive)) {
            result += name;
        }
    }
}
