/*
 * Answers what the validator and the help ask about one group of the definition: its name, its
 * help, and the tags, child groups and aliases allowed in it. The tables start empty and are
 * filled through the insert functions and append(), which copies the entries of another group.
 * Help questions go first to the group that an alias stands for and otherwise are answered from
 * the definition node, with names built from the group's own name as the last resort.
 */
#include "ORVATreeValidatorGroupEntry.h"

#include "ORVAMessage.h"
#include "ORVATree.h"

namespace {

/// Adds what the group does not have; what it has already is reported.
template <class Entry, class Report>
void mergeEntries(QHash<QString, Entry*>& entries, const QHash<QString, Entry*>& others, const Report& report)
{
    // The first group merged wins: if two groups describe "label" and are appended in turn, the
    // entry of the first stays and the second is reported.
    for (auto other = others.begin(); other != others.end(); ++other) {
        if (entries.contains(other.key())) {
            report(*other);
        } else {
            entries.insert(other.key(), *other);
        }
    }
}

} // namespace

// Uses the base constructor without a parent or value validator, so validate() on a group accepts
// any value and only sets the translation flag.
ORVATreeValidatorGroupEntry::ORVATreeValidatorGroupEntry(ORVATree* definition) : ORVATreeValidatorTagEntry(definition)
{
}

ORVATreeValidatorGroupEntry::~ORVATreeValidatorGroupEntry() = default;

bool ORVATreeValidatorGroupEntry::isGroupEntry() const
{
    return true;
}

// Null also when the node is marked as an alias but setAliasResolve() has set no group; the
// callers then use this group's own data.
const ORVATreeValidatorGroupEntry* ORVATreeValidatorGroupEntry::helpGroup() const
{
    const ORVATree* const alias = _definition->findLocal(QStringLiteral("alias"));
    return alias && alias->boolValue() ? _aliasResolve : nullptr;
}

QString ORVATreeValidatorGroupEntry::nameOrValue() const
{
    return _name.isEmpty() ? _definition->getValue() : _name;
}

// A chain of aliases is followed to its end. An empty "odlHelp" counts as missing, so a group
// named Panel gets "odl_Panel".
QString ORVATreeValidatorGroupEntry::getODLHelpAnchor() const
{
    if (const ORVATreeValidatorGroupEntry* group = helpGroup()) {
        return group->getODLHelpAnchor();
    }
    const ORVATree* const anchor = _definition->findLocal(QStringLiteral("odlHelp"));
    return anchor && !anchor->getValue().isEmpty() ? anchor->getValue() : QLatin1String("odl_") + nameOrValue();
}

// Without "scriptingHelp", a group named Panel gives "ORVAPanelControl".
QString ORVATreeValidatorGroupEntry::getScriptingClassName() const
{
    if (const ORVATreeValidatorGroupEntry* group = helpGroup()) {
        return group->getScriptingClassName();
    }
    const QString className = ORVATreeValidatorTagEntry::getScriptingClassName();
    return className.isEmpty() ? QLatin1String("ORVA") + nameOrValue() + QLatin1String("Control") : className;
}

QString ORVATreeValidatorGroupEntry::name() const
{
    return _name;
}

// The node's own value is no type here, as it is in the base class, because nameOrValue() may use
// it as the group's name.
QString ORVATreeValidatorGroupEntry::getAllowedValue() const
{
    const ORVATree* const value = _definition->findLocalNoCase(QStringLiteral("value"));
    return value ? value->getValue() : QStringLiteral("STRING");
}

const ORVATreeValidatorGroupEntry::TagEntries& ORVATreeValidatorGroupEntry::getAllowedSimpleTags() const
{
    return _simpleTags;
}

const ORVATreeValidatorGroupEntry::GroupEntries& ORVATreeValidatorGroupEntry::getAllowedChildren() const
{
    return _children;
}

const ORVATreeValidatorGroupEntry::Aliases& ORVATreeValidatorGroupEntry::getAllowedAliases() const
{
    return _aliases;
}

// The name must be set before, since it becomes the key. Unlike append(), this replaces a child
// that has the same key.
void ORVATreeValidatorGroupEntry::addAllowedChild(ORVATreeValidatorGroupEntry* group)
{
    insertAllowedChildGroup(group->name().toLower(), group);
}

// Copies what the other group holds now; entries added to it later don't arrive here, so it has to
// be filled first. Its allowAny flag and its group for any child are not taken over.
void ORVATreeValidatorGroupEntry::append(ORVATreeValidatorGroupEntry* other)
{
    _allowedGroups.append(other);
    mergeEntries(_children, other->_children, [](const ORVATreeValidatorGroupEntry* child) {
        orvaSemanticError(child->tree()) << "Allowed child overwritten";
    });
    mergeEntries(_simpleTags, other->_simpleTags, [](const ORVATreeValidatorTagEntry* tag) {
        orvaSemanticError(tag->tree()) << "Allowed tag overwritten";
    });
    mergeEntries(
        _aliases, other->_aliases, [this](const ORVATree*) { orvaSemanticError(_definition) << "alias overwritten"; });
}
