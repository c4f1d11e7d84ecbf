#pragma once

#include "ORVABaseExport.h"

#include <QHash>
#include <QRegularExpression>
#include <QString>
#include <QStringList>

#include <cstdint>
#include <memory>

class ORVATree;

/// Checks the values of one tag against the type that the tag's definition names.
class ORVABASE_EXPORT ORVATreeValueValidator
{
public:
    explicit ORVATreeValueValidator(ORVATree* definition) : _definition(definition) {}
    ORVATreeValueValidator(const ORVATreeValueValidator&) = delete;
    ORVATreeValueValidator& operator=(const ORVATreeValueValidator&) = delete;
    virtual ~ORVATreeValueValidator();

    /// False when the value is of the wrong kind. What is wrong is reported, also about values out of range, which
    /// are accepted.
    virtual bool validate(ORVATree* node) = 0;
    /// What an editor may offer.
    virtual QStringList possibleValues() const;
    /// Without dots; empty when the value is no file.
    virtual QStringList possibleFileExtensions() const;

protected:
    /// Not referenced: the tag entry that owns this holds it.
    ORVATree* _definition;
};

class ORVABASE_EXPORT ORVATreeValueIntValidator : public ORVATreeValueValidator
{
public:
    explicit ORVATreeValueIntValidator(ORVATree* definition);
    bool validate(ORVATree* node) override;

protected:
    bool _hasMin = false;
    bool _hasMax = false;
    int32_t _min = 0;
    int32_t _max = 0;
};

/// An int validator whose minimum is at least 0.
class ORVABASE_EXPORT ORVATreeValueUIntValidator : public ORVATreeValueIntValidator
{
public:
    explicit ORVATreeValueUIntValidator(ORVATree* definition);
};

class ORVABASE_EXPORT ORVATreeValueDoubleValidator : public ORVATreeValueValidator
{
public:
    explicit ORVATreeValueDoubleValidator(ORVATree* definition);
    bool validate(ORVATree* node) override;

private:
    bool _hasMin = false;
    bool _hasMax = false;
    double _min = 0;
    double _max = 0;
};

class ORVABASE_EXPORT ORVATreeValueBoolValidator : public ORVATreeValueValidator
{
public:
    using ORVATreeValueValidator::ORVATreeValueValidator;
    bool validate(ORVATree* node) override;
    QStringList possibleValues() const override;
};

/// Brings accepted values to the letter case of the definition.
class ORVABASE_EXPORT ORVATreeValueEnumValidator : public ORVATreeValueValidator
{
public:
    explicit ORVATreeValueEnumValidator(ORVATree* definition);
    bool validate(ORVATree* node) override;
    QStringList possibleValues() const override;

private:
    QHash<QString, QString> _values;
};

/// What a regular-expression validator checks; one for each value type, shared by all its validators.
struct ORVATreeValueRule
{
    QString message;
    QRegularExpression expression;
    /// Empty when the value is no file.
    QStringList fileExtensions;
};

class ORVABASE_EXPORT ORVATreeValueRegExpValidator : public ORVATreeValueValidator
{
public:
    ORVATreeValueRegExpValidator(ORVATree* definition, std::shared_ptr<const ORVATreeValueRule> rule);
    bool validate(ORVATree* node) override;
    QStringList possibleFileExtensions() const override;

private:
    void checkFile(const ORVATree* node) const;

    std::shared_ptr<const ORVATreeValueRule> _rule;
};
