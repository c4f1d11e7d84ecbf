#include "ORVAFieldFactory.h"

#include "ORVABoolField.h"
#include "ORVAColorField.h"
#include "ORVADoubleField.h"
#include "ORVAEngineOutputField.h"
#include "ORVAEnumField.h"
#include "ORVAFieldOwner.h"
#include "ORVAFieldValidator.h"
#include "ORVAFloatField.h"
#include "ORVAImageField.h"
#include "ORVAIntegerField.h"
#include "ORVAKXBaseField.h"
#include "ORVAMatrixField.h"
#include "ORVAPlaneField.h"
#include "ORVARotationField.h"
#include "ORVASoNodeField.h"
#include "ORVAStringField.h"
#include "ORVATriggerField.h"
#include "ORVAVector2fField.h"
#include "ORVAVector4fField.h"

#include <QHash>

namespace {

struct FieldCreators : QHash<QString, ORVAFieldCreatorBase*>
{
    ~FieldCreators() { qDeleteAll(*this); }
};

FieldCreators& fieldCreators()
{
    static FieldCreators creators;
    return creators;
}

template <class Field> ORVAFieldCreatorBase* makeCreator(int kind)
{
    return new ORVAFieldCreator<Field>(kind);
}

using Creator = ORVAFieldCreatorBase;

/// Names of the definition language, this library's classes, the kernel's field types and the scene graph's.
const struct
{
    Creator* (*make)(int kind);
    Creator::Kind kind;
    const char* names;
} fieldTypes[] = {
    {makeCreator<ORVAStringField>, Creator::ValueField,
     "string orvastringfield stringfield s_stringfield mtdatatypefield sfstring"
     " mfshort mfushort mfint32 mfuint32 somfdouble mfbool mffloat mfplane mfcolor mfrotation mfmatrix"
     " mfvec2f mfvec3f mfvec4f mfenum mfstring"},
    {makeCreator<ORVAStringField>, Creator::Trigger, "mftrigger"},
    {makeCreator<ORVAIntegerField>, Creator::ValueField,
     "int integer orvaintegerfield intfield sfshort sfushort sfint32 sfuint32"},
    {makeCreator<ORVAFloatField>, Creator::ValueField, "float orvafloatfield floatfield progressfield sffloat"},
    {makeCreator<ORVADoubleField>, Creator::ValueField,
     "double orvadoublefield doublefield longdoublefield sosfdouble"},
    {makeCreator<ORVABoolField>, Creator::ValueField, "bool orvaboolfield boolfield togglefield sfbool"},
    {makeCreator<ORVATriggerField>, Creator::Trigger, "trigger orvatriggerfield notifyfield sftrigger"},
    {makeCreator<ORVAVector2fField>, Creator::ValueField, "vec2f vector2f orvavector2ffield vec2ffield sfvec2f"},
    {makeCreator<ORVAVector3fField>, Creator::ValueField, "vec3f vector3f orvavector3ffield vec3ffield sfvec3f"},
    {makeCreator<ORVAVector4fField>, Creator::ValueField, "vec4f vector4f orvavector4ffield vec4ffield sfvec4f"},
    {makeCreator<ORVAPlaneField>, Creator::ValueField, "plane orvaplanefield planefield sfplane"},
    {makeCreator<ORVARotationField>, Creator::ValueField, "rotation orvarotationfield rotationfield sfrotation"},
    {makeCreator<ORVAColorField>, Creator::ValueField, "color orvacolorfield colorfield sfcolor"},
    {makeCreator<ORVAMatrixField>, Creator::ValueField, "matrix orvamatrixfield matrixfield sfmatrix"},
    {makeCreator<ORVAEnumField>, Creator::EnumField, "enum orvaenumfield enumfield sfenum"},
    {makeCreator<ORVASoNodeField>, Creator::SceneNode, "sonode orvasonodefield sonodefield sfnode"},
    {makeCreator<ORVAKXBaseField>, Creator::KernelObject, "kxbase orvakxbasefield basefield sosfkxbase"},
    {makeCreator<ORVAImageField>, Creator::ImageField, "image orvaimagefield sosfytimage sosfkximage"},
    {makeCreator<ORVAImageField>, Creator::ImageOutput, "outputconnectorfield"},
    {makeCreator<ORVAImageField>, Creator::ImageInput, "inputconnectorfield"},
    {makeCreator<ORVAImageField>, Creator::SceneKernelConnector, "sosfkxconnector"},
    {makeCreator<ORVAEngineOutputField>, Creator::ValueField, "engineoutput"},
};

} // namespace

void ORVAFieldFactory::init()
{
    if (!fieldCreators().isEmpty()) {
        return;
    }
    for (const auto& type : fieldTypes) {
        for (const QString& name : QString::fromLatin1(type.names).split(QLatin1Char(' '))) {
            fieldCreators().insert(name, type.make(type.kind));
        }
    }

    // Scripts reach slots by the names of their types.
    qRegisterMetaType<ORVAField*>();
    qRegisterMetaType<ORVAFieldOwner*>();
    qRegisterMetaType<ORVAFieldValidator*>();
    qRegisterMetaType<ORVANumberField*>();
    qRegisterMetaType<ORVAMatrix4>("ORVAMatrix4");
    qRegisterMetaType<SoNode*>("SoNode*");
}

void ORVAFieldFactory::cleanup()
{
    qDeleteAll(fieldCreators());
    fieldCreators().clear();
}

ORVAFieldCreatorBase* ORVAFieldFactory::getCreator(const QString& name)
{
    return fieldCreators().value(name.toLower());
}
