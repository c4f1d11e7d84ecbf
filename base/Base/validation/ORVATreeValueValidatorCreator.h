/*
 * Lets the validator make a value validator from a type name without knowing its class: each table
 * entry holds a creator, and create() builds a new validator for the given definition, owned by
 * the caller.
 */
#pragma once

#include "ORVATreeValueValidator.h"

#include <memory>

/// Makes the value validators of one value type.
class ORVATreeValueValidatorCreatorBase
{
public:
    virtual ~ORVATreeValueValidatorCreatorBase() = default;
    virtual std::unique_ptr<ORVATreeValueValidator> create(ORVATree* definition) const = 0;
};

template <class Validator> class ORVATreeValueValidatorCreator : public ORVATreeValueValidatorCreatorBase
{
public:
    std::unique_ptr<ORVATreeValueValidator> create(ORVATree* definition) const override
    {
        return std::make_unique<Validator>(definition);
    }
};

/// Its validators share one rule.
template <class Validator> class ORVATreeValueValidatorRegExpCreator : public ORVATreeValueValidatorCreatorBase
{
public:
    // Copies the rule once; the validators share that copy and keep it alive even after the
    // creator is gone.
    explicit ORVATreeValueValidatorRegExpCreator(const ORVATreeValueRule& rule)
        : _rule(std::make_shared<ORVATreeValueRule>(rule))
    {
    }
    std::unique_ptr<ORVATreeValueValidator> create(ORVATree* definition) const override
    {
        return std::make_unique<Validator>(definition, _rule);
    }

private:
    std::shared_ptr<const ORVATreeValueRule> _rule;
};
