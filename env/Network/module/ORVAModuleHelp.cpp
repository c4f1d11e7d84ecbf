// The ways to a module's definition, help page and example.

#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAHTMLExport.h"
#include "ORVAMessage.h"
#include "ORVAModule.h"
#include "ORVAModuleDatabase.h"
#include "ORVAModuleDescription.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"

#include <QDir>
#include <QFileInfo>

void ORVAModule::openModuleDefinition()
{
    if (_tree->getFile().isEmpty()) {
        orvaError("ORVAModule") << "Local Modules have no *.def file";
        return;
    }
    orvaPrefs->openFileAtPath(_tree->getFile(), _tree->getLine(), this);
}

QString ORVAModule::getHtmlHelpFile()
{
    const ORVATree* documentation = _tree->findLocalNoCase(QStringLiteral("documentation"));
    return documentation ? documentation->getValue()
                         : orvaStringRemoveLastPathComponent(_tree->getFile()) + QLatin1String("/html/") + _type +
                               QLatin1String(".html");
}

bool ORVAModule::hasHtmlHelp()
{
    const QString file = getHtmlHelpFile();
    return !file.isEmpty() && ORVAFile::exists(file);
}

void ORVAModule::showHtmlHelp()
{
    if (_tree->getFile().isEmpty()) {
        orvaError("ORVAModule") << "Local Modules have no help file";
        return;
    }
    orvaPrefs->showHtmlHelpForModule(_type);
}

void ORVAModule::editHtmlHelp()
{
    if (_tree->getFile().isEmpty()) {
        orvaError("ORVAModule") << "Local Macros can not have a help file";
        return;
    }
    const QString file = getHtmlHelpFile();
    if (!ORVAFile::exists(file)) {
        QDir().mkpath(QFileInfo(file).absolutePath());
        QString htmlTemplate = orvaPrefs->variable(QStringLiteral("HtmlTemplateFile"));
        if (htmlTemplate.isEmpty()) {
            const ORVATree* globalTree = orvaPrefs->globalTree();
            const ORVATree* entry = globalTree ? globalTree->findLocal(QStringLiteral("GlobalHelpNewFile")) : nullptr;
            if (entry) {
                htmlTemplate = entry->getValue();
            } else {
                orvaWarning("ORVAModule") << "cant find GlobalHelpNewFile tag";
            }
        }
        if (!QFileInfo(QFileInfo(file).absolutePath()).isWritable()) {
            orvaError("ORVAModule").escaped(QStringLiteral("No help file can be made in a read-only place: ") + file);
            return;
        }
        if (!htmlTemplate.isEmpty()) {
            // The author goes on from what F1 has shown until now.
            const ORVATreePtr definition = ORVAModuleDatabase::self()->findUpdatedModule(_type);
            const QString fields = ORVAModuleDescription(definition ? definition : _tree).toHtml();
            ORVAHTMLExport::writeFileFromString(
                file, ORVAFile::readScriptAsString(htmlTemplate).replace(QLatin1String("$(FIELDS)"), fields));
        }
    }
    orvaPrefs->runCommandOnFile(QStringLiteral("edit"), file);
}

QString ORVAModule::exampleNetworkFile()
{
    const ORVATree* example = _tree->findLocalNoCase(QStringLiteral("exampleNetwork"));
    return example ? example->getValue() : QString();
}

void ORVAModule::showExampleNetwork()
{
    const QString file = exampleNetworkFile();
    if (!file.isEmpty()) {
        orvaPrefs->openFileAtPath(file);
    }
}
