#pragma once

#include "ScriptObjectsExport.h"

#include <QByteArray>
#include <QList>
#include <QMetaEnum>
#include <QVariant>

/// One argument or result in the form in which the meta-object system takes it.
struct ScriptArgument
{
    QVariant value;
    void* pointer = nullptr;
    QList<void*> pointers;
    /// Of one of the above.
    void* address = nullptr;
};

/// A pointer to a class that neither scripts nor the meta-object system know: scripts can pass it on.
struct ScriptPointer
{
    QByteArray className;
    void* pointer = nullptr;
};
Q_DECLARE_METATYPE(ScriptPointer)

/// A type of a property, a parameter or a result, with the ways between its values and those of scripts.
///
/// Scripts know nothing, truth values, numbers, texts, bytes, lists, maps and objects (QObject*). Everything else comes
/// as the QVariant that holds it, and scripts can only pass it on. Pointers to subclasses of QObject need no registered
/// meta type: they go by the class's name.
class SCRIPTOBJECTS_EXPORT ScriptType
{
public:
    explicit ScriptType(const QByteArray& name);

    const QByteArray& name() const { return _name; }
    /// False when scripts can neither give nor get its values.
    bool isKnown() const;
    bool isVoid() const { return _kind == Kind::Void; }

    /// How badly the value fits, 0 for a perfect match; -1 when it can't be converted.
    int convert(const QVariant& value, ScriptArgument& result) const;
    /// Makes room for a value that a call returns; false when the type is unknown.
    bool prepare(ScriptArgument& result) const;
    /// What scripts get for the value at the address.
    QVariant toScript(const void* address) const;

    /// The same for a value whose type the variant tells.
    static QVariant toScript(const QVariant& value);

private:
    enum class Kind : quint8 { Void, Variant, Value, Enumeration, Object, Pointer, Objects, Pointers, Unknown };

    void resolve() const;
    int convertObject(const QVariant& value, ScriptArgument& result) const;
    int convertObjects(const QVariant& value, ScriptArgument& result) const;
    int distance(const QObject* object) const;
    QVariant wrapped(void* pointer) const;

    QByteArray _name;
    /// Of the objects that a pointer or a list of pointers leads to.
    QByteArray _className;
    mutable Kind _kind = Kind::Unknown;
    mutable int _id = 0;
    mutable QMetaEnum _keys;
    /// The class that was last looked at, and how far it is from the type's own; negative when it does not fit.
    mutable const QMetaObject* _lookedAt = nullptr;
    mutable int _distance = 0;
};
