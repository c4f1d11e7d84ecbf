#pragma once

#include "KXDiagnosisExport.h"
#include "kxField.h"

namespace kx {

/// BadModule's own field class: it keeps a text, and tells nobody of a new one.
class KXDIAGNOSIS_EXPORT NotInitedField : public Field
{
    KX_CLASS(NotInitedField, Field)
public:
    explicit NotInitedField(const std::string& name = std::string()) : Field(name) {}

    void setStringValue(const std::string& text) override { _value = text; }
    std::string getStringValue() const override { return _value; }

private:
    std::string _value;
};

} // namespace kx
