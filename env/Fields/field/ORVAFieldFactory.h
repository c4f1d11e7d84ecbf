#pragma once

#include "ORVAFieldsExport.h"

#include <QList>
#include <QString>
#include <QStringList>

class ORVAField;
class QObject;
struct QMetaObject;

/// Makes the fields of one type name.
class ORVAFIELDS_EXPORT ORVAFieldCreatorBase
{
public:
    enum Kind {
        ValueField = 0,
        EnumField = 1,
        ImageField = 2,
        ImageInput = 3,
        ImageOutput = 4,
        SceneNode = 5,
        KernelObject = 6,
        SceneKernelConnector = 7,
        Trigger = 8,
    };

    explicit ORVAFieldCreatorBase(int kind) : fieldKind(kind) {}
    virtual ~ORVAFieldCreatorBase() = default;

    /// parent owns the new field.
    virtual ORVAField* newField(QObject* parent) = 0;

    /// One of Kind.
    int fieldKind;
};

template <class Field> class ORVAFieldCreator : public ORVAFieldCreatorBase
{
public:
    using ORVAFieldCreatorBase::ORVAFieldCreatorBase;
    ORVAField* newField(QObject* parent) override { return new Field(parent); }
};

/// Knows the field class for every type name that module definitions, kernel modules and scene-graph nodes use.
class ORVAFIELDS_EXPORT ORVAFieldFactory
{
public:
    static void init();
    static void cleanup();
    /// Without regard to case; null for an unknown name. The factory keeps the creator.
    static ORVAFieldCreatorBase* getCreator(const QString& name);
    /// The names that definitions use, in lower case. Needs no init.
    static QStringList typeNames();
    /// The classes of all field types with their bases up to ORVAField, each once. Needs no init.
    static QList<const QMetaObject*> fieldClasses();
};
