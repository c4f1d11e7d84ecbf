#include "SceneGuards.h"

#include <Inventor/engines/SoEngines.h>
#include <Inventor/errors/SoDebugError.h>
#include <Inventor/fields/SoMField.h>
#include <Inventor/lists/SoFieldList.h>

// What the engines' own classes override is private there, so this file is compiled without access control.

namespace {

/// Engines go on with a list's last value where another list is longer, and read ahead of one that is empty.
template <class Engine> class GuardedEngine : public Engine
{
private:
    void evaluate() override
    {
        SoFieldList inputs;
        this->getFields(inputs);
        for (int i = 0; i < inputs.getLength(); ++i) {
            const SoField* input = inputs[i];
            if (input->isOfType(SoMField::getClassTypeId()) && static_cast<const SoMField*>(input)->getNum() == 0) {
                SbName name;
                this->getFieldName(input, name);
                SoDebugError::postWarning(
                    "SceneBridge", "%s computes nothing while its list \"%s\" is empty.",
                    this->getTypeId().getName().getString(), name.getString());
                return;
            }
        }
        Engine::evaluate();
    }
};

} // namespace

void guardEngines()
{
    // All others have no lists, or do without values.
    replaceTypes<
        GuardedEngine, SoBoolOperation, SoCalculator, SoComposeMatrix, SoComposeRotation, SoComposeRotationFromTo,
        SoComposeVec2f, SoComposeVec3f, SoComposeVec4f, SoDecomposeMatrix, SoDecomposeRotation, SoDecomposeVec2f,
        SoDecomposeVec3f, SoDecomposeVec4f, SoInterpolateFloat, SoInterpolateRotation, SoInterpolateVec2f,
        SoInterpolateVec3f, SoInterpolateVec4f, SoTransformVec3f>();
}
