#pragma once

#include "ORVABaseExport.h"

#include <memory>
#include <QByteArray>
#include <QColor>
#include <QHash>
#include <QMap>
#include <QObject>
#include <QString>
#include <QStringList>

class ORVAField;
class ORVAModule;
class ORVAODLParser;
class ORVATree;
class ORVATreeValidator;
class ORVATreeValidatorTagEntry;
class QSettings;

/// Preferences of the process: what the preference files and the user's stored settings say, the global definition
/// tree with its validator, the libraries loaded at run time, and the addresses of help. ORVAProgramStarter opens files
/// for it, and ORVAModulePages writes pages of help.
///
/// A stored setting that is not empty wins over the preference variable of the same name, and both over the default.
/// GUI thread only.
class ORVABASE_EXPORT ORVAPrefs : public QObject
{
    Q_OBJECT

public:
    static const QString VALUE_TRUE;
    static const QString VALUE_FALSE;
    /// "bin" directories of the plug-in packages; filled by each reload of the global tree.
    static QStringList pluginLibraryDirs;

    static void init();
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVAPrefs* self();

    ~ORVAPrefs() override;

    // --- variables ---

    /// Empty when nothing has a value.
    QString variable(const QString& name) const;
    /// From the stored settings or from the preference variables alone.
    QString variable(const QString& name, bool stored) const;
    /// True also for a key with an empty value.
    bool hasVariable(const QString& name) const;
    bool variableIsTrue(const QString& name) const;
    bool variableIsTrue(const QString& name, bool stored) const;
    /// What is no number counts as not set.
    int variableToInt(const QString& name, int defaultValue = 0) const;
    double variableToDouble(const QString& name, double defaultValue = 0) const;
    /// What the definition language's group Settings gives.
    QString defaultValue(const QString& name) const;
    void setVariable(const QString& name, const QString& value);
    void setVariable(const QString& name, const QString& value, bool stored);
    /// True when the variable is not empty.
    bool lookupVariable(const QString& name, QString& value) const;
    /// lookupVariable on the ORVAPrefs given as user data; every parser made here uses it.
    static bool lookupVariableCB(void* userData, const QString& name, QString& value);

    /// Replaces a leading $(NAME) by the value in the map, the stored settings or the preference variables.
    QString expandFilename(const QString& file, const QMap<QString, QString>& map = {}) const;
    /// Abbreviates the directory a file lies in to the first $(NAME) whose value holds it.
    QString unexpandFilename(const QString& file, const QMap<QString, QString>& map = {}) const;
    static QStringList getCleanedPaths(const QStringList& paths);

    bool isGroupEnabled(const QString& name) const;

    // --- stored settings ---

    /// The default for what the user did not store. Only state that no preference file sets has one here.
    QString registryValue(const QString& key, const QString& defaultValue = {}) const;
    bool registryBool(const QString& key, bool defaultValue = false) const;
    int registryInt(const QString& key) const;
    float registryFloat(const QString& key) const;
    void setRegistryValue(const QString& key, const QString& value);
    void setRegistryBool(const QString& key, bool value);
    void setRegistryInt(const QString& key, int value);
    void setRegistryFloat(const QString& key, float value);
    QMap<QString, QString>& registrySettingsMap();
    void readRegistry();
    void writeRegistry();
    void initializeQSettings();
    QString registryBaseKey() const;
    /// Sum of 1 (case-sensitive), 2 (keywords too) and 4 (anywhere in the name).
    int quickSearchMode() const;

    // --- files and trees ---

    void readPrefs();
    /// One child for each preference file that was read.
    ORVATree* getPrefs() const;
    bool hasBuildInformationVariable(const QString& name) const;
    QString buildInformationVariable(const QString& name) const;
    QHash<QString, QString> getBuildInformationHash() const;
    /// Expands variables by lookupVariableCB. The caller deletes it.
    ORVAODLParser* createODLParser();
    /// The one shared parser; whoever uses it clears it before and after.
    ORVAODLParser* globalODLParser() const;
    void getSplashStrings(QString& first, QString& second) const;
    /// Mounts PATH.zip when there is such a file.
    bool addZipFileForPath(const QString& path);
    bool readScriptSourceFile(const QString& file, QByteArray& bytes) const;

    /// The copied modules, shared by all networks; null when nothing was copied.
    ORVATree* getPasteTree() const;
    void setPasteTree(ORVATree* tree);

    /// Null before the first reload.
    ORVATree* globalTree() const;
    /// Null before the first reload. Earlier validators stay alive until cleanup(), so validated trees stay usable.
    ORVATreeValidator* validator() const;
    void runValidatorOnTree(ORVATree* tree);
    void validateAllModules();
    /// The genres with the visible modules below them, built on first use after a reload.
    ORVATree* getGenreScopes();

