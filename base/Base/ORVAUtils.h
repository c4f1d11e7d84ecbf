#pragma once

#include "ORVABaseExport.h"

#include <functional>
#include <QDate>
#include <QImage>
#include <QList>
#include <QObject>
#include <QPixmap>
#include <QString>
#include <QStringList>
#include <QUrl>

/// Paths, files, screenshots, texts and process variables. The object itself only sends the progress signal while
/// module libraries are copied; all else works without it. GUI thread.
class ORVABASE_EXPORT ORVAUtils : public QObject
{
    Q_OBJECT

public:
    static void init();
    static void cleanup();
    /// Null before init() and after cleanup().
    static ORVAUtils* self();

    // --- paths and files ---

    /// Resolves ".", ".." and doubled separators; every backslash becomes "/".
    static QString cleanupPath(const QString& path);
    /// Drops the slash that a file URL puts before a network path.
    static QString fixURIName(const QString& name);
    /// URLs that are no local files are skipped.
    static QStringList getLocalFilesFromUrls(const QList<QUrl>& urls);
    /// The first of directory/prefix0suffix, directory/prefix1suffix, ... that does not exist; empty without the
    /// directory.
    static QString getUniqueFilename(const QString& directory, const QString& prefix, const QString& suffix);
    static bool createDeepDirectory(const QString& path);
    /// With everything in it, without a question. Refuses an empty path and the root.
    static bool removeDirectory(const QString& path);
    /// True when the file exists with exactly this name. Otherwise exists and found tell of a name that differs only in
    /// letter case; the caller sets exists to false before.
    static bool checkCorrectFileCase(const QString& path, bool& exists, QString& found);

    /// All files below the directory that end with a suffix (lower case), or match it as a wildcard pattern. Skips
    /// directories of images, documentation and version control.
    static void findFiles(
        const QString& directory, const QString& suffix1, QStringList& list1, const QString& suffix2,
        QStringList& list2, bool wildcards = false);
    static void findFiles(const QString& directory, const QString& suffix, QStringList& list, bool wildcards = false);
    /// The three texts are lists with commas, in lower case; an empty one sets no condition. Where directories are
    /// included by name, the excluded ones don't matter. `progress` is asked now and then, and ends the search with
    /// false.
    static void findFiles(
        QStringList& result, const QString& directory, const QString& extensions, const QString& excludedDirectories,
        const QString& includedDirectories, bool recursive, const std::function<bool()>& progress = {});

    /// Copies changed module libraries to where they are loaded from. The newest of one name counts. Sorts the list,
    /// and empties the entries of debug builds whose release build is listed too. The slot takes progressMessage's
    /// arguments.
    static void updateDlls(QStringList& libraries, const QString& targetDirectory, QObject* receiver, const char* slot);

    // --- images and widgets ---

    /// What the window shows there when nothing covers it; -1 for width or height reaches the window's edge.
    static QPixmap createScreenshot(QWidget* widget, int x = 0, int y = 0, int width = -1, int height = -1);
    static bool
    createScreenshot(QWidget* widget, const QString& fileName, int x = 0, int y = 0, int width = -1, int height = -1);
    /// A square of that size with the image in its middle and the overlay in its upper left corner.
    static bool
    createThumbNail(int size, const QString& sourceFile, const QString& targetFile, const QPixmap& overlay = QPixmap());
    static void copyImageTexts(const QImage& source, QImage& target);
    /// All layouts below the object are computed anew.
    static void invalidateLayouts(QObject* object);

    // --- texts, system and build ---

    /// "Input image file" for "view.inputImageFile"; with keepCase "Input Image File".
    static QString getAutomaticFieldTitle(const QString& fieldName, bool keepCase = false);
    /// "<br>" becomes a line break, every other tag goes.
    static QString removeTags(const QString& text);
    /// There is no registry on this platform: null.
    static QString getWindowsRegistryKey(const QString& root, const QString& keyPath, const QString& valueName);
    /// Data directory that all programs of the maker share; created when missing.
    static QString getCommonStelmarAppDataPath();
    /// Null when unset or empty.
    static QString getEnv(const QString& name);
    /// A null value removes the variable.
    static void setEnv(const QString& name, const QString& value, bool overwrite = true);
    static QDate buildDate();

signals:
    /// progress from 0 to 1
    void progressMessage(const QString& message, float progress);

private:
    explicit ORVAUtils(QObject* parent);

    static ORVAUtils* _self;
};
