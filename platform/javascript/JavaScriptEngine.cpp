#include "JavaScriptEngine.h"

#include "JavaScriptRelay.h"
#include "JavaScriptSource.h"

#include <algorithm>
#include <QQmlEngine>
#include <QRegularExpression>

namespace {

/// An endless recursion has thousands.
constexpr int mostFrames = 50;

const char* const setupSource = R"js((function (objects) {
const {caught, ended, print, throwing} = objects;
const global = this;
const define = Reflect.defineProperty, Error = this.Error; // scripts may replace them
const write = function () { print(Array.prototype.map.call(arguments, String).join(' ')); };
this.print = write;
this.console = {log: write, info: write, debug: write, warn: write, error: write};
Object.defineProperty(this, '__thrown', {set: function (value) { throwing(new Error().stack); }});
Object.defineProperty(this, '__ended', {value: function (declarations) {
    for (let i = 0; i < declarations.length; ++i) {
        const entry = declarations[i];
        define(global, entry[0], {get: entry[1], set: entry[2], configurable: true, enumerable: true});
    }
    ended();
}});
return caught;
}))js";

const char* const namesSource = R"js((function (object, kind) {
const isClass = f => f.prototype && !Object.getOwnPropertyDescriptor(f, 'prototype').writable;
const kindOf = v => typeof v !== 'function' ? 'variable' : isClass(v) ? 'class' : 'function';
return Object.getOwnPropertyNames(object).filter(name => !name.startsWith('__') && kindOf(object[name]) === kind);
}))js";

} // namespace

JavaScriptEngine::Run::Run(const std::shared_ptr<JavaScriptEngine>& engine)
    : _engine(engine), _run(*engine->_machine, {engine, &engine->_scope})
{
    ++_engine->_depth;
}

JavaScriptEngine::Run::~Run()
{
    --_engine->_depth;
}

JavaScriptEngine::JavaScriptEngine(JavaScriptInterpreter* owner, const std::shared_ptr<JavaScriptMachine>& machine)
    : _owner(owner), _machine(machine), _scope(*machine), _objects(this)
{
    _caught = callOwn(QLatin1String(setupSource), {engine().newQObject(&_objects)});
}

JavaScriptEngine::~JavaScriptEngine()
{
    retire();
}

void JavaScriptEngine::retire()
{
    _owner = nullptr;
    const auto relays = std::exchange(_relays, {});
    for (JavaScriptRelay* relay : relays) {
        relay->stop();
    }
}

// --- running ---------------------------------------------------------------------------------------------------------

QJSValue JavaScriptEngine::callOwn(const QString& function, const QJSValueList& arguments)
{
    const JavaScriptMachine::Run run(*_machine, {std::shared_ptr<void>(), &_scope});
    return _machine->evaluate(function).call(arguments);
}

QJSValue JavaScriptEngine::evaluate(const QString& code, const QString& scriptName, int firstLine)
{
    const std::shared_ptr<JavaScriptMachine::Code> script = _machine->script(code, scriptName, firstLine);
    for (const JavaScriptSource::Declaration& declaration : JavaScriptMachine::declarations(*script)) {
        _declarations.insert(declaration.name, {declaration.name, scriptName, firstLine + declaration.line});
    }
    const QJSValue result = _machine->run(*script);
    if (std::exchange(_hasEnded, false)) {
        return result;
    }
    findPlace(result, QString());
    // A missing bracket is noticed behind the last line.
    if (!_frames.isEmpty() && result.errorType() == QJSValue::SyntaxError && _frames.first().scriptName == scriptName) {
        const int lastLine = firstLine + code.count(QLatin1Char('\n')) - (code.endsWith(QLatin1Char('\n')) ? 1 : 0);
        _frames.first().line = qMin(_frames.first().line, lastLine);
    }
    tellOwner(result);
    return {};
}

QJSValue JavaScriptEngine::guardedCall(const QString& callee, const QJSValue& function, int argumentCount)
{
    QStringList arguments;
    for (int i = 0; i < argumentCount; ++i) {
        arguments += QStringLiteral("$%1").arg(i);
    }
    const QString source =
        QStringLiteral("(function ($caught, $f) { return function (%1) { try { return %2(%1); } catch ($e) { "
                       "$caught($e, '%2'); } } })")
            .arg(arguments.join(QLatin1Char(',')), callee);
    return callOwn(source, {_caught, function});
}

JavaScriptEngine::Function* JavaScriptEngine::function(const QString& name)
{
    const auto known = _functions.find(name);
    if (known != _functions.end()) {
        return &*known;
    }
    static const QRegularExpression path(
        QStringLiteral("^[\\p{L}_$][\\w$]*(\\.[\\p{L}_$][\\w$]*)*$"), QRegularExpression::UseUnicodePropertiesOption);
    if (!path.match(name).hasMatch()) {
        return nullptr;
    }
    const QString source =
        QStringLiteral("(() => function () { try { return typeof %1 === 'function'; } catch ($e) { return false; } })");
    const QJSValue exists = callOwn(source.arg(name));
    return exists.isCallable() ? &*_functions.insert(name, {exists, {}}) : nullptr;
}

