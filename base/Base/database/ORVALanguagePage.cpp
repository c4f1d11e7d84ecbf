/*
 * Turns the groups and tags of a validator into one HTML page. The constructor picks the groups to
 * show, and toHtml() writes a list of contents and then a section for each of them, in the
 * validator's order. Sections refer to each other by anchors, so links and headings must take them
 * from the same entry. What a group has from included groups is not repeated but linked. The page
 * keeps plain pointers to the groups, so the validator has to outlive it.
 */
#include "ORVALanguagePage.h"

#include "ORVAHelpHtml.h"
#include "ORVAPrefs.h"
#include "ORVATreeValEntryList.h"
#include "ORVATreeValidator.h"

#include <algorithm>

namespace {

using Group = ORVATreeValidatorGroupEntry;

/// Types whose names say little.
const std::pair<const char*, const char*> _typeTexts[] = {
    {"string", "text"},
    {"translatedstring", "text, translated"},
    {"translatedkeysequence", "keys, like Ctrl+S"},
    {"bool", "yes or no"},
    {"int", "whole number"},
    {"uint", "whole number, not negative"},
    {"double", "number"},
    {"field", "name of a field"},
    {"field_or_double", "number, or name of a field"},
    {"fieldexpression", "expression over fields"},
    {"internalfield", "module.field"},
    {"sonodefield", "name of a field that holds a scene"},
    {"moduleinstancename", "name of an inner module"},
    {"script", "name of a function, or script text"},
    {"imagefile", "picture file"},
    {"odlfile", ".script file"},
    {"orvafile", ".orva file"},
    {"htmlfile", ".html file"},
    {"scriptfile", ".py or .js file"},
    {"authors", "names, separated by commas"},
    {"keywords", "words"},
    {"genrenamelist", "names of genres"},
    {"groupnamelist", "names of groups"},
    {"eventnamelist", "names of events"},
    {"enumitem", "name of an item"},
    {"fontfamily", "name of a font"},
    {"layoutname", "name of a container, like Horizontal"},
};

QString defaultText(const ORVATreeValidatorTagEntry* entry)
{
    // The result is HTML that begins with a semicolon, as it is put right behind the text of
    // valueText(). A default of 5 reads "; <code>5</code> without it".
    const QString value = orvaTagValue(entry->tree(), "default");
    return value.isEmpty() ? value : QStringLiteral("; %1 without it").arg(orvaHtmlCode(value));
}

/// The tag, or words that tell it from others of that name.
QString titleOf(const Group* group)
{
    const QString title = orvaTagValue(group->tree(), "title");
    return title.isEmpty() ? group->name() : title;
}

QString linkTo(const Group* group, const QString& text)
{
    return orvaHtmlLink(QLatin1Char('#') + group->getODLHelpAnchor(), text);
}

/// Not those that it has from the groups it includes.
bool hasOwnChild(const Group* group, const Group* child)
{
    // The pointers are compared, not just the names: a group that defines a child of its own under
    // the name of an included one still has it as its own. The children are keyed by lower-case
    // names.
    const auto has = [child](const Group* parent) {
        return parent->getAllowedChildren().value(child->name().toLower()) == child;
    };
    const QList<Group*> included = group->allowedGroups();
    return has(group) && std::none_of(included.begin(), included.end(), has);
}

void addIncluded(const Group* group, QStringList& links)
{
    // Goes down depth first, so a group is followed by those that it includes itself. A group that
    // is reached in two ways is listed twice. Groups must not include each other in a circle, or
    // this would not end.
    for (const Group* included : group->allowedGroups()) {
        links += linkTo(included, titleOf(included));
        addIncluded(included, links);
    }
}

} // namespace

ORVALanguagePage::ORVALanguagePage(
    const ORVATreeValidator& validator, QHash<QString, QString> classPages, QStringList fieldTypes)
    : _classPages(std::move(classPages)), _fieldTypes(std::move(fieldTypes))
{
    for (const Group* group : validator.groups()) {
        // An alias has the help of the group that it stands for.
        const ORVATree* const alias = group->tree()->findLocal(QStringLiteral("alias"));
        if (!alias || !alias->boolValue()) {
            _groups += group;
        }
    }
}

QString ORVALanguagePage::toHtml() const
{
    QString html = contents();
    for (const Group* group : _groups) {
        html += section(group);
    }
    return html;
}

