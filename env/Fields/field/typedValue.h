#pragma once

#include "ORVAFieldsExport.h"

#include <QString>

class ORVAField;

/// What a person typed or pasted for the field, as its setStringValue reads it: with decimal points, and with blanks
/// between several numbers.
ORVAFIELDS_EXPORT QString orvaTypedValue(const ORVAField* field, const QString& text);
