#include "ORVAPython.h"

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPythonGlobal.h"
#include "PythonModule.h"

namespace {

QString moduleName(const QObject* owner)
{
    static int counter = 0;
    return QStringLiteral("ORVA_%1%2").arg(counter++).arg(owner->objectName());
}

} // namespace

ORVAPython::ORVAPython(
    QObject* parent, const QList<QObject*>* globalObjects, ORVAScriptWrapperFactory* wrapperFactory,
    const QStringList& importPaths)
    : ORVAAbstractScriptContext(parent, globalObjects, wrapperFactory, importPaths)
{
    ORVAPythonGlobal::init(*globalObjects);
    _module = std::make_unique<PythonModule>(moduleName(parent));
    if (!importPaths.isEmpty()) {
        _module->setImportPath(importPaths);
    }
    _module->setVariable(QStringLiteral("ctx"), QVariant::fromValue(parent));
    _module->setVariable(QStringLiteral("context"), QVariant::fromValue(parent));
}

ORVAPython::~ORVAPython() = default;

QVariant ORVAPython::evaluate(const QString& script, const QString& file, int line)
{
    if (!_module || script.isEmpty()) {
        return {};
    }
    const QString location = line == 0 ? file : file + QLatin1Char('$') + QString::number(line);
    const bool isInteractive = location.startsWith(QLatin1String("@@"));
    if (isInteractive) {
        _module->run(script + QLatin1Char('\n'), location, PythonModule::Code::InteractiveStatement);
        ORVAPythonGlobal::self()->flush();
    } else {
        _module->run(script, location, PythonModule::Code::File);
    }
    return {};
}

bool ORVAPython::evaluateFile(const QString& file)
{
    return _module && ORVAFile::exists(file) &&
           _module->run(ORVAFile::readScriptAsString(file), file, PythonModule::Code::File);
}

QVariant ORVAPython::call(const QString& function, const QList<QVariant>& arguments)
{
    return _module ? _module->call(function, arguments) : QVariant();
}

bool ORVAPython::addSignalHandler(QObject* sender, const char* signal, const QString& function)
{
    return _module && _module->addSignalHandler(sender, signal, function);
}

void ORVAPython::clear()
{
    _module.reset();
}

QVariant ORVAPython::variable(const QString& name)
{
    return _module ? _module->variable(name) : QVariant();
}

bool ORVAPython::setVariable(const QString& name, const QVariant& value)
{
    if (_module) {
        _module->setVariable(name, value);
    }
    return true;
}

QStringList ORVAPython::introspection(const QString& name, ObjectType type)
{
    if (type < ClassNames || type > CallSignatures) {
        orvaError("ORVAPython") << "introspection(): unknown type " << static_cast<int>(type);
        return {};
    }
    return _module ? _module->names(name, static_cast<PythonModule::Names>(type)) : QStringList();
}

bool ORVAPython::hasFunction(const QString& function)
{
    return _module && _module->hasFunction(function);
}

bool ORVAPython::isRunning()
{
    return false;
}

bool ORVAPython::supports(const QString& extension)
{
    return extension == language();
}

QString ORVAPython::language()
{
    static const QString name = QStringLiteral("py");
    return name;
}

QString ORVAPython::getObjectSourceFileAndLine(const QString& name)
{
    int line = 0;
    QString file = _module ? _module->sourceOf(name, line) : QString();
    if (file.isEmpty()) {
        return {};
    }
    if (!file.endsWith(QLatin1String(".py"))) {
        file = orvaStringReplaceFileExtension(file, QStringLiteral("py"));
    }
    return line == 0 ? file : file + QLatin1Char('$') + QString::number(line);
}

#include "moc_ORVAPython.cpp"
