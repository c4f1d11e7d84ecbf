#pragma once

#include "ORVATree.h"

#include <QString>

#include <memory>

class ORVATreeValidatorGroupEntry;
class ORVATreeValueValidator;

/// What the validator definition says about one tag. Validated nodes carry their entry as user data.
class ORVABASE_EXPORT ORVATreeValidatorTagEntry
{
public:
    /// The parent is the group in whose "allowTags" the tag stands.
    ORVATreeValidatorTagEntry(ORVATree* definition, ORVATreeValidatorGroupEntry* parent);
    ORVATreeValidatorTagEntry(const ORVATreeValidatorTagEntry&) = delete;
    ORVATreeValidatorTagEntry& operator=(const ORVATreeValidatorTagEntry&) = delete;
    virtual ~ORVATreeValidatorTagEntry();

    virtual bool isGroupEntry() const;
    /// The anchor of the tag's section in the language's help.
    virtual QString getODLHelpAnchor() const;
    /// The class whose scripting help belongs to the tag; null when there is none.
    virtual QString getScriptingClassName() const;
    virtual QString name() const;
    /// The definition node.
    virtual ORVATree* tree() const;
    /// The name of the value type.
    virtual QString getAllowedValue() const;
    /// Editors should write a value.
    virtual bool isValueRecommended() const;

    /// Panels show the value in the user's language.
    bool isTranslated() const { return _translated; }
    /// False when the value is rejected; also marks the node when its value is to be translated.
    bool validate(ORVATree* node) const;
    /// Null when any value is allowed.
    ORVATreeValueValidator* valueValidator() const { return _valueValidator.get(); }
    ORVATreeValidatorGroupEntry* parent() const { return _parent; }

protected:
    /// An entry without a value check.
    explicit ORVATreeValidatorTagEntry(ORVATree* definition);

    /// Referenced: an entry of a retired validator outlives the global tree that defined its control.
    ORVATreePtr _definition;

private:
    std::unique_ptr<ORVATreeValueValidator> _valueValidator;
    bool _translated;
    ORVATreeValidatorGroupEntry* _parent = nullptr;
};
