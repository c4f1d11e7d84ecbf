/*
 * Maps the type names of module definitions, the kernel and the scene graph to creators of field
 * objects. One constant table pairs each field class with a kind and its names; init() turns it
 * into a hash with one creator per name, where getCreator() looks. The lists of type names and
 * field classes are read from the table directly. No creator is found before init() or after
 * cleanup(), and a later init() fills the hash again.
 */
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
    // The hash owns its creators; this deletes those that are left at program end if cleanup() has
    // not run.
    ~FieldCreators() { qDeleteAll(*this); }
};

FieldCreators& fieldCreators()
{
    static FieldCreators creators;
    return creators;
}

using Creator = ORVAFieldCreatorBase;

struct FieldClass
{
    const QMetaObject* metaObject;
    // A plain function pointer keeps the table constant: no creator exists until init() calls it.
    Creator* (*makeCreator)(int kind);
};

template <class Field> constexpr FieldClass classOf()
{
    return {&Field::staticMetaObject, [](int kind) -> Creator* { return new ORVAFieldCreator<Field>(kind); }};
}

/// Names of the definition language, this library's classes, the kernel's field types and the scene graph's, in this
/// order: what stands before the class is offered to authors of definitions.
const struct
{
    FieldClass fieldClass;
    // Handed to each creator of the row as its fieldKind. It tells rows of the same class apart:
    // ORVAImageField stands in four rows with four kinds.
    Creator::Kind kind;
    // Written in lower case, because getCreator() lowers the name it is asked for, and parted by
    // single spaces, because split() keeps empty parts and would turn a double space into an empty
    // name.
    const char* names;
} fieldTypes[] = {
    {classOf<ORVAStringField>(), Creator::ValueField,
     "string orvastringfield stringfield s_stringfield mtdatatypefield sfstring"
     " mfshort mfushort mfint32 mfuint32 somfdouble mfbool mffloat mfplane mfcolor mfrotation mfmatrix"
     " mfvec2f mfvec3f mfvec4f mfenum mfstring"},
    {classOf<ORVAStringField>(), Creator::Trigger, "mftrigger"},
    {classOf<ORVAIntegerField>(), Creator::ValueField,
     "int integer orvaintegerfield intfield sfshort sfushort sfint32 sfuint32"},
    {classOf<ORVAFloatField>(), Creator::ValueField, "float orvafloatfield floatfield progressfield sffloat"},
    {classOf<ORVADoubleField>(), Creator::ValueField, "double orvadoublefield doublefield longdoublefield sosfdouble"},
    {classOf<ORVABoolField>(), Creator::ValueField, "bool orvaboolfield boolfield togglefield sfbool"},
    {classOf<ORVATriggerField>(), Creator::Trigger, "trigger orvatriggerfield notifyfield sftrigger"},
    {classOf<ORVAVector2fField>(), Creator::ValueField, "vec2f vector2f orvavector2ffield vec2ffield sfvec2f"},
    {classOf<ORVAVector3fField>(), Creator::ValueField, "vec3f vector3f orvavector3ffield vec3ffield sfvec3f"},
    {classOf<ORVAVector4fField>(), Creator::ValueField, "vec4f vector4f orvavector4ffield vec4ffield sfvec4f"},
    {classOf<ORVAPlaneField>(), Creator::ValueField, "plane orvaplanefield planefield sfplane"},
    {classOf<ORVARotationField>(), Creator::ValueField, "rotation orvarotationfield rotationfield sfrotation"},
    {classOf<ORVAColorField>(), Creator::ValueField, "color orvacolorfield colorfield sfcolor"},
    {classOf<ORVAMatrixField>(), Creator::ValueField, "matrix orvamatrixfield matrixfield sfmatrix"},
    {classOf<ORVAEnumField>(), Creator::EnumField, "enum orvaenumfield enumfield sfenum"},
    {classOf<ORVASoNodeField>(), Creator::SceneNode, "sonode orvasonodefield sonodefield sfnode"},
    {classOf<ORVAKXBaseField>(), Creator::KernelObject, "kxbase orvakxbasefield basefield sosfkxbase"},
    {classOf<ORVAImageField>(), Creator::ImageField, "image orvaimagefield sosfytimage sosfkximage"},
    {classOf<ORVAImageField>(), Creator::ImageOutput, "outputconnectorfield"},
    {classOf<ORVAImageField>(), Creator::ImageInput, "inputconnectorfield"},
    {classOf<ORVAImageField>(), Creator::SceneKernelConnector, "sosfkxconnector"},
    {classOf<ORVAEngineOutputField>(), Creator::ValueField, "engineoutput"},
};

} // namespace

void ORVAFieldFactory::init()
{
    if (!fieldCreators().isEmpty()) {
        return;
    }
    for (const auto& type : fieldTypes) {
        for (const QString& name : QString::fromLatin1(type.names).split(QLatin1Char(' '))) {
            // Each name gets a creator of its own: cleanup() deletes the value of every entry, so
            // a shared one would be deleted twice. A name must stand in the table only once, as
            // insert() would replace the first creator without deleting it.
            fieldCreators().insert(name, type.fieldClass.makeCreator(type.kind));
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
    // Without this the destructor of the static hash would delete the same creators again, and
    // init() would take the hash for filled.
    fieldCreators().clear();
}

ORVAFieldCreatorBase* ORVAFieldFactory::getCreator(const QString& name)
{
    return fieldCreators().value(name.toLower());
}

QStringList ORVAFieldFactory::typeNames()
{
    QStringList result;
    for (const auto& type : fieldTypes) {
        const QStringList names = QString::fromLatin1(type.names).split(QLatin1Char(' '));
        const QString className = QString::fromLatin1(type.fieldClass.metaObject->className()).toLower();
        // In the row that starts with int, integer, orvaintegerfield the class stands at index 2,
        // so int and integer are kept. A row without its class name, like mftrigger, gives -1,
        // which becomes 0 and keeps nothing.
        result += names.mid(0, qMax(0, names.indexOf(className)));
    }
    return result;
}

QList<const QMetaObject*> ORVAFieldFactory::fieldClasses()
{
    QList<const QMetaObject*> classes = {&ORVAField::staticMetaObject};
    for (const auto& type : fieldTypes) {
        // A class enters the list together with its bases, so the climb can stop at the first one
        // already there. ORVAField is entered beforehand and ends the first climb; a class not
        // derived from it would climb on to the null after the last base.
        for (const QMetaObject* meta = type.fieldClass.metaObject; !classes.contains(meta); meta = meta->superClass()) {
            classes.append(meta);
        }
    }
    return classes;
}
