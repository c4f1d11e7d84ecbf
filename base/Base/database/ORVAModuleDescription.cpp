/*
 * Builds the list of a module's fields from its definition and renders it as HTML help tables. For
 * anything but a macro, the probe, if set, supplies the first fields; the "Field" entries of the
 * definition then add to these or append new ones. A macro's entry can point to a field of a
 * module in its network, whose type and default are found by describing that inner module in the
 * same way, recursively. Following such a pointer needs an initialized ORVAModuleDatabase, so it
 * is bound to the GUI thread. The result is fixed at construction, and toHtml() only formats it.
 */
#include "ORVAModuleDescription.h"

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAHelpHtml.h"
#include "ORVAModuleDatabase.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"

#include <algorithm>
#include <map>

namespace {

using Field = ORVAModuleDescription::Field;
using Section = ORVAModuleDescription::Section;

// Shared by all descriptions. A description built before setProbe() keeps the fields it got from
// its definition alone.
ORVAModuleDescription::Probe _probe;

// The names serve both as tags to look up in a definition and as table titles, and their order is
// that of the tables.
const std::pair<Section, QLatin1String> _sections[] = {
    {Section::Inputs, QLatin1String("Inputs")},
    {Section::Outputs, QLatin1String("Outputs")},
    {Section::Parameters, QLatin1String("Parameters")}};

/// The "Field" entries of "Interface" and "Description", in this order, with their sections.
std::vector<std::pair<const ORVATree*, Section>> fieldEntries(const ORVATree* definition)
{
    std::vector<std::pair<const ORVATree*, Section>> result;
    const auto addChildren = [&result](const ORVATree* parent, Section section) {
        ORVATreeVector entries;
        if (parent) {
            parent->findAllLocal(entries, QStringLiteral("Field"));
        }
        for (const ORVATree* entry : entries) {
            result.emplace_back(entry, section);
        }
    };
    for (const char* tag : {"Interface", "Description"}) {
        if (const ORVATree* group = definition->findLocalNoCase(QLatin1String(tag))) {
            for (const auto& [section, name] : _sections) {
                addChildren(group->findLocalNoCase(name), section);
            }
            // Entries directly in the group, outside the three sections, count as parameters.
            addChildren(group, Section::Parameters);
        }
    }
    return result;
}

// Ignores case, so entries that differ only in case describe one field. A template so that it
// yields an iterator that fits a const or a mutable list.
template <class Fields> auto findField(Fields& fields, const QString& name)
{
    return std::find_if(fields.begin(), fields.end(), [&name](const Field& field) {
        return field.name.compare(name, Qt::CaseInsensitive) == 0;
    });
}

// Leaves the text as it was when the tag is missing, so that values from an earlier source
// survive.
void take(QString& text, const ORVATree* entry, const QString& tag)
{
    if (const ORVATree* found = entry->findLocalNoCase(tag)) {
        text = found->getValue();
    }
}

// Merges items by exact name, as a field may have inherited some or have several entries. A later
// title replaces an earlier one only if it isn't empty.
void takeItems(Field& field, const ORVATree* entry)
{
    const auto add = [&field](const QString& name, const QString& title) {
        const auto known = std::find_if(
            field.items.begin(), field.items.end(), [&name](const auto& item) { return item.first == name; });
        if (known == field.items.end()) {
            field.items.emplace_back(name, title);
        } else if (!title.isEmpty()) {
            known->second = title;
        }
    };
    if (const ORVATree* items = entry->findLocalNoCase(QStringLiteral("items"))) {
        for (const ORVATree* item : items->children()) {
            add(item->getValue(), orvaTagValue(item, "title"));
        }
    }
    for (const QString& name : orvaTagValue(entry, "values").split(QLatin1Char(','), Qt::SkipEmptyParts)) {
        add(name.trimmed(), QString());
    }
    // Must run after the value was taken. An entry with a type, no value and the values "Low,
    // High" gets the default "Low".
    if (field.value.isEmpty() && !field.items.empty() && entry->findLocalNoCase(QStringLiteral("type"))) {
        field.value = field.items.front().first;
    }
}

/// The modules of a macro's network file.
ORVATreePtr innerNetwork(const ORVATree* macro)
{
    const QString external = orvaTagValue(macro, "externalDefinition");
    const QString file = orvaReplaceExtensionOfFile(external, QStringLiteral("orva"));
    // An empty root instead of null lets the search for inner modules run without a check and find
    // nothing.
    if (external.isEmpty() || !ORVAFile::exists(file)) {
        return new ORVATree(QStringLiteral("root"));
    }
    ORVAODLParser parser(ORVAODLParser::KeepVariables);
    parser.parseORVAODL(file);
    return parser.getTree();
}

// The instance name is stored among the module's field values, so a module without "fields" can't
// match. The caller relies on that tag being there in a result.
const ORVATree* innerModule(const ORVATree* network, const QString& instanceName)
{
    for (const ORVATree* module : network->children()) {
        const ORVATree* const values = module->findLocalNoCase(QStringLiteral("fields"));
        if (values && orvaTagValue(values, "instanceName") == instanceName) {
            return module;
        }
    }
    return nullptr;
}

QString meaning(const Field& field)
{
    QStringList lines;
    if (!field.comment.isEmpty()) {
        lines += QStringLiteral("<span class=\"comment\">%1</span>").arg(field.comment.toHtmlEscaped());
    }
    if (!field.min.isEmpty() || !field.max.isEmpty()) {
        lines += orvaHtmlNote(orvaRangeText(field.min, field.max).toHtmlEscaped());
    }
    for (const auto& [name, title] : field.items) {
        lines +=
            orvaHtmlCode(name) + (title.isEmpty() ? title : QLatin1Char(' ') + orvaHtmlNote(title.toHtmlEscaped()));
    }
    return lines.join(QLatin1String("<br>"));
}

// Works on plain text, before markup is added, so the cut can't split a tag. 80 characters stay
// whole; 81 become the first 80 and an ellipsis.
QString shortened(const QString& value)
{
    constexpr int longest = 80;
    return value.size() <= longest ? value : value.left(longest) + QChar(0x2026);
}

} // namespace

