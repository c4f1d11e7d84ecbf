/*
 * Ties one definition node to the check of the values written for its tag. The constructors read
 * the type name once and derive the translation flag and, for a plain tag, the value validator
 * from it; validate() then works with these two alone. The help functions read the definition at
 * each call, and a tag without an anchor of its own builds one from its parent group.
 */
#include "ORVATreeValidatorTagEntry.h"

#include "ORVATree.h"
#include "ORVATreeValidator.h"
#include "ORVATreeValidatorGroupEntry.h"
#include "ORVATreeValueValidator.h"

// The type is read through _definition, which is declared before _translated and so is initialised
// first. The comparison heeds letter case: only a type that begins with "TRANSLATED" in capitals
// sets the flag.
ORVATreeValidatorTagEntry::ORVATreeValidatorTagEntry(ORVATree* definition)
    : _definition(definition),
      _translated(ORVATreeValidatorTagEntry::getAllowedValue().startsWith(QLatin1String("TRANSLATED")))
{
}

ORVATreeValidatorTagEntry::ORVATreeValidatorTagEntry(ORVATree* definition, ORVATreeValidatorGroupEntry* parent)
    : ORVATreeValidatorTagEntry(definition)
{
    _parent = parent;
    _valueValidator = ORVATreeValidator::createValueValidator(ORVATreeValidatorTagEntry::getAllowedValue(), definition);
}

ORVATreeValidatorTagEntry::~ORVATreeValidatorTagEntry() = default;

bool ORVATreeValidatorTagEntry::isGroupEntry() const
{
    return false;
}

// An existing "odlHelp" is returned even when empty. Otherwise a tag "visible" in a group with the
// anchor "odl_Panel" gets "odl_Panel_visible".
QString ORVATreeValidatorTagEntry::getODLHelpAnchor() const
{
    if (const ORVATree* anchor = _definition->findLocal(QStringLiteral("odlHelp"))) {
        return anchor->getValue();
    }
    return _parent ? _parent->getODLHelpAnchor() + QLatin1Char('_') + _definition->getName() : QStringLiteral("");
}

QString ORVATreeValidatorTagEntry::getScriptingClassName() const
{
    const ORVATree* const className = _definition->findLocal(QStringLiteral("scriptingHelp"));
    return className ? className->getValue() : QString();
}

QString ORVATreeValidatorTagEntry::name() const
{
    return _definition->getName();
}

ORVATree* ORVATreeValidatorTagEntry::tree() const
{
    return _definition;
}

// A child "value" goes before the node's own value, so a definition can name its type directly or
// in a child.
QString ORVATreeValidatorTagEntry::getAllowedValue() const
{
    const ORVATree* const value = _definition->findLocalNoCase(QStringLiteral("value"));
    return value ? value->getValue() : _definition->getValue();
}

bool ORVATreeValidatorTagEntry::isValueRecommended() const
{
    const ORVATree* const recommended = _definition->findLocalNoCase(QStringLiteral("valueRecommended"));
    return recommended && recommended->boolValue();
}

// The flag is set before the check, so rejected nodes have it too. The value validator may rewrite
// the node's value, as the one for enums does.
bool ORVATreeValidatorTagEntry::validate(ORVATree* node) const
{
    node->setNeedsTranslation(_translated);
    return !_valueValidator || _valueValidator->validate(node);
}