    // --- flags ---

    bool isReleaseVersion() const;
    bool isReleaseOptimized() const;
    bool isVerboseScripting() const;
    void setVerboseScripting(bool on);
    bool hasUndo() const;
    void setScanFiles(bool on);
    bool shouldUseModuleCache() const;
    int globalFontMinSize(bool reread = false);

    // --- libraries ---

    /// Loads the library and calls its initORVAPlugin, on every call. A failure is reported.
    bool loadLibrary(const QString& name);
    bool isLibraryLoaded(const QString& name) const;
    /// The file that loadLibrary takes for the name; the name itself when only the system's search can find it.
    QString findLibrary(const QString& name) const;
    /// Forgets the library; its code stays mapped, since objects and creators may still point into it.
    bool unloadLibrary(const QString& name);

    // --- opening files, addresses and help ---

    /// Opens a file or address: a network in the editor, sources in the text editor, anything else in the program
    /// that the preferences or the system name. Line is -1 for none; forceExternal leaves the text editor out.
    bool runCommandOnFile(
        const QString& command, const QString& file, int line = -1, ORVAModule* module = nullptr,
        bool forceExternal = false);
    /// The same for FILE$LINE.
    bool runCommandOnFileWithLineNo(
        const QString& command, const QString& file, ORVAModule* module = nullptr, bool forceExternal = false);
    bool openFileAtPath(const QString& file, int line = -1, ORVAModule* module = nullptr, bool forceExternal = false);
    QString getDefaultBrowser() const;
    bool hasTortoiseSVN() const;
    void runTortoiseSVN(const QString& command, const QStringList& files);

    QString getScriptingHelpURL(const QString& className) const;
    QString getScriptingHelpURL(ORVATreeValidatorTagEntry* entry) const;
    QString getScriptingHelpURL(ORVATree* tree) const;
    QString getODLHelpURL(ORVATreeValidatorTagEntry* entry) const;
    QString getODLHelpURL(ORVATree* tree) const;
    /// The name that scripts know a class by.
    QString getFakedScriptClassName(const QString& className) const;
    void showScriptingHelp(const QString& className);
    void showHtmlHelpForModule(const QString& moduleName);
    QString fixRichTextUrl(const QString& text) const;
    /// True for the commands that preferences or programs know by name, "open" and "edit" among them.
    bool isCommandKnown(const QString& command) const;
    /// Whether the file came with the modules: what it holds is trusted like their scripts.
    bool isInModulePath(const QString& file) const;
    QString getAbsImageDir() const;
    QString getAbsImagePath(const QString& path) const;
    /// Writes the documentation of one module, or of all with an empty name. Returns its first page, or nothing.
    QString createHtmlDocs(const QString& moduleName, bool internal);

    // --- colours and translators ---

    void setColorForName(const QString& name, const QColor& color);
    void addColorsToMap(ORVATree* tree);
    /// Invalid when neither the colour table nor Qt knows the name.
    QColor getColor(const QString& name) const;
    void installTranslator(const QString& name, const QString& directory);
    void removeTranslator(const QString& name);

    // --- emitters for other libraries ---

    void emitSettingsChanged();
    void emitLastClickedOutputFieldChanged(ORVAField* field);
    void emitGlobalScreenshotCreated(
        const QString& filename, const QString& application, const QString& module, const QString& instanceName,
        const QString& comment, const QString& techInfo);

Q_SIGNALS:
    void globalTreeReloaded();
    void globalTreeReloadedInternal();
    void requestLoadNetworkDocument(const QString& abspath);
    void splashMessageChanged(const QString& message, float progress);
    void lastClickedOutputFieldChanged(ORVAField* field);
    void globalScreenshotCreated(
        const QString& filename, const QString& application, const QString& module, const QString& instanceName,
        const QString& comment, const QString& techInfo);
    void settingsChanged();
    void writeCustomSettings(QSettings* settings);
    void readCustomSettings(QSettings* settings);

public Q_SLOTS:
    void setupFromPrefs();
    void showSplashMessage(const QString& message);
    void showSplashMessage(const QString& message, float progress);
    void reloadGlobalTree();
    void reloadGlobalTreeNoCache();
    QString createHtmlForUserModules();
    QString createAndShowHtmlForUserModules();
    QString createHtmlForInternalModules();

private:
    struct Private;

    ORVAPrefs();

    std::unique_ptr<Private> _p;
};

/// The same object as ORVAPrefs::self().
extern ORVABASE_EXPORT ORVAPrefs* orvaPrefs;
