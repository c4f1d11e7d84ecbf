#pragma once

#include "JavaScriptSource.h"
#include "ScriptWatch.h"

#include <atomic>
#include <memory>
#include <private/qv4persistent_p.h>
#include <private/qv4scopedvalue_p.h>
#include <QCache>
#include <QHash>
#include <QJSEngine>
#include <QObject>
#include <QQueue>
#include <QStringList>

/// Runs the scripts of many interpreters, each interpreter's in a global scope of its own.
///
/// An engine for each would take 300 KB and a millisecond. The classes of the language are there only once, though:
/// what one script adds to Array.prototype is there for all. Interpreters whose scripts do so need a machine each.
class JavaScriptMachine : private QObject, private ScriptWatch::Engine
{
public:
    JavaScriptMachine();
    ~JavaScriptMachine() override;
    /// The usual one. It ends with the last who holds it.
    static std::shared_ptr<JavaScriptMachine> common();
    /// Whether code should have a machine for itself, as it may change the classes of the language or reads what they
    /// keep.
    static bool isForItself(const QString& code);

    /// The global names of one interpreter; in the beginning those of the language.
    class Scope
    {
    public:
        explicit Scope(JavaScriptMachine& machine);
        const QJSValue& global() const { return _global; }

    private:
        friend class JavaScriptMachine;
        QJSValue _global;
        QV4::PersistentValue _context;
    };

    /// Around every script, which has that scope. The pointer keeps all that the script needs, now and when a promise
    /// calls it back.
    class Run
    {
    public:
        Run(JavaScriptMachine& machine, const std::shared_ptr<const Scope>& scope);
        ~Run();
        Run(const Run&) = delete;
        Run& operator=(const Run&) = delete;

    private:
        friend class JavaScriptMachine;
        JavaScriptMachine& _machine;
        const std::shared_ptr<const Scope> _scope;
        const ScriptWatch::Run _watched;
        /// The scripts around it were stopped, but wait for a dialog that this one belongs to.
        const bool _isInDialog;
        Run* const _outer;
        const QV4::Scope _stack;
        const QV4::ScopedValue _outerScript;
    };

    /// Compiled code, which can run in any scope.
    struct Code;
    /// Runs a script, or compiles it first. The value may be what it threw.
    QJSValue run(Code& code);
    std::shared_ptr<Code> script(const QString& text, const QString& name, int firstLine);
    static const QVector<JavaScriptSource::Declaration>& declarations(const Code& code);
    /// For code of our own.
    QJSValue evaluate(const QString& text);
    /// The name that script() was given: the engine mangles names, so it gets their numbers. 0 is our own code.
    QString scriptName(int number) const { return _names.value(number); }

    QJSEngine& engine() { return _engine; }
    /// The script that runs now will go on with an error.
    bool hasError() const { return _engine.handle()->hasException; }
    bool isInterrupted() const { return _isInterrupted.load(std::memory_order_relaxed); }
    /// Objects call this whenever a script uses them: the moment to ask the user, if it is time.
    void letUserStop()
    {
        if (_isAsked.load(std::memory_order_relaxed)) {
            askUser();
        }
    }

private:
    struct Key
    {
        QString text;
        int number;
        int firstLine;
        bool operator==(const Key& other) const
        {
            return number == other.number && firstLine == other.firstLine && text == other.text;
        }
        friend uint qHash(const Key& key, uint seed) { return qHash(key.text, seed + uint(key.number)); }
    };

    /// Callbacks of promises that wait for the next events.
    struct Promised
    {
        std::weak_ptr<const Scope> scope;
        int count;
    };

    void enter(const Scope& scope);
    void notePromises();
    bool eventFilter(QObject* promises, QEvent* event) override;
    template <class Prepare> std::shared_ptr<Code> compiled(const Key& key, Prepare prepare);
    void askSoon() override;
    void interrupt() override;
    void askUser();
    void setInterrupted(bool isInterrupted);

    std::atomic<int> _depth{0};
    std::atomic<bool> _isAsked{false};
    std::atomic<bool> _isInterrupted{false};
    /// ScriptWatch::current() at that time.
    std::atomic<quint64> _interrupted{0};
    QJSEngine _engine;
    /// The innermost one.
    Run* _run = nullptr;
    QObject* _promises;
    QQueue<Promised> _promised;
    int _promisedCount = 0;
    /// The global object as the engine made it.
    QV4::PersistentValue _original;
    QStringList _names{QString()};
    QHash<QString, int> _numbers;
    /// What was compiled lately: modules of one type run the same files.
    QCache<Key, std::shared_ptr<Code>> _codes;
};
