#pragma once

#include "ScriptClass.h"

#include <array>
#include <memory>
#include <QHash>
#include <QJSValue>
#include <QObject>
#include <QPointer>

class JavaScriptEngine;
class JavaScriptObjects;

/// What only scripts understand, a function or what contains itself, on its way through the application.
struct JavaScriptValue
{
    std::weak_ptr<JavaScriptEngine> engine;
    /// Only to be looked at while the engine lives.
    std::shared_ptr<QJSValue> value;
};
Q_DECLARE_METATYPE(JavaScriptValue)

/// Stands for an object inside the engine. The garbage collector deletes it when no script refers to the object.
class JavaScriptHandle : public QObject
{
    Q_OBJECT

public:
    JavaScriptHandle(JavaScriptObjects* objects, QObject* target);
    ~JavaScriptHandle() override;

    QObject* target() const { return _target; }
    const ScriptClass& members() const { return *_class; }

private:
    friend class JavaScriptObjects;

    /// Its interpreter has ended.
    void release();

    JavaScriptObjects* _objects;
    QPointer<QObject> _target;
    QObject* _address;
    const ScriptClass* _class;
};

/// The objects of the application in one engine, and the conversions between the values of both.
///
/// Scripts hold a Proxy for every object, the same one each time, whose traps call the invokable functions here.
class JavaScriptObjects : public QObject
{
    Q_OBJECT

public:
    explicit JavaScriptObjects(JavaScriptEngine* engine);
    ~JavaScriptObjects() override;

    QJSValue toScript(const QVariant& value);
    /// For the application.
    QVariant resultFromScript(const QJSValue& value);
    /// Something that setup.js makes for this class and its engine.
    QJSValue own(const QString& name) const { return _own.property(name); }

    // --- called by setup.js; `handle` is a JavaScriptHandle ---

    Q_INVOKABLE int classNumber(QObject* handle) const;
    /// Kind and index of a member, in one number.
    Q_INVOKABLE int find(QObject* handle, const QString& name) const;
    Q_INVOKABLE QJSValue read(QObject* handle, int index);
    Q_INVOKABLE QJSValue readOther(QObject* handle, const QString& name);
    Q_INVOKABLE void write(QObject* handle, int index, const QJSValue& value);
    Q_INVOKABLE void writeOther(QObject* handle, const QString& name, const QJSValue& value);
    Q_INVOKABLE QJSValue call0(QObject* handle, int index);
    Q_INVOKABLE QJSValue call1(QObject* handle, int index, const QJSValue& a);
    Q_INVOKABLE QJSValue call2(QObject* handle, int index, const QJSValue& a, const QJSValue& b);
    Q_INVOKABLE QJSValue callList(QObject* handle, int index, const QJSValue& arguments);
    /// The function is the JavaScriptValue of another engine.
    Q_INVOKABLE QJSValue callForeign(const QJSValue& function, const QJSValue& arguments);
    Q_INVOKABLE void connectSignal(QObject* handle, int index, const QJSValue& function);
    Q_INVOKABLE bool disconnectSignal(QObject* handle, int index, const QJSValue& function);
    Q_INVOKABLE QStringList names(QObject* handle) const;
    Q_INVOKABLE QString describe(QObject* handle) const;
    Q_INVOKABLE void caught(const QJSValue& thrown, const QString& function);
    Q_INVOKABLE void run(const QJSValue& function, const QString& stack);
    Q_INVOKABLE void throwing(const QString& stack);
    Q_INVOKABLE void ended();
    Q_INVOKABLE void print(const QString& text);

private:
    friend class JavaScriptHandle;

    /// For living(), which comes next and refuses a value that contains itself.
    QVariant fromScript(const QJSValue& value, int depth = 0);
    QVariant wrapped(const QJSValue& value) const;
    QJSValue objectToScript(QObject* object);
    QVariant objectFromScript(const QJSValue& value, int depth);
    /// Null, with a script error, when the object is gone or an argument contains itself.
    JavaScriptHandle* living(QObject* handle);
    QJSValue call(QObject* handle, int index, const QVariant* arguments, int count);

    struct Recent
    {
        QPointer<QObject> object;
        QJSValue value;
    };

    JavaScriptEngine* _engine;
    QJSValue _own;
    QJSValue _wrap;
    bool _isEndless = false;
    /// Objects that scripts were given lately, by their addresses: making their values takes longer than most calls.
    std::array<Recent, 32> _recent;
    QHash<QObject*, JavaScriptHandle*> _handles;
};
