#pragma once

#include "sceneBridgeExport.h"

#include <Inventor/fields/SoSubField.h>

/// Carries a pointer to a base object of the kernel, which belongs to the module that gives it. That takes it back from
/// all fields before it frees it. The value has no file form.
class SCENEBRIDGE_EXPORT SoSFKXBase : public SoSField
{
    using inherited = SoSField;
    SO_SFIELD_CONSTRUCTOR_HEADER(SoSFKXBase);
    SO_SFIELD_REQUIRED_HEADER(SoSFKXBase);

public:
    static void initClass();

    virtual void setValue(void* object);
    virtual void* getValue() const;

private:
    SbBool readValue(SoInput* input) override;
    void writeValue(SoOutput* output) const override;

    void* _value = nullptr;
};
