#pragma once

#include "ORVATreeValidatorTagEntry.h"

#include <QHash>
#include <QList>

/// What may stand inside a tag that has children. All keys of its tables are in lower case.
///
/// The entries it points to belong to the validator.
class ORVABASE_EXPORT ORVATreeValidatorGroupEntry : public ORVATreeValidatorTagEntry
{
public:
    using TagEntries = QHash<QString, ORVATreeValidatorTagEntry*>;
    using GroupEntries = QHash<QString, ORVATreeValidatorGroupEntry*>;
    /// From the alias to the node whose value is the tag that it stands for.
    using Aliases = QHash<QString, ORVATree*>;

    explicit ORVATreeValidatorGroupEntry(ORVATree* definition);
    ~ORVATreeValidatorGroupEntry() override;

    bool isGroupEntry() const override;
    QString getODLHelpAnchor() const override;
    QString getScriptingClassName() const override;
    QString name() const override;
    QString getAllowedValue() const override;

    virtual const TagEntries& getAllowedSimpleTags() const;
    virtual const GroupEntries& getAllowedChildren() const;
    virtual const Aliases& getAllowedAliases() const;
    virtual void addAllowedChild(ORVATreeValidatorGroupEntry* group);

    void setName(const QString& name) { _name = name; }
    bool isReady() const { return _ready; }
    void setReady(bool on) { _ready = on; }
    bool isPrototype() const { return _prototype; }
    void setIsPrototype(bool on) { _prototype = on; }
    /// Every child is accepted.
    bool allowAny() const { return _allowAny; }
    void setAllowAny(bool on) { _allowAny = on; }
    /// The group that validates every child that isn't described, or null.
    ORVATreeValidatorGroupEntry* allowGroupForAnyChild() const { return _allowGroupForAnyChild; }
    void setAllowGroupForAnyChild(ORVATreeValidatorGroupEntry* group) { _allowGroupForAnyChild = group; }
    /// The group whose help an alias group shows.
    void setAliasResolve(ORVATreeValidatorGroupEntry* group) { _aliasResolve = group; }
    /// The groups merged into this one.
    QList<ORVATreeValidatorGroupEntry*> allowedGroups() const { return _allowedGroups; }

    void insertAllowedChildTag(const QString& key, ORVATreeValidatorTagEntry* tag) { _simpleTags.insert(key, tag); }
    void insertAllowedChildGroup(const QString& key, ORVATreeValidatorGroupEntry* group)
    {
        _children.insert(key, group);
    }
    void insertAlias(const QString& key, ORVATree* alias) { _aliases.insert(key, alias); }
    /// Merges the other group into this one; keys that this group has already are reported and kept.
    void append(ORVATreeValidatorGroupEntry* other);

private:
    /// The group that help is taken from, or null when it is this one.
    const ORVATreeValidatorGroupEntry* helpGroup() const;
    QString nameOrValue() const;

    QString _name;
    Aliases _aliases;
    bool _allowAny = false;
    bool _prototype = false;
    ORVATreeValidatorGroupEntry* _allowGroupForAnyChild = nullptr;
    ORVATreeValidatorGroupEntry* _aliasResolve = nullptr;
    TagEntries _simpleTags;
    GroupEntries _children;
    QList<ORVATreeValidatorGroupEntry*> _allowedGroups;
    bool _ready = false;
};
