// The scripts that a module's definition attaches to it.

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAFileWatch.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVAScriptSignalHandler.h"

#include <QMessageBox>
#include <QPushButton>

namespace {

// Looks at direct children only, and keeps their order and any duplicates.
QStringList valuesOf(const ORVATree* tree, const char* tagName)
{
    QStringList result;
    for (const ORVATree* child : tree->children()) {
        if (child->getName() == QLatin1String(tagName)) {
            result += child->getValue();
        }
    }
    return result;
}

} // namespace

// The order of the steps counts: command handlers and import paths are in place before a source is
// evaluated, and the signals are connected last, when the sources have run.
void ORVAModule::setupScripts(ORVATree* commands)
{
    for (ORVATree* child : commands->children()) {
        if (child->getName() == QLatin1String("CommandHandler")) {
            scriptContext()->createCommandHandler(child);
        }
    }
    const QStringList importPaths = valuesOf(commands, "importPath");
    if (!importPaths.isEmpty()) {
        // Has to precede the sources, whose import statements may run as soon as they are
        // evaluated.
        scriptContext()->setImportPaths(importPaths);
    }
    for (ORVATree* source : commands->children()) {
        if (source->getName() != QLatin1String("source")) {
            continue;
        }
        const QString file = source->getValue();
        // The extension doubles as the language key, so "tools.py" is looked up as "py". An
        // unknown one skips this file, and the remaining sources are still loaded.
        const QString language = orvaStringGetFileExtension(file);
        if (!ORVAScriptContext::hasScriptLanguage(language)) {
            orvaSemanticError(source) << "Not script language is available for extension " << orvaValString(language)
                                      << ", ignoring file";
            continue;
        }
        // Existence is checked only after a failed evaluation, to tell a missing file from a
        // faulty script. A script that exists but fails is still watched, so that a correction to
        // it can be noticed; a missing file is not.
        if (!scriptContext()->evaluateFile(language, file) && !ORVAFile::exists(file)) {
            orvaSemanticError(source) << "file does not exist";
        } else if (!orvaPrefs->isReleaseOptimized()) {
            fileWatch()->addFile(file);
        }
    }
    initModuleScriptHandlers(commands);
}

void ORVAModule::initModuleScriptHandlers(ORVATree* commands)
{
    // Maps a tag in the Commands section to the signal that triggers it. The signatures are
    // strings, so they must be changed along with the signal declarations. For example, dropEvent
    // emits moduleDroppedFile, which runs a droppedFileCommand.
    static const QMap<QString, QString> signalsByTag = {
        {QStringLiteral("initCommand"), QStringLiteral("moduleInit()")},
        {QStringLiteral("wakeupCommand"), QStringLiteral("moduleWakeup()")},
        {QStringLiteral("finalizeCommand"), QStringLiteral("moduleFinalize()")},
        {QStringLiteral("parentWakeupCommand"), QStringLiteral("parentWakeup()")},
        {QStringLiteral("consoleCommand"), QStringLiteral("batchCommand(const QStringList&,const QString&)")},
        {QStringLiteral("runApplicationCommand"),
         QStringLiteral("applicationCommand(const QStringList&,const QString&)")},
        {QStringLiteral("droppedFileCommand"), QStringLiteral("moduleDroppedFile(const QString&)")},
    };
    ORVAScriptSignalHandler::setupSignalHandlers(commands, this, this, 0, signalsByTag);
}

void ORVAModule::removeModuleScriptHandlers()
{
    const auto handlers = findChildren<ORVAScriptSignalHandler*>(QString(), Qt::FindDirectChildrenOnly);
    for (ORVAScriptSignalHandler* handler : handlers) {
        // One of them may be running the command that reloads or removes this module.
        disconnect(this, nullptr, handler, nullptr);
        // Once detached, a handler is no longer found by findChildren or destroyed with the
        // module. Its deletion waits for the event loop, by which time a command that is still
        // running can have returned.
        handler->setParent(nullptr);
        handler->deleteLater();
    }
    if (_scriptContext) {
        // The context is emptied but kept, so the pointer stays valid and setupScripts can fill it
        // again.
        _scriptContext->clear();
    }
}

QStringList ORVAModule::scriptingSourceFiles() const
{
    const ORVATree* commands = _tree->findLocal(QStringLiteral("Commands"));
    // Read from the definition, not from what was loaded, so files that were skipped or failed are
    // listed too.
    return commands ? valuesOf(commands, "source") : QStringList();
}

QStringList ORVAModule::getScriptSourceFiles()
{
    return scriptingSourceFiles();
}

QStringList ORVAModule::callableFunctions()
{
    QStringList result;
    const QStringList languages = scriptContext()->activeLanguages();
    for (const QString& language : languages) {
        const QStringList names =
            scriptContext()->introspection(language, QString(), ORVAAbstractScriptContext::FunctionNames);
        for (const QString& name : names) {
            // Hides names such as "__import__", while one with a single leading underscore stays
            // in.
            if (!name.startsWith(QLatin1String("__"))) {
                result += name;
            }
        }
    }
    return result;
}

void ORVAModule::attachPythonDebugger()
{
    QMessageBox box(
        QMessageBox::Information, QStringLiteral("Orvane"),
        tr("Attaching to a Python remote debugger will freeze Orvane until the remote debugger is started and attached "
           "to Orvane."));
    QPushButton* const ok = box.addButton(tr("Ok"), QMessageBox::AcceptRole);
    QPushButton* const cancel = box.addButton(tr("Cancel"), QMessageBox::RejectRole);
    // Cancel answers both Enter and Escape, so the freeze needs a deliberate click on Ok.
    box.setDefaultButton(cancel);
    box.setEscapeButton(cancel);
    box.exec();
    if (box.clickedButton() != ok) {
        return;
    }
    // Set before the debugger code runs, so that the code already finds the variable in place.
    orvaPrefs->setVariable(QStringLiteral("PythonAllowDebuggerBreaks"), QStringLiteral("1"));
    const QString code = orvaPrefs->variable(QStringLiteral("PythonDebuggerCode"));
    const QStringList files = scriptingSourceFiles();
    for (const QString& file : files) {
        if (file.endsWith(QLatin1String("py"))) {
            // What is evaluated is the code from the preferences, not the source itself; the
            // source's name is passed with it. This happens once per Python source, so two such
            // files run the code twice.
            scriptContext()->evaluate(QStringLiteral("py"), code, file, 0);
        }
    }
}
