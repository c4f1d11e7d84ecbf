#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

class ORVAModule;
class ORVAPrefs;
class ORVATree;

/// Opens files and addresses: a network in the editor, sources in the text editor, anything else in the program that
/// the preferences or the system name. Owned by the preferences, whose functions of the same names tell more.
class ORVAProgramStarter
{
public:
    explicit ORVAProgramStarter(ORVAPrefs& prefs);

    /// Takes the "Extension" entries below it; the last one for an extension wins. The tree must outlive this object.
    void addCommands(const ORVATree* externalCommands);
    bool isCommandKnown(const QString& command) const;
    bool runCommandOnFile(
        const QString& command, const QString& file, int line, ORVAModule* module, bool forceExternal) const;

    static bool hasTortoiseSVN();
    static void runTortoiseSVN(const QString& command, const QStringList& files);

private:
    bool runConfiguredPrograms(
        const QString& command, const QString& scheme, const QString& extension, const QString& target, int line) const;
    bool runExternalCommand(const QString& command, const QString& key, const QString& target, int line) const;

    ORVAPrefs& _prefs;
    QHash<QString, const ORVATree*> _commandsByExtension;
};
