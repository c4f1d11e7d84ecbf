#include "ORVAScriptContext.h"

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContextFactory.h"
#include "ORVAScriptWrapperFactory.h"
#include "ScriptWatch.h"

#include <algorithm>
#include <QRegularExpression>
#include <QWidget>

int ORVAScriptContext::_commandDepth = 0;
QList<ORVAScriptStackFrame> ORVAScriptContext::_commandStack;

namespace {

/// Counts one running operation of a context, also when it ends with an exception or deletes the context.
class RunningDepth
{
public:
    RunningDepth(QObject* context, int& depth) : _context(context), _depth(depth) { ++_depth; }
    ~RunningDepth()
    {
        if (_context) {
            --_depth;
        }
    }
    RunningDepth(const RunningDepth&) = delete;
    RunningDepth& operator=(const RunningDepth&) = delete;

private:
    QPointer<QObject> _context;
    int& _depth;
};

const char* const scriptClass = "ORVAScriptContext";

} // namespace

ORVAScriptContext::ORVAScriptContext(QObject* parent) : QObject(parent), _owner(parent) {}

ORVAScriptContext::~ORVAScriptContext()
{
    clear();
    // A command that deletes its module at once never comes to leaveCommand().
    _commandDepth -= _enteredCommands;
    const auto isOurs = [this](const ORVAScriptStackFrame& frame) { return !frame.module || frame.module == _owner; };
    _commandStack.erase(std::remove_if(_commandStack.begin(), _commandStack.end(), isOurs), _commandStack.end());
}

void ORVAScriptContext::init()
{
    ORVAScriptContextFactory::init();
}

void ORVAScriptContext::cleanup()
{
    ORVAScriptContextFactory::cleanup();
}

void ORVAScriptContext::clear()
{
    _temporaryFunctions.clear();
    // A script may do this to itself, by reloading its module: the languages can bear it.
    qDeleteAll(std::exchange(_contexts, {}));
}

void ORVAScriptContext::setImportPaths(const QStringList& paths)
{
    _importPaths = paths;
}

// --- choosing a language ---------------------------------------------------------------------------------------------

QString ORVAScriptContext::extensionForFunction(const QString& function)
{
    QString name;
    return extensionForFunction(function, name);
}

QString ORVAScriptContext::extensionForFunction(const QString& function, QString& name)
{
    for (const int length : {2, 3}) {
        if (function.length() > length && function[length] == QLatin1Char(':')) {
            name = function.mid(length + 1);
            return function.left(length);
        }
    }
    name = function;
    return {};
}

ORVAAbstractScriptContext* ORVAScriptContext::context(const QString& extension)
{
    if (extension.isEmpty()) {
        return _contexts.isEmpty() ? nullptr : _contexts.first();
    }
    // The oldest one: new contexts stand in front.
    for (int i = _contexts.size() - 1; i >= 0; --i) {
        if (_contexts[i]->supports(extension)) {
            return _contexts[i];
        }
    }
    ORVAScriptContextFactory* const factory = ORVAScriptContextFactory::self();
    ORVAAbstractScriptContext* const created =
        factory ? factory->createScriptContext(
                      extension, _owner, factory->globalObjects(), ORVAScriptWrapperFactory::self(), _importPaths)
                : nullptr;
    if (created) {
        _contexts.prepend(created);
    }
    return created;
}

ORVAAbstractScriptContext* ORVAScriptContext::contextForLanguage(const QString& language)
{
    if (language.isEmpty()) {
        return _contexts.isEmpty() ? nullptr : _contexts.first();
    }
    for (int i = _contexts.size() - 1; i >= 0; --i) {
        if (_contexts[i]->language() == language) {
            return _contexts[i];
        }
    }
    return nullptr;
}

// --- running ---------------------------------------------------------------------------------------------------------

QVariant ORVAScriptContext::evaluate(const QString& language, const QString& script, const QString& file, int line)
{
    const RunningDepth running(this, _runningDepth);
    ORVAAbstractScriptContext* target = context(language);
    if (!target && language.isEmpty()) {
        target = context(QStringLiteral("js"));
    }
    if (!target) {
        orvaError(scriptClass) << "evaluate called with a script language that is unkown/unavailable: "
                               << language.toHtmlEscaped();
        return {};
    }
    return target->evaluate(script, file, line);
}

bool ORVAScriptContext::evaluateFile(const QString& language, const QString& file)
{
    const RunningDepth running(this, _runningDepth);
    ORVAAbstractScriptContext* target = language.isEmpty() ? nullptr : context(language);
    if (!target) {
        target = context(orvaStringGetFileExtension(file));
    }
    if (!target) {
        orvaError(scriptClass) << "evaluateFile called with a script language that is unkown/unavailable: "
                               << language.toHtmlEscaped();
        return false;
    }
    return target->evaluateFile(file);
}

