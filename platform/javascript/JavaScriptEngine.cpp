#include "JavaScriptEngine.h"

#include "JavaScriptRelay.h"
#include "JavaScriptSource.h"

#include <algorithm>
#include <QCoreApplication>
#include <QRegularExpression>

namespace {

/// An endless recursion has thousands.
constexpr int mostFrames = 50;

/// The function that JavaScriptSource adds to scripts.
const QString accessName = QStringLiteral("__access");

} // namespace

JavaScriptEngine::Run::Run(const std::shared_ptr<JavaScriptEngine>& engine)
    : _engine(engine), _isInDialog(engine->_isInterrupted && engine->_interrupted != ScriptWatch::current())
{
    if (_isInDialog) {
        _engine->setInterrupted(false);
    }
    const int depth = _engine->_depth.load(std::memory_order_relaxed);
    if (depth == 0) {
        _engine->_isForCleanup = ScriptWatch::isCleaningUp();
    }
    _engine->_depth.store(depth + 1, std::memory_order_relaxed);
}

JavaScriptEngine::Run::~Run()
{
    const int depth = _engine->_depth.load(std::memory_order_relaxed) - 1;
    _engine->_depth.store(depth, std::memory_order_relaxed);
    if (_isInDialog) {
        _engine->setInterrupted(true);
    } else if (depth == 0) {
        _engine->_isAsked.store(false, std::memory_order_relaxed);
        if (_engine->_isInterrupted) {
            _engine->setInterrupted(false);
        }
    }
}

JavaScriptEngine::JavaScriptEngine(JavaScriptInterpreter* owner) : _owner(owner), _objects(this)
{
    enter();
}

JavaScriptEngine::~JavaScriptEngine()
{
    leave();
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

// --- stopping --------------------------------------------------------------------------------------------------------

void JavaScriptEngine::askSoon()
{
    _isAsked = _depth > 0;
}

void JavaScriptEngine::interrupt()
{
    if (_depth > 0 && !(_isForCleanup && ScriptWatch::isCleaningUp())) {
        _interrupted = ScriptWatch::current();
        setInterrupted(true);
    }
}

void JavaScriptEngine::setInterrupted(bool isInterrupted)
{
    _isInterrupted = isInterrupted;
    _engine.setInterrupted(isInterrupted);
}

void JavaScriptEngine::askUser()
{
    _isAsked = false;
    if (ScriptWatch::isStopAsked()) {
        interrupt();
    }
}

// --- running ---------------------------------------------------------------------------------------------------------

QJSValue JavaScriptEngine::callOwn(const QString& function, const QJSValueList& arguments)
{
    return _engine.evaluate(function, QStringLiteral("0")).call(arguments);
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

QJSValue JavaScriptEngine::evaluate(const QString& code, const QString& scriptName)
{
    const JavaScriptSource source(code);
    for (auto declared = source.declarations().begin(); declared != source.declarations().end(); ++declared) {
        _declarations.insert(declared.key(), {declared.key(), scriptName, declared.value()});
    }
    // Other code may run in the middle of this.
    QJSValue global = _engine.globalObject();
    const QJSValue outerAccess = global.property(accessName);
    QJSValue result;
    QJSValue access;
    for (const QString& text : {source.markedCode(), code}) {
        global.setProperty(accessName, QJSValue());
        result = _engine.evaluate(text + source.ending(), codeName(scriptName));
        access = global.property(accessName);
        if (access.isCallable()) {
            break;
        }
    }
    global.setProperty(accessName, outerAccess);
    if (access.isCallable() && !source.words().isEmpty()) {
        // What a stopped script has declared is there, too.
        _engine.setInterrupted(false);
        _objects.own(QStringLiteral("share")).call({access, source.words().join(QLatin1Char(' '))});
        _engine.setInterrupted(_isInterrupted);
    }
    if (std::exchange(_hasEnded, false)) {
        return result;
    }
    findPlace(result, QString());
    // A missing bracket is noticed behind the last line.
    if (!_frames.isEmpty() && result.errorType() == QJSValue::SyntaxError && _frames.first().scriptName == scriptName) {
        const int lastLine = code.count(QLatin1Char('\n')) + (code.endsWith(QLatin1Char('\n')) ? 0 : 1);
        _frames.first().line = qMin(_frames.first().line, lastLine);
    }
    if (_frames.isEmpty()) {
        _frames.append({QString(), scriptName, 1});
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
    return callOwn(source, {_objects.own(QStringLiteral("caught")), function});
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
    if (_isInterrupted.load(std::memory_order_relaxed) && result.isError()) {
        report(result, callable.name);
        return {};
    }
    return result;
}

QVariant JavaScriptEngine::invoke(Callable callable, const QVariantList& arguments)
{
    QJSValueList values;
    for (const QVariant& argument : arguments) {
        values.append(_objects.toScript(argument));
    }
    return _objects.resultFromScript(call(callable, values));
}

void JavaScriptEngine::runPromised(const QJSValue& function, const QString& stack)
{
    const Run engine(shared_from_this());
    // Only here does a function without a name have a place.
    const QString name;
    _declarations.insert(name, readFrames(stack).value(0));
    Callable callable{function, name};
    call(callable, {});
    _declarations.remove(name);
    if (!_owner) {
        // The engine itself has called this: it must not end before that has returned to the event loop.
        auto* const keeper = new QObject(qApp);
        QObject::connect(keeper, &QObject::destroyed, [kept = shared_from_this()] {});
        keeper->deleteLater();
    }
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

void JavaScriptEngine::setValue(const QString& name, const QVariant& value)
{
    QJSValue global = _engine.globalObject();
    global.setProperty(name, _objects.toScript(value));
}

QStringList JavaScriptEngine::names(const QString& object, const QString& kind)
{
    const QJSValue target = object.isEmpty() ? _engine.globalObject() : value(object);
    if (!target.isObject()) {
        return {};
    }
    const QJSValue names = _objects.own(QStringLiteral("namesIn")).call({target, kind});
    return _objects.resultFromScript(names).toStringList();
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
        const QString name = match.captured(1);
        const int script = match.captured(2).toInt();
        // A call for which the stack had no room has no line yet.
        if (script > 0 && script < _scripts.size() && match.captured(3).toInt() > 0 && name != accessName) {
            frames.append(
                {name == QLatin1String("%entry") ? QString() : name, _scripts[script], match.captured(3).toInt()});
        }
    }
    return frames;
}

void JavaScriptEngine::report(const QJSValue& thrown, const QString& function)
{
    findPlace(thrown, function);
    tellOwner(thrown);
}

void JavaScriptEngine::reportEndless()
{
    report(_engine.newErrorObject(QJSValue::RangeError, QStringLiteral("the value contains itself")), {});
}

void JavaScriptEngine::findPlace(const QJSValue& thrown, const QString& function)
{
    const QString lastThrow = std::exchange(_lastThrow, {});
    // A stopped script has left its functions before the engine makes the error.
    const QString stack = _isInterrupted     ? QString()
                          : thrown.isError() ? thrown.property(QStringLiteral("stack")).toString()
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
