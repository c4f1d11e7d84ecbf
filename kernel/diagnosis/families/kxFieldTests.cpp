/*
 * Checks the fields of the module itself, without a new instance, for missing types, doubtful
 * names and referenced values. One pass over the fields sorts the names of offending ones into six
 * lists, one for each rule, and each list that is not empty becomes a single report entry. The
 * flags in _enabledTests switch the rules on and off.
 */
#include "kxGeneralTester.h"

namespace kx {

namespace {

/// The fields that break one rule.
struct Offenders
{
    TestInfos::Messages kind;
    TestInfos::Importance importance;
    std::string names = {};
    bool isEmpty = true; ///< a name may be empty too

    void add(const std::string& name)
    {
        // Asks the flag instead of the text, so an empty first name still counts: "" and then "x"
        // give ", x".
        names += isEmpty ? name : ", " + name;
        isEmpty = false;
    }
};

/// Only ASCII letters have a case here, whatever the locale.
bool isSameIgnoringCase(const std::string& a, const std::string& b)
{
    const auto lower = [](char c) { return c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c; };
    // Given both ends, std::equal also finds names of different length unequal.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [&](char x, char y) { return lower(x) == lower(y); });
}

bool isImageConnector(const Field& field)
{
    const RuntimeType* const type = field.getTypeId();
    return type == InputConnectorField::getClassTypeId() || type == OutputConnectorField::getClassTypeId();
}

} // namespace

unsigned GeneralTester::_fieldTests()
{
    _showProgress("Testing fields...");
    Offenders withoutType{TestInfos::FieldsWithoutType, TestInfos::TestError};
    Offenders invalid{TestInfos::FieldNamesInvalid, TestInfos::TestError};
    Offenders twice{TestInfos::FieldNamesTwice, TestInfos::TestError};
    Offenders byCase{TestInfos::FieldNamesDifferByCase, TestInfos::TestWarning};
    Offenders untypical{TestInfos::FieldNamesUntypical, TestInfos::TestWarning};
    Offenders referring{TestInfos::FieldsWithReferences, TestInfos::TestWarning};

    const FieldContainer& fields = _module->getFieldContainer();
    for (unsigned i = 0; i < fields.getSize(); ++i) {
        const Field& field = *fields.getField(i);
        std::string name = field.getName();
        if ((_enabledTests & FieldTypes) && (!field.getTypeId() || !Field::getClassTypeId())) {
            withoutType.add(name);
        }
        // Looks only at later fields, so each pair is compared once. A name used by three fields
        // is in three pairs and is therefore listed three times.
        for (unsigned j = i + 1; (_enabledTests & FieldNames) && j < fields.getSize(); ++j) {
            const std::string& later = fields.getField(j)->getName();
            if (isSameIgnoringCase(name, later)) {
                (name == later ? twice : byCase).add(name);
            }
        }
        // True means that a character is not allowed; the second argument keeps the name
        // unchanged.
        if ((_enabledTests & FieldNames) && checkCharacters(name, false)) {
            invalid.add(name);
        }
        // Also true for an empty name or one with invalid characters, so the latter can appear in
        // both lists.
        if ((_enabledTests & FieldStyles) && checkFieldStyle(name)) {
            untypical.add(name);
        }
        // Image connectors are exempt from the rule about references.
        if ((_enabledTests & FieldReferences) && field.hasReferencedValue() && !isImageConnector(field)) {
            referring.add(name);
        }
    }

    for (const Offenders* list : {&withoutType, &invalid, &twice, &byCase, &untypical, &referring}) {
        if (!list->isEmpty) {
            getInfo().add(list->kind, "", list->importance, _module->whoAmI(true), list->names);
        }
    }
    return _enabledTests & (FieldTypes | FieldNames | FieldStyles | FieldReferences);
}

} // namespace kx
