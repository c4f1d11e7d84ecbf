#include "ORVAQSA.h"

#include "JavaScriptInterpreter.h"
#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptContextFactory.h"

#include <QMetaProperty>

namespace {

constexpr int warningType = 1;

void printScriptError(const QString& message, const QString& filename, int linenumber)
{
    int line = 0;
    const QString file = ORVAScriptContext::getFileAndLine(filename, linenumber, line);
    const bool isFile = !file.startsWith(QLatin1String("@@"));
    ORVAMessage(warningType, "ORVAScriptError:", "", isFile ? file.toUtf8() : QByteArray(), line)
        << (isFile ? QString() : file.mid(2).toHtmlEscaped() + QLatin1Char(' ')) << "<font color=red>"
        << message.toHtmlEscaped() << "</font>";
}

/// Lines are counted from the location's own.
QString location(const QString& file, int line)
{
    return line == 0 ? file : file + QLatin1Char('$') + QString::number(line);
}

bool isOffered(const QMetaMethod& method)
{
    return method.methodType() == QMetaMethod::Method || method.methodType() == QMetaMethod::Slot;
}

} // namespace

ORVAQSA::ORVAQSA(
    QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
    const QStringList& importPaths)
    : ORVAAbstractScriptContext(parent, globalObjects, wrapperFactory, importPaths),
      _interpreter(new JavaScriptInterpreter(this))
{
    for (QObject* object : *globalObjects) {
        _interpreter->setVariable(object->objectName(), QVariant::fromValue(object));
    }
    connect(_interpreter, &JavaScriptInterpreter::error, this, &ORVAQSA::error);
    connect(_interpreter, &JavaScriptInterpreter::printed, this, [](const QString& text) { orvaInfo().escaped(text); });
    _interpreter->setVariable(QStringLiteral("ctx"), QVariant::fromValue(parent));
    _interpreter->setVariable(QStringLiteral("context"), QVariant::fromValue(parent));
}

QVariant ORVAQSA::evaluate(const QString& script, const QString& file, int line)
{
    return _interpreter->evaluate(script, location(file, line));
}

bool ORVAQSA::evaluateFile(const QString& file)
{
    const QString script = ORVAFile::readScriptAsString(file);
    if (script.isEmpty()) {
        return false;
    }
    _interpreter->run(script, file);
    return true;
}

QVariant ORVAQSA::call(const QString& function, const QList<QVariant>& arguments)
{
    return _interpreter->call(function, arguments);
}

bool ORVAQSA::addSignalHandler(QObject* sender, const char* signal, const QString& function)
{
    return _interpreter->addSignalHandler(sender, signal, function);
}

void ORVAQSA::clear()
{
    _interpreter->clear();
}

QVariant ORVAQSA::variable(const QString& name)
{
    return name.isEmpty() ? QVariant() : _interpreter->variable(name);
}

bool ORVAQSA::setVariable(const QString& name, const QVariant& value)
{
    _interpreter->setVariable(name, value);
    return true;
}

bool ORVAQSA::hasFunction(const QString& function)
{
    return _interpreter->hasFunction(function);
}

bool ORVAQSA::isRunning()
{
    return _interpreter->isRunning();
}

bool ORVAQSA::supports(const QString& extension)
{
    return extension == language();
}

QString ORVAQSA::language()
{
    static const QString name = QStringLiteral("js");
    return name;
}

// --- reports ---------------------------------------------------------------------------------------------------------

void ORVAQSA::error(const QString& message, const QString& filename, int linenumber)
{
    printScriptError(message, filename, linenumber);
    int count = 0;
    const QList<JavaScriptInterpreter::Frame> frames = _interpreter->stackTrace();
    for (const JavaScriptInterpreter::Frame& frame : frames) {
        int line = 0;
        const QString file = ORVAScriptContext::getFileAndLine(frame.scriptName, frame.line, line);
        if (file.startsWith(QLatin1String("@@internalcode"))) {
            continue;
        }
        orvaInfo("ORVAQSA") << "stack " << ++count << ": " << orvaCreateHyperLinkWithLine(file, line) << ":" << line
                            << " in <b>" << frame.function.toHtmlEscaped() << "</b>";
    }
    ORVAScriptContext::printCommandStack();
}

// --- completion ------------------------------------------------------------------------------------------------------

QStringList ORVAQSA::introspection(const QString& name, ObjectType type)
{
    switch (type) {
    case ClassNames:
        return _interpreter->names(name, QStringLiteral("class"));
    case FunctionNames:
        return _interpreter->names(name, QStringLiteral("function"));
    case VariableNames:
        return _interpreter->names(name, QStringLiteral("variable"));
    case AllNames: {
        // The engine lists some of them again.
        QStringList names = membersOf(name);
        names.removeDuplicates();
        return names;
    }
    case CallSignatures:
        return callSignatures(name);
    }
    orvaError("ORVAQSA") << "introspection() unexpected type " << static_cast<int>(type);
    return {};
}

QStringList ORVAQSA::everythingIn(const QString& name)
{
    return introspection(name, ClassNames) + introspection(name, VariableNames) + introspection(name, FunctionNames);
}

QStringList ORVAQSA::membersOf(const QString& name)
{
    QStringList result;
    if (name.isEmpty()) {
        for (const QObject* object : *ORVAScriptContextFactory::self()->globalObjects()) {
            result += object->objectName();
        }
        return result + everythingIn(name);
    }
    if (name == QLatin1String("Math")) {
        result = QStringLiteral("abs acos asin atan atan2 ceil cos exp floor log max min pow random round sin sqrt tan")
                     .split(QLatin1Char(' '));
        return result + everythingIn(name);
    }
    const QObject* const object = variable(name).value<QObject*>();
    if (!object) {
        return everythingIn(name);
    }
    const QMetaObject* const meta = object->metaObject();
    for (int i = 0; i < meta->methodCount(); ++i) {
        const QMetaMethod method = meta->method(i);
        if (isOffered(method) && !method.name().startsWith('_')) {
            result += QString::fromLatin1(method.name());
        }
    }
    for (int i = 0; i < meta->propertyCount(); ++i) {
        result += QString::fromLatin1(meta->property(i).name());
    }
    for (int i = 0; i < meta->enumeratorCount(); ++i) {
        for (int key = 0; key < meta->enumerator(i).keyCount(); ++key) {
            result += QString::fromLatin1(meta->enumerator(i).key(key));
        }
    }
    result.sort();
    return result;
}

QStringList ORVAQSA::callSignatures(const QString& name)
{
    const int dot = name.lastIndexOf(QLatin1Char('.'));
    const QObject* const object = dot < 0 ? nullptr : variable(name.left(dot)).value<QObject*>();
    QStringList result;
    for (int i = 0; object && i < object->metaObject()->methodCount(); ++i) {
        const QMetaMethod method = object->metaObject()->method(i);
        if (isOffered(method) && name.midRef(dot + 1) == QLatin1String(method.name())) {
            result += QString::fromLatin1(method.methodSignature());
        }
    }
    return result;
}

#include "moc_ORVAQSA.cpp"
