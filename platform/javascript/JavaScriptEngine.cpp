#include "JavaScriptEngine.h"

#include "JavaScriptRelay.h"
#include "JavaScriptSource.h"

#include <algorithm>
#include <QQmlEngine>
#include <QRegularExpression>

namespace {

const char* const setupSource = R"js((function (objects) {
const {caught, print} = objects;
const write = function () { print(Array.prototype.map.call(arguments, String).join(' ')); };
this.print = write;
this.console = {log: write, info: write, debug: write, warn: write, error: write};
return caught;
}))js";

const char* const namesSource = R"js((function (object, kind) {
const kindOf = v => typeof v !== 'function' ? 'variable' : /^class\b/.test(String(v)) || v.prototype
    && Object.getOwnPropertyNames(v.prototype).length > 1 ? 'class' : 'function';
return Object.getOwnPropertyNames(object).filter(name => kindOf(object[name]) === kind);
}))js";

} // namespace

/// Counts a running script and keeps its engine.
class JavaScriptEngine::Run
{
public:
    explicit Run(JavaScriptEngine* engine) : _engine(engine->shared_from_this()) { ++_engine->_depth; }
    ~Run() { --_engine->_depth; }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

private:
    std::shared_ptr<JavaScriptEngine> _engine;
};

JavaScriptEngine::JavaScriptEngine(JavaScriptInterpreter* owner) : _owner(owner), _objects(this)
{
    _engine.installExtensions(QJSEngine::GarbageCollectionExtension);
    QJSValue setup = _engine.evaluate(QLatin1String(setupSource), QStringLiteral("0"));
    _caught = setup.callWithInstance(_engine.globalObject(), {_engine.newQObject(&_objects)});
}

JavaScriptEngine::~JavaScriptEngine()
{
    for (JavaScriptRelay* relay : qAsConst(_relays)) {
        relay->stop();
    }
}

QString JavaScriptEngine::codeName(const QString& scriptName)
{
    int& number = _scriptNumbers[scriptName];
    if (number == 0) {
        number = _scripts.size();
        _scripts.append(scriptName);
    }
    return QString::number(number);
}

// --- running ---------------------------------------------------------------------------------------------------------

QJSValue JavaScriptEngine::evaluate(const QString& code, const QString& scriptName, int firstLine)
{
    const Run run(this);
    const QJSValue result = _engine.evaluate(code + JavaScriptSource::sharing(code), codeName(scriptName), firstLine);
    if (!result.isError()) {
        return result;
    }
    report(result);
    return {};
}

QJSValue JavaScriptEngine::guardedCall(const QString& callee, const QString& firstParameter, int count)
{
    QStringList arguments;
    for (int i = 0; i < count; ++i) {
        arguments += QStringLiteral("$%1").arg(i);
    }
    QStringList parameters = arguments;
    if (!firstParameter.isEmpty()) {
        parameters.prepend(firstParameter);
    }
    const QString source =
        QStringLiteral("(function ($caught) { return function (%1) { try { return %2(%3); } catch ($e) { $caught($e); "
                       "} } })")
            .arg(parameters.join(QLatin1Char(',')), callee, arguments.join(QLatin1Char(',')));
    return _engine.evaluate(source, QStringLiteral("0")).call({_caught});
}

JavaScriptEngine::Function* JavaScriptEngine::function(const QString& name)
{
    const auto known = _functions.find(name);
    if (known != _functions.end()) {
        return &*known;
    }
    static const QRegularExpression path(QStringLiteral("^[\\p{L}_$][\\w$]*(\\.[\\p{L}_$][\\w$]*)*$"),
                                         QRegularExpression::UseUnicodePropertiesOption);
    if (!path.match(name).hasMatch()) {
        return nullptr;
    }
    const QString source =
        QStringLiteral("(function () { try { return typeof %1 === 'function'; } catch ($e) { return false; } })");
    const QJSValue exists = _engine.evaluate(source.arg(name), QStringLiteral("0"));
    return exists.isCallable() ? &*_functions.insert(name, {exists, {}}) : nullptr;
}

bool JavaScriptEngine::hasFunction(const QString& name)
{
    Function* const found = function(name);
    return found && found->exists.call().toBool();
}

QJSValue JavaScriptEngine::call(const QString& name, const QJSValueList& arguments)
{
    Function* const found = function(name);
    if (!found) {
        return {};
    }
    const Run run(this);
    const size_t count = size_t(arguments.size());
    while (found->calls.size() <= count) {
        found->calls.push_back(guardedCall(name, QString(), int(found->calls.size())));
    }
    QJSValue target = found->calls[count];
    return target.call(arguments);
}

QJSValue JavaScriptEngine::call(const QJSValue& function, const QJSValueList& arguments)
{
    const Run run(this);
    const size_t count = size_t(arguments.size());
    while (_valueCalls.size() <= count) {
        _valueCalls.push_back(guardedCall(QStringLiteral("$f"), QStringLiteral("$f"), int(_valueCalls.size())));
    }
    QJSValue target = _valueCalls[count];
    return target.call(QJSValueList{function} + arguments);
}

// --- looking around --------------------------------------------------------------------------------------------------

QJSValue JavaScriptEngine::value(const QString& name)
{
    QJSValue value = _engine.globalObject();
    const QStringList parts = name.split(QLatin1Char('.'));
    for (const QString& part : parts) {
        value = value.property(part);
    }
    return value;
}

QStringList JavaScriptEngine::names(const QString& object, const QString& kind)
{
    const QJSValue target = object.isEmpty() ? _engine.globalObject() : value(object);
    if (!target.isObject()) {
        return {};
    }
    const QJSValue names =
        _engine.evaluate(QLatin1String(namesSource), QStringLiteral("0")).call({target, QJSValue(kind)});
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
        const QRegularExpressionMatch match = form.match(line);
        const int script = match.captured(2).toInt();
        if (match.hasMatch() && script > 0 && script < _scripts.size()) {
            const QString name = match.captured(1);
            frames.append({name == QLatin1String("%entry") ? QString() : name, _scripts[script],
                           match.captured(3).toInt()});
        }
    }
    return frames;
}

void JavaScriptEngine::report(const QJSValue& thrown)
{
    _frames = readFrames(thrown.property(QStringLiteral("stack")).toString());
    if (_owner) {
        const QString text = thrown.isError() ? thrown.toString() : QStringLiteral("thrown: ") + thrown.toString();
        const JavaScriptInterpreter::Frame place =
            _frames.isEmpty() ? JavaScriptInterpreter::Frame{QString(), QString(), 0} : _frames.first();
        emit _owner->error(text, place.scriptName, place.line);
    }
}

void JavaScriptEngine::print(const QString& text)
{
    if (_owner) {
        emit _owner->printed(text);
    }
}