bool JavaScriptEngine::hasFunction(const QString& name)
{
    Function* const found = function(name);
    return found && found->exists.call().toBool();
}

JavaScriptEngine::Callable JavaScriptEngine::callable(const QString& name, int argumentCount)
{
    Function* const found = function(name);
    if (!found) {
        return {};
    }
    while (int(found->calls.size()) <= argumentCount) {
        found->calls.push_back(guardedCall(name, QJSValue(), int(found->calls.size())));
    }
    return {found->calls[size_t(argumentCount)], name};
}

JavaScriptEngine::Callable JavaScriptEngine::callable(const QJSValue& function, int argumentCount)
{
    return {
        guardedCall(QStringLiteral("$f"), function, argumentCount),
        function.property(QStringLiteral("name")).toString()};
}

QJSValue JavaScriptEngine::call(Callable& callable, const QJSValueList& arguments)
{
    const QJSValue result = callable.function.call(arguments);
    if (_machine->isInterrupted() && result.isError()) {
        report(result, callable.name);
        return {};
    }
    return result;
}

// --- looking around --------------------------------------------------------------------------------------------------

QJSValue JavaScriptEngine::value(const QString& name)
{
    QJSValue value = _scope.global();
    const QStringList parts = name.split(QLatin1Char('.'));
    for (const QString& part : parts) {
        value = value.property(part);
    }
    return value;
}

void JavaScriptEngine::setValue(const QString& name, const QVariant& value)
{
    QJSValue global = _scope.global();
    global.setProperty(name, _objects.toScript(value));
}

QStringList JavaScriptEngine::names(const QString& object, const QString& kind)
{
    const QJSValue target = object.isEmpty() ? _scope.global() : value(object);
    if (!target.isObject()) {
        return {};
    }
    const QJSValue names = callOwn(QLatin1String(namesSource), {target, QJSValue(kind)});
    return _objects.fromScript(names).toStringList();
}

// --- relays ----------------------------------------------------------------------------------------------------------

bool JavaScriptEngine::disconnect(const QObject* sender, const ScriptMethod& signal, const QJSValue& function)
{
    const auto found = std::find_if(_relays.begin(), _relays.end(), [&](const JavaScriptRelay* relay) {
        return relay->parent() == sender && &relay->signal() == &signal && relay->function().strictlyEquals(function);
    });
    if (found == _relays.end()) {
        return false;
    }
    (*found)->stop();
    return true;
}

// --- reports ---------------------------------------------------------------------------------------------------------

QList<JavaScriptInterpreter::Frame> JavaScriptEngine::readFrames(const QString& stack) const
{
    static const QRegularExpression form(QStringLiteral("^(.*)@file:(\\d+):(-?\\d+)$"));
    QList<JavaScriptInterpreter::Frame> frames;
    const QStringList lines = stack.split(QLatin1Char('\n'));
    for (const QString& line : lines) {
        if (frames.size() == mostFrames) {
            break;
        }
        const QRegularExpressionMatch match = form.match(line);
        const int script = match.captured(2).toInt();
        // A call for which the stack had no room has no line yet.
        if (script > 0 && match.captured(3).toInt() > 0) {
            const QString name = match.captured(1);
            frames.append(
                {name == QLatin1String("%entry") ? QString() : name, _machine->scriptName(script),
                 match.captured(3).toInt()});
        }
    }
    return frames;
}

void JavaScriptEngine::report(const QJSValue& thrown, const QString& function)
{
    findPlace(thrown, function);
    tellOwner(thrown);
}

void JavaScriptEngine::findPlace(const QJSValue& thrown, const QString& function)
{
    const QString lastThrow = std::exchange(_lastThrow, {});
    // A stopped script has left its functions before the engine makes the error.
    const QString stack = _machine->isInterrupted() ? QString()
                          : thrown.isError()        ? thrown.property(QStringLiteral("stack")).toString()
                                                    : lastThrow;
    _frames = readFrames(stack);
    if (_frames.isEmpty() && _declarations.contains(function)) {
        _frames.append(_declarations[function]);
    }
}

void JavaScriptEngine::tellOwner(const QJSValue& thrown)
{
    if (!_owner) {
        return;
    }
    const QString text = thrown.isError() ? thrown.toString() : QStringLiteral("thrown: ") + thrown.toString();
    const JavaScriptInterpreter::Frame place = _frames.value(0, {QString(), QString(), 0});
    emit _owner->error(text, place.scriptName, place.line);
}

void JavaScriptEngine::print(const QString& text)
{
    if (_owner) {
        emit _owner->printed(text);
    }
}