void ORVAModuleDescription::setProbe(Probe probe)
{
    _probe = std::move(probe);
}

ORVAModuleDescription::ORVAModuleDescription(const ORVATree* definition) : ORVAModuleDescription(definition, {}) {}

ORVAModuleDescription::ORVAModuleDescription(const ORVATree* definition, const QStringList& outerMacros)
{
    const QString& type = definition->getValue();
    const bool isMacro = definition->getName().compare(QLatin1String("MacroModule"), Qt::CaseInsensitive) == 0;
    if (!isMacro && _probe) {
        _fields = _probe(type);
    }

    const bool isOfSceneGraph =
        definition->getName() == QLatin1String("InventorModule") && orvaTagValue(definition, "DLL").isEmpty() &&
        orvaTagValue(definition, "author").isEmpty() && orvaTagValue(definition, "class").isEmpty();
    if (isOfSceneGraph) {
        _manual = QStringLiteral("%1/class%2.html").arg(orvaPrefs->variable(QStringLiteral("InventorDocUrl")), type);
    }

    const ORVATreePtr network = innerNetwork(definition);
    // Keeps the fields per inner type, so that ten entries pointing into modules of one type
    // describe it once.
    std::map<QString, Fields> innerTypes;
    const auto innerField = [&](const QString& internalName) -> Field {
        const ORVATree* const module = innerModule(network, internalName.section(QLatin1Char('.'), 0, 0));
        // Ends the recursion for macros that contain each other: if A holds B and B holds A, the
        // inner A has A and B as outer macros and looks no further.
        if (!module || outerMacros.contains(type)) {
            return {};
        }
        // An unknown type keeps its empty list and isn't looked up again.
        const auto [inner, isNew] = innerTypes.try_emplace(module->getValue());
        const ORVATreePtr innerDefinition =
            isNew ? ORVAModuleDatabase::self()->findUpdatedModule(inner->first) : nullptr;
        if (innerDefinition) {
            inner->second = ORVAModuleDescription(innerDefinition, outerMacros + QStringList(type))._fields;
        }
        // With "Filter.size.x" the instance is "Filter" and the field "size.x". A value saved in
        // the network then overrides the default of the inner type.
        const QString name = internalName.section(QLatin1Char('.'), 1);
        const auto found = findField(inner->second, name);
        Field field = found == inner->second.end() ? Field() : *found;
        take(field.value, module->findLocalNoCase(QStringLiteral("fields")), name);
        return field;
    };

    for (const auto& [entry, section] : fieldEntries(definition)) {
        if (entry->findLocalNoCase(QStringLiteral("removed"))) {
            continue;
        }
        auto field = findField(_fields, entry->getValue());
        // The first source to name a field decides its section, type and, apart from the
        // first-item default, its value. "Interface" is read before "Description", so an entry in
        // the latter can add a comment without moving the field.
        if (field == _fields.end()) {
            const QString internalName = orvaTagValue(entry, "internalName");
            field = _fields.insert(field, innerField(internalName));
            // The copied inner field carries its own name and section, which must give way to
            // those of the macro. Its comment, range and items stay unless the entry has its own.
            field->name = entry->getValue();
            field->section = section;
            if (internalName.isEmpty()) {
                take(field->type, entry, QStringLiteral("type"));
                take(field->value, entry, QStringLiteral("value"));
            }
        }
        take(field->comment, entry, QStringLiteral("comment"));
        take(field->min, entry, QStringLiteral("min"));
        take(field->max, entry, QStringLiteral("max"));
        takeItems(*field, entry);
    }
}

QString ORVAModuleDescription::toHtml() const
{
    QString html;
    for (const auto& [section, title] : _sections) {
        const bool hasValues = section == Section::Parameters;
        ORVAHelpTable table = hasValues ? ORVAHelpTable{{"Name", 24}, {"Type", 11}, {"Default", 17}, {"Meaning", 48}}
                                        : ORVAHelpTable{{"Name", 24}, {"Type", 11}, {"Meaning", 65}};
        for (const Field& field : _fields) {
            if (field.section != section) {
                continue;
            }
            QStringList cells{orvaHtmlName(field.name), field.type.toHtmlEscaped(), meaning(field)};
            if (hasValues) {
                // Goes between type and meaning, to match the four columns of the parameter table.
                cells.insert(2, orvaHtmlCode(shortened(field.value)));
            }
            table.addRow(cells);
        }
        html += table.toHtml(title);
    }
    if (!_manual.isEmpty()) {
        html += orvaHtmlListing("The scene graph's manual explains the fields", {orvaHtmlLink(_manual, _manual)});
    }
    return html.isEmpty() ? QStringLiteral("<p>This module has no fields.</p>") : html;
}