QString ORVALanguagePage::contents() const
{
    // The map sorts the links by lower-case name, whatever the order of the validator. Of names
    // that differ only in case, the last one stays.
    QMap<QString, QString> links;
    for (const Group* group : _groups) {
        // Groups with a title of their own, or with a leading underscore, get a section but no
        // place in this list of tags.
        if (!group->name().startsWith(QLatin1Char('_')) && titleOf(group) == group->name()) {
            links.insert(group->name().toLower(), linkTo(group, group->name()));
        }
    }
    return orvaHtmlListing("Tags that hold others", links.values());
}

QStringList ORVALanguagePage::placesOf(const Group* group) const
{
    QStringList links;
    for (const Group* parent : _groups) {
        // Only the group that brings the child in is named. Those that merely include that group
        // are left out, and their own sections link to it.
        if (hasOwnChild(parent, group)) {
            links += linkTo(parent, titleOf(parent));
        }
    }
    return links;
}

QString ORVALanguagePage::valueText(const ORVATreeValidatorTagEntry* entry) const
{
    // The type is compared in lower case. The result is HTML: listed values are escaped one by
    // one, other texts as a whole at the end.
    const QString type = entry->getAllowedValue().toLower();
    QStringList values = type == QLatin1String("fieldtype") ? _fieldTypes : QStringList();
    if (type == QLatin1String("enum")) {
        values = orvaTagValue(entry->tree(), "values").split(ORVATree::listSeparator(), Qt::SkipEmptyParts);
    }
    // An enumeration without values, or field types when none were given, falls through to the
    // wording for types below.
    if (!values.isEmpty()) {
        std::transform(values.begin(), values.end(), values.begin(), orvaHtmlCode);
        return values.join(QLatin1String(", "));
    }
    const auto* known = std::find_if(std::begin(_typeTexts), std::end(_typeTexts), [&type](const auto& text) {
        return type == QLatin1String(text.first);
    });
    // A type without a text in the table stands under its own lower-case name. An "int" from 0 to
    // 10 becomes "whole number, 0 to 10".
    QString text = known == std::end(_typeTexts) ? type : QLatin1String(known->second);
    const QString range = orvaRangeText(orvaTagValue(entry->tree(), "min"), orvaTagValue(entry->tree(), "max"));
    if (!range.isEmpty()) {
        text += QLatin1String(", ") + range;
    }
    return text.toHtmlEscaped();
}

QString ORVALanguagePage::section(const Group* group) const
{
    QString html = QStringLiteral("<h2 id=\"%1\">%2</h2>\n")
                       .arg(group->getODLHelpAnchor().toHtmlEscaped(), titleOf(group).toHtmlEscaped());
    const QString comment = orvaTagValue(group->tree(), "comment");
    if (!comment.isEmpty()) {
        html += QStringLiteral("<p>%1</p>\n").arg(comment.toHtmlEscaped());
    }
    // A group can have a value besides its children, and then its entry is described in the same
    // way as that of a simple tag.
    if (group->tree()->findLocalNoCase(QStringLiteral("value"))) {
        html += orvaHtmlListing("Its value", {valueText(group)});
    }
    html += orvaHtmlListing("Listed in", placesOf(group));

    QStringList children;
    for (const ORVATreeValidatorTagEntry* entry : ORVATreeValEntryList(group->getAllowedChildren())) {
        // The cast is unchecked and relies on the allowed children being groups, while simple tags
        // come from getAllowedSimpleTags().
        const auto* const child = static_cast<const Group*>(entry);
        if (hasOwnChild(group, child)) {
            children += linkTo(child, child->name());
        }
    }
    if (group->allowAny() || group->allowGroupForAnyChild()) {
        children += QStringLiteral("any tag");
    }
    html += orvaHtmlListing("Holds", children);
    QStringList included;
    addIncluded(group, included);
    html += orvaHtmlListing("Takes all tags of", included);

    // The class pages are keyed by the name that scripts see, so the group's class name is
    // translated before the lookup. A class without a page gets no line.
    const QString className = orvaPrefs->getFakedScriptClassName(group->getScriptingClassName());
    if (_classPages.contains(className)) {
        html += orvaHtmlListing("In scripts", {orvaHtmlLink(_classPages[className], className)});
    }

    ORVAHelpTable table{{"Tag", 26}, {"Value", 28}, {"Meaning", 46}};
    for (const ORVATreeValidatorTagEntry* tag : ORVATreeValEntryList(group->getAllowedSimpleTags())) {
        // Tags of included groups have another parent. They are found by the links under "Takes
        // all tags of", and their anchors stay unique on the page.
        if (tag->parent() == group) {
            table.addRow(
                {orvaHtmlName(tag->name(), tag->getODLHelpAnchor()), valueText(tag) + defaultText(tag),
                 orvaTagValue(tag->tree(), "comment").toHtmlEscaped()});
        }
    }
    return html + table.toHtml();
}
