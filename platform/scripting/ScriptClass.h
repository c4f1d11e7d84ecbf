#pragma once

#include "ScriptObjectsExport.h"
#include "ScriptType.h"

#include <QByteArray>
#include <QHash>
#include <QMetaMethod>
#include <QMetaProperty>
#include <QVariant>

#include <memory>
#include <vector>

class QObject;

/// One slot or signal with the types of its parameters.
struct SCRIPTOBJECTS_EXPORT ScriptMethod
{
    explicit ScriptMethod(const QMetaMethod& method);

    int index;
    QByteArray signature;
    std::vector<ScriptType> parameters;
    ScriptType result;
};

/// What scripts can name on the objects of one class: properties, slots, signals and enumeration keys.
///
/// Both script languages reach every object through this class, so they see the same members in the same way. A
/// property hides a slot of its name. The tables are made once for a class and live as long as the program.
class SCRIPTOBJECTS_EXPORT ScriptClass
{
public:
    enum class Kind : quint8 { None, Property, Method, Signal, Constant };
    struct Member
    {
        Kind kind = Kind::None;
        /// Of the property or in the table of overloads; the number of a constant.
        int index = 0;
    };

    static const ScriptClass& of(const QObject* object);
    static const ScriptClass& of(const QMetaObject* metaObject);

    const char* name() const { return _metaObject->className(); }
    Member find(const QByteArray& name) const { return _members.value(name); }
    /// Sorted.
    QList<QByteArray> names() const;
    /// The forms in which a slot or a signal can be called, one a line.
    QString describe(const Member& member) const;
    /// The versions of a slot or a signal.
    const std::vector<ScriptMethod>& methods(const Member& member) const { return _methods[size_t(member.index)]; }
    /// The full signatures of a slot or a signal.
    QList<QByteArray> signatures(const QByteArray& name) const;
    const ScriptMethod& signal(const Member& member) const { return _methods[size_t(member.index)].front(); }
    /// Takes a signature, also in the form that SIGNAL() makes; null when there is no such signal.
    const ScriptMethod* findSignal(const char* text) const;

    /// Of a property or a constant.
    QVariant read(QObject* object, const Member& member) const;
    /// The error; empty when the property has the value now.
    QString write(QObject* object, const Member& member, const QVariant& value) const;
    /// Calls the slot that takes the values best, or emits a signal. The error; empty when it was called.
    QString call(QObject* object, const Member& member, const QVariant* arguments, int count, QVariant& result) const;

    /// Calls that very method with values of its parameters' types.
    static QString
    invoke(QObject* object, const ScriptMethod& method, ScriptArgument* arguments, int count, QVariant& result);

    // --- names that only the single object has: dynamic properties, then children by object name ---

    static bool findOther(const QObject* object, const QByteArray& name, QVariant& value);
    static bool writeOther(QObject* object, const QByteArray& name, const QVariant& value);
    static QList<QByteArray> otherNames(const QObject* object);

    // --- what the application adds ---

    /// Pointers to the class and its bases are shown as objects from now on, also without a registered meta type.
    static void registerClass(const QMetaObject* metaObject);
    static bool isKnown(const QByteArray& className);
    /// Of a name like "QFrame::Shadow"; invalid when the class is unknown or has none.
    static QMetaEnum findEnumeration(const QByteArray& name);

    /// Makes the objects that stand for pointers to other classes; null for a class without one. Slots take
    /// such an object in place of the pointer if it is a ScriptWrapper.
    using Wrap = QObject* (*)(const QString& className, void* pointer);
    /// Told when a language begins and ends to refer to an object.
    using Notify = void (*)(QObject* object);
    static void setCallbacks(Wrap wrap, Notify referenced, Notify dereferenced);

    static QObject* wrap(const QByteArray& className, void* pointer);
    static void referenced(QObject* object);
    static void dereferenced(QObject* object);

    /// False when a script is about to run out of the thread's stack by calling itself through objects.
    static bool hasStack();

private:
    using Overloads = std::vector<ScriptMethod>;

    explicit ScriptClass(const QMetaObject* metaObject);
    void addMethods();
    QString fullName(const char* member) const;
    QString noMatch(const Overloads& overloads, const QVariant* arguments, int count) const;

    const QMetaObject* _metaObject;
    QHash<QByteArray, Member> _members;
    std::vector<Overloads> _methods;
    std::vector<std::pair<QMetaProperty, ScriptType>> _properties;
};
