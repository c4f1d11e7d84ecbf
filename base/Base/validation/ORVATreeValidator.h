#pragma once

#include "ORVATree.h"

#include <QHash>
#include <QObject>

#include <memory>
#include <vector>

class ORVATreeValidatorGroupEntry;
class ORVATreeValidatorTagEntry;
class ORVATreeValueValidator;
class ORVATreeValueValidatorCreatorBase;

/// Checks trees against the language's definition, which is itself a tree ("OrvaneValidatorDefinition").
///
/// Validation also corrects letter case, marks nodes valid or invalid, and gives every node the entry that describes
/// it as user data. Those pointers lead into the validator, so one that is replaced is given to retire(), not deleted.
class ORVABASE_EXPORT ORVATreeValidator : public QObject
{
    Q_OBJECT
public:
    /// Builds the table of value types; harmless when it is there.
    static void init();
    /// Frees the table and the retired validators.
    static void cleanup();

    explicit ORVATreeValidator(ORVATree* definition);
    ~ORVATreeValidator() override;

    /// Keeps a replaced validator until cleanup(), since trees in use still point into it. Null is ignored.
    static void retire(ORVATreeValidator* validator);

    /// True when every tag of the tree is known. Rejected values are reported and mark their nodes invalid without
    /// making the result false. Silent leaves out the messages about unknown tags only; withStyles follows the style
    /// definitions in the tree, so that style prototypes are known as tags.
    bool validate(ORVATree* tree, bool silent, bool withStyles);

    /// In the order of their definitions.
    QList<const ORVATreeValidatorGroupEntry*> groups() const;

    /// Null for an unknown type: any value is allowed.
    static std::unique_ptr<ORVATreeValueValidator> createValueValidator(const QString& typeName, ORVATree* definition);

    /// Whether values that name files are looked up on disk.
    static void setFileExistsCheck(bool on) { _fileExistsCheck = on; }
    static bool fileExistsCheck() { return _fileExistsCheck; }

protected:
    bool validate(ORVATree* node, ORVATreeValidatorGroupEntry* group);
    void addGroups(ORVATree* tree);
    void setup(ORVATreeValidatorGroupEntry* group);

private:
    void addControls();
    void allowTags(ORVATreeValidatorGroupEntry* group, const ORVATree* tags);
    void allowGroup(ORVATreeValidatorGroupEntry* group, const ORVATree* rule);
    void allowChildren(ORVATreeValidatorGroupEntry* group, const ORVATree* children);
    bool validateChild(ORVATree* node, ORVATree* child, ORVATreeValidatorGroupEntry* group);
    bool validateAs(ORVATree* node, ORVATreeValidatorGroupEntry* group);
    ORVATreeValidatorGroupEntry* prototypeParent(const ORVATree* prototype) const;
    ORVATreeValidatorGroupEntry*
    stylePrototypeGroup(const ORVATree* node, const ORVATreeValidatorGroupEntry* group) const;

    QHash<QString, ORVATreeValidatorGroupEntry*> _groups;
    ORVATreePtr _definition;
    std::vector<std::unique_ptr<ORVATreeValidatorTagEntry>> _entries;
    std::vector<ORVATreeValidatorGroupEntry*> _groupsInSetup;
    bool _silent = false;
    bool _withStyles = false;

    static bool _fileExistsCheck;
    /// By the type's name in lower case.
    static QHash<QString, std::shared_ptr<const ORVATreeValueValidatorCreatorBase>> _valueValidatorFactory;
};
