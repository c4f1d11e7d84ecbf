#pragma once

#include "sceneBridgeExport.h"

#include <Inventor/fields/SoSubField.h>

/// Shows an image connector that a node owns to the outside. The value has no file form.
///
/// The pointer is set once by the node: nobody is notified of it and it does not travel through connections.
class SCENEBRIDGE_EXPORT SoSFKXConnector : public SoSField
{
    using inherited = SoSField;
    SO_SFIELD_CONSTRUCTOR_HEADER(SoSFKXConnector);
    SO_SFIELD_REQUIRED_HEADER(SoSFKXConnector);

public:
    static void initClass();

    virtual void setValue(void* connector);
    virtual void* getValue();

private:
    SbBool readValue(SoInput* input) override;
    void writeValue(SoOutput* output) const override;

    void* _value = nullptr;
};
