#pragma once

#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVAProgramStarter.h"
#include "ORVATree.h"
#include "ORVATreeValidator.h"

#include <map>
#include <memory>
#include <QLibrary>
#include <QSet>
#include <QTranslator>
#include <string_view>

/// The directory of that name among the user's data. When it is made, a message tells what it stands in for.
QString orvaUsersDirectoryFor(const QString& readOnlyDirectory, const QString& name);

/// The definition of the language's global tags, compiled in; by file name.
const std::map<std::string_view, std::string_view>& orvaPreferenceDefinitions();

/// What ORVAPrefs' source files share.
struct ORVAPrefs::Private
{
    using Variables = QMap<QString, QString>;

    explicit Private(ORVAPrefs& prefs) : programs(prefs) {}

    Variables variables;
    Variables stored;
    /// As the settings store had them when this program last read or wrote it.
    Variables written;
    /// For what neither the user stored nor a preference file sets.
    Variables defaults;
    /// Texts handed to the kernel side; each stays until its variable is asked for again.
    mutable QHash<QByteArray, QByteArray> propertyTexts;

    ORVATreePtr buildInformation;
    ORVATreePtr globalTree;
    ORVATreePtr pasteTree;
    ORVATreePtr prefsTree;
    ORVATreePtr genreScopes;

    ORVAProgramStarter programs;
    QHash<QString, QColor> colors;
    std::unique_ptr<ORVAODLParser> parser;
    std::unique_ptr<ORVATreeValidator> validator;
    std::map<QString, std::unique_ptr<QTranslator>> translators;
    std::map<QString, std::unique_ptr<QLibrary>> libraries;
    QSet<QString> enabledGroups;
    /// Mounted over module paths.
    QSet<QString> archives;

    bool releaseVersion = false;
    bool releaseOptimized = false;
    bool verboseScripting = false;
    bool useModuleCache = true;
    bool scanFiles = true;
    bool hasUndo = true;

    static void installPropertiesHook(ORVAPrefs* prefs);
    void readDefaults();
    void setModulePath(const QString& path);
    /// Flags that both the preference files and the stored settings may set.
    void evaluateFlags(const ORVAPrefs& prefs);
    void readPrefsFile(ORVAPrefs& prefs, const QString& file);
    void readSettings(const ORVATree* settings);
    void readBuildInformationODLFile(ORVAPrefs& prefs, const QString& file);

    bool updateValidator(const ORVATree* previousTree);
    void checkSettings();
    void parseAllColors(ORVAPrefs& prefs);
    void parseAllStyles();
    void parseAllPreloadDlls(ORVAPrefs& prefs);
    QStringList libraryCandidates(const ORVAPrefs& prefs, const QString& name) const;
};