QVariant ORVAScriptContext::call(const QString& function, const QList<QVariant>& arguments)
{
    const RunningDepth running(this, _runningDepth);
    QString name;
    const QString extension = extensionForFunction(function, name);
    if (!extension.isEmpty() || _contexts.size() < 2) {
        ORVAAbstractScriptContext* const target = context(extension);
        if (!target) {
            orvaError(scriptClass) << "call to an unkown/unavailable script language: " << function.toHtmlEscaped();
            return {};
        }
        if (!target->hasFunction(name)) {
            orvaError(scriptClass) << "call to an unknown script function: " << function.toHtmlEscaped();
            return {};
        }
        return target->call(name, arguments);
    }

    const auto hasIt = [&](ORVAAbstractScriptContext* candidate) { return candidate->hasFunction(function); };
    const auto first = std::find_if(_contexts.begin(), _contexts.end(), hasIt);
    if (first == _contexts.end()) {
        orvaError(scriptClass) << "call to an unknown script function: " << function.toHtmlEscaped();
        return {};
    }
    const bool isAmbiguous = std::any_of(first + 1, _contexts.end(), hasIt);
    const QVariant result = (*first)->call(function, arguments);
    if (isAmbiguous) {
        orvaError(scriptClass)
            << "call to a function that is defined in multiple script languages! Called first appearance: "
            << function.toHtmlEscaped();
    }
    return result;
}

bool ORVAScriptContext::hasFunction(const QString& function)
{
    QString name;
    const QString extension = extensionForFunction(function, name);
    if (!extension.isEmpty() || _contexts.size() < 2) {
        ORVAAbstractScriptContext* const target = context(extension);
        if (!target) {
            orvaError(scriptClass) << "hasFunction call to an unkown/unavailable script language: "
                                   << function.toHtmlEscaped();
            return false;
        }
        return target->hasFunction(name);
    }
    return std::any_of(_contexts.begin(), _contexts.end(), [&](auto* target) { return target->hasFunction(function); });
}

bool ORVAScriptContext::addSignalHandler(QObject* sender, const char* signal, const QString& function)
{
    QString name;
    const QString extension = extensionForFunction(function, name);
    if (!extension.isEmpty() || _contexts.size() < 2) {
        ORVAAbstractScriptContext* const target = context(extension);
        return target && target->hasFunction(name) && target->addSignalHandler(sender, signal, name);
    }
    const auto hasIt = [&](ORVAAbstractScriptContext* candidate) { return candidate->hasFunction(function); };
    const auto first = std::find_if(_contexts.begin(), _contexts.end(), hasIt);
    if (first == _contexts.end()) {
        return false;
    }
    if (std::any_of(first + 1, _contexts.end(), hasIt)) {
        orvaError(scriptClass) << "adding a signal handler to a function that is defined in multiple script languages! "
                                  "Using first appearance: "
                               << function.toHtmlEscaped();
    }
    return (*first)->addSignalHandler(sender, signal, function);
}

bool ORVAScriptContext::isRunning()
{
    return _runningDepth > 0 ||
           std::any_of(_contexts.begin(), _contexts.end(), [](auto* target) { return target->isRunning(); });
}

bool ORVAScriptContext::isAnyRunning()
{
    return _commandDepth > 0 || ScriptWatch::isRunning();
}

QStringList ORVAScriptContext::activeLanguages()
{
    QStringList result;
    for (ORVAAbstractScriptContext* language : qAsConst(_contexts)) {
        result += language->language();
    }
    return result;
}

QVariant ORVAScriptContext::variable(const QString& language, const QString& name)
{
    ORVAAbstractScriptContext* const target = contextForLanguage(language);
    return target ? target->variable(name) : QVariant();
}

QStringList ORVAScriptContext::introspection(
    const QString& language, const QString& name, ORVAAbstractScriptContext::ObjectType type)
{
    ORVAAbstractScriptContext* const target = contextForLanguage(language);
    return target ? target->introspection(name, type) : QStringList();
}

QString ORVAScriptContext::getObjectSourceFileAndLine(const QString& language, const QString& name)
{
    ORVAAbstractScriptContext* const target = contextForLanguage(language);
    return target ? target->getObjectSourceFileAndLine(name) : QString();
}

bool ORVAScriptContext::hasScriptLanguage(const QString& extension)
{
    return ORVAScriptContextFactory::self() && ORVAScriptContextFactory::self()->hasScriptLanguage(extension);
}

// --- command handlers ------------------------------------------------------------------------------------------------

QObject* ORVAScriptContext::commandHandler(const QString& name)
{
    for (ORVAAbstractScriptContext* target : qAsConst(_contexts)) {
        if (QObject* handler = target->commandHandler(name)) {
            return handler;
        }
    }
    return nullptr;
}

