#include "ORVAApplicationManager.h"

#include "ORVADiagnosis.h"
#include "ORVAMacroModule.h"
#include "ORVAScriptContextFactory.h"

#include <QDir>

ORVAApplicationManager* ORVAApplicationManager::_self = nullptr;

namespace {

/// Nobody is there to see that an image was not computed.
constexpr int failuresOfBatchJobs = ORVADiagnosis::FromEnvironment | ORVADiagnosis::FromKernel;

} // namespace

void ORVAApplicationManager::init()
{
    if (!_self) {
        _self = new ORVAApplicationManager;
    }
}

void ORVAApplicationManager::cleanup()
{
    delete std::exchange(_self, nullptr);
}

bool ORVAApplicationManager::fail(const QString& reason)
{
    emit failed(reason);
    return false;
}

ORVAMacroModule* ORVAApplicationManager::instance(const QString& name)
{
    if (!_network) {
        _network = std::make_unique<ORVANetwork>();
    }
    for (ORVAModule* module : _network->modules()) {
        if (module->type() == name) {
            return qobject_cast<ORVAMacroModule*>(module);
        }
    }
    ORVADiagnosis::self()->clearErrorState();
    ORVAModule* const module = _network->createModule(name);
    if (!module) {
        fail(tr("There is no application or macro named %1").arg(name));
        return nullptr;
    }
    auto* const macro = qobject_cast<ORVAMacroModule*>(module);
    // What a kernel module has to complain of, such as a file that is gone, the user may put right in the application.
    if (!macro || ORVADiagnosis::self()->hadErrorFrom(ORVADiagnosis::FromEnvironment)) {
        _network->removeModule(module);
        fail((macro ? tr("%1 was not loaded without errors") : tr("%1 is no macro module")).arg(name));
        return nullptr;
    }
    return macro;
}

bool ORVAApplicationManager::hasCommand(const ORVAMacroModule* macro, const char* tag)
{
    const ORVATree* const commands = macro->odlTree()->findLocal(QStringLiteral("Commands"));
    return (commands && commands->findLocal(QString::fromLatin1(tag))) ||
           fail(tr("%1 has no %2").arg(macro->type(), QString::fromLatin1(tag)));
}

bool ORVAApplicationManager::run(ORVAMacroModule* macro, Command command, const QStringList& arguments, int failures)
{
    const QString name = macro->type();
    macro->setRunningApplication(command == &ORVAModule::runApplicationCommand);
    ORVADiagnosis::self()->clearErrorState();
    (macro->*command)(arguments, QDir::currentPath());
    if (failures == failuresOfBatchJobs) {
        emit ORVAScriptContextFactory::self() -> scriptsEnding();
    }
    return !ORVADiagnosis::self()->hadErrorFrom(failures) || fail(tr("The command of %1 failed").arg(name));
}

ORVAWindowControl* ORVAApplicationManager::runApplication(const QString& name, const QStringList& arguments)
{
    const QPointer<ORVAMacroModule> macro = instance(name);
    if (!macro || !run(macro, &ORVAModule::runApplicationCommand, arguments, ORVADiagnosis::FromEnvironment)) {
        return nullptr;
    }
    ORVAWindowControl* const window = macro ? macro->showWindow() : nullptr;
    if (!window) {
        fail(tr("%1 has no window").arg(name));
    }
    return window;
}

bool ORVAApplicationManager::runApplicationCommand(const QString& name, const QStringList& arguments)
{
    ORVAMacroModule* const macro = instance(name);
    return macro && hasCommand(macro, "runApplicationCommand") &&
           run(macro, &ORVAModule::runApplicationCommand, arguments, failuresOfBatchJobs);
}

bool ORVAApplicationManager::runConsoleCommand(const QString& name, const QStringList& arguments)
{
    ORVAMacroModule* const macro = instance(name);
    return macro && hasCommand(macro, "consoleCommand") &&
           run(macro, &ORVAModule::runBatchCommand, arguments, failuresOfBatchJobs);
}

#include "moc_ORVAApplicationManager.cpp"
