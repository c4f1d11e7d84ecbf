#pragma once

// Prepared values for every field class: ordinary, extreme and malformed ones, in numbered cases.
// With `validValues` enumerations, colours and matrices stay within their range.

#include "kxFields.h"
#include "kxFieldSnapshot.h"

#include <optional>

namespace kx {

constexpr unsigned highestArbitraryCase = 8;

/// By convention such a field shows an object of its module, and nobody else sets it.
bool isOutputFieldName(const std::string& name);

/// Nothing for a field that is to keep its value. A case that does not exist is reported and taken as case 0.
std::optional<std::string> arbitraryText(const FieldSnapshot& field, unsigned caseNumber, bool validValues);

/// Chooses the case's voxel type and sets a few values one after another. The cases repeat.
void setArbitraryValues(UniversalTypeField& field, unsigned caseNumber, bool validValues);

} // namespace kx