bool ORVAScriptContext::createCommandHandler(ORVATree* tree)
{
    ORVATree* const type = tree->findLocal(QStringLiteral("type"));
    ORVATree* const className = tree->findLocal(QStringLiteral("class"));
    ORVATree* const library = tree->findLocal(QStringLiteral("DLL"));
    ORVATree* const propertiesTree = tree->findLocal(QStringLiteral("properties"));

    ORVAAbstractScriptContext* target = nullptr;
    if (!type) {
        orvaSemanticError(tree) << "type tag is required";
    } else {
        target = context(type->getValue());
        if (!target) {
            orvaSemanticError(tree) << "unkown type";
        }
    }
    if (!className) {
        orvaSemanticError(tree) << "class tag is required";
    }
    if (!library) {
        orvaSemanticError(tree) << "DLL tag is required";
    } else if (!orvaPrefs->isLibraryLoaded(library->getValue()) && !orvaPrefs->loadLibrary(library->getValue())) {
        orvaSemanticError(library) << "Failed to load DLL";
    }

    QMap<QString, QString> properties;
    if (propertiesTree) {
        for (ORVATree* property : propertiesTree->children()) {
            if (property->getName() != QLatin1String("property")) {
                continue;
            }
            if (ORVATree* value = property->findLocal(QStringLiteral("value"))) {
                properties.insert(property->getValue(), value->getValue());
            } else {
                orvaSemanticError(property) << "property without value";
            }
        }
    }
    if (!target || !className || !library) {
        return false;
    }
    if (!target->createCommandHandler(className->getValue(), tree->getValue(), properties)) {
        orvaSemanticError(tree) << "could not create CommandHandler " << className->getValue().toHtmlEscaped();
        return false;
    }
    return true;
}

// --- the stack of running commands -----------------------------------------------------------------------------------

void ORVAScriptContext::enterCommand(ORVAModule* module, ORVATree* command, ORVATree* scope, int windowId)
{
    ++_runningDepth;
    ++_enteredCommands;
    ++_commandDepth;
    if (orvaPrefs && orvaPrefs->isVerboseScripting()) {
        _commandStack.append({module, command, scope, windowId});
    }
}

void ORVAScriptContext::leaveCommand()
{
    --_runningDepth;
    --_enteredCommands;
    --_commandDepth;
    if (_commandStack.size() > _commandDepth) {
        _commandStack.removeLast();
    }
}

void ORVAScriptContext::printCommandStack()
{
    for (const ORVAScriptStackFrame& frame : qAsConst(_commandStack)) {
        if (!frame.command) {
            continue;
        }
        QString scope;
        if (frame.scope) {
            scope = QLatin1Char('.') + frame.scope->getName();
            if (!frame.scope->getValue().isEmpty()) {
                scope += QLatin1Char('|') + frame.scope->getValue();
            }
        }
        ORVAMessage message = orvaNodeMessage("ORVASemanticInfo:", frame.command);
        message << "module ";
        message.escaped((frame.module ? frame.module->fullName() : QString()) + QStringLiteral(": scope ") + scope);
    }
}

// --- helpers ---------------------------------------------------------------------------------------------------------

QString ORVAScriptContext::temporaryFunction(const QString& key) const
{
    return _temporaryFunctions.value(key);
}

void ORVAScriptContext::setTemporaryFunction(const QString& key, const QString& name)
{
    _temporaryFunctions.insert(key, name);
}

QString ORVAScriptContext::valueToString(const QVariant& value)
{
    if (QObject* object = qvariant_cast<QObject*>(value)) {
        return QStringLiteral("%1 (%2)")
            .arg(QString::fromLatin1(object->metaObject()->className()))
            .arg(reinterpret_cast<quintptr>(object), 0, 16);
    }
    return value.type() == QVariant::List ? orvaListToString(value.toList()) : value.toString();
}

QString ORVAScriptContext::getFileAndLine(const QString& location, int lineOffset, int& line)
{
    // A file's own name may hold a dollar sign, too.
    const int split = location.lastIndexOf(QLatin1Char('$'));
    bool isLine = false;
    const int start = split < 0 ? 0 : location.midRef(split + 1).toInt(&isLine);
    line = lineOffset + start;
    return isLine ? location.left(split) : location;
}

int ORVAScriptContext::findFunctionInFile(const QString& file, const QString& function, const QString& className)
{
    static const QRegularExpression comment(QStringLiteral("//[^\\n]+\\n"));
    const QRegularExpression classLine(QStringLiteral("\\s*class\\s+") + QRegularExpression::escape(className));
    const QRegularExpression functionLine(
        QStringLiteral("\\s*function\\s+%1\\s*\\(").arg(QRegularExpression::escape(function)));

    const QStringList lines =
        ORVAFile::readFileAsString(file).replace(comment, QStringLiteral("\n")).split(QLatin1Char('\n'));
    bool isInClass = className.isEmpty();
    for (int i = 0; i < lines.size(); ++i) {
        if (!isInClass) {
            isInClass = classLine.match(lines[i]).hasMatch();
        } else if (functionLine.match(lines[i]).hasMatch()) {
            return i + 1;
        }
    }
    return -1;
}

#include "moc_ORVAScriptContext.cpp"
