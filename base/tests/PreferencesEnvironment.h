#pragma once

#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAFile.h"
#include "ORVAModuleDatabase.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"
#include "ORVATreeValidator.h"
#include "ORVAUtils.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>
#include <QSettings>
#include <QTemporaryDir>

/// The base library as the program starts it, with a home directory of its own. One at a time.
class PreferencesEnvironment
{
public:
    PreferencesEnvironment()
    {
        qputenv("HOME", home().toLocal8Bit());
        qputenv("XDG_CONFIG_HOME", (home() + "/.config").toLocal8Bit());
        qputenv("XDG_CACHE_HOME", (home() + "/.cache").toLocal8Bit());
        qputenv("XDG_DATA_HOME", (home() + "/.local").toLocal8Bit());
        // Qt looks at the variable only once in a process.
        QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, home() + "/.config");
        orvaInitGlobalDebug();
        ORVAUtils::init();
        ORVAFile::init();
        ORVADiagnosis::init();
        ORVATreeValidator::init();
        ORVAPrefs::init();
        ORVAModuleDatabase::init();
    }

    ~PreferencesEnvironment()
    {
        ORVAModuleDatabase::cleanup();
        ORVAPrefs::cleanup();
        ORVATreeValidator::cleanup();
        ORVADiagnosis::cleanup();
        ORVAFile::cleanup();
        ORVAUtils::cleanup();
        orvaCleanupGlobalDebug();
    }

    QString home() const { return _home.path(); }

    /// Creates the directories too. Returns the path.
    QString write(const QString& relativePath, const QByteArray& text) const
    {
        const QString path = home() + '/' + relativePath;
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        if (!file.open(QIODevice::WriteOnly) || file.write(text) != text.size()) {
            qFatal("cannot write %s", qPrintable(path));
        }
        return path;
    }

    /// The file's time differs from before, however fast the test runs.
    QString edit(const QString& relativePath, const QByteArray& text)
    {
        const QString path = write(relativePath, text);
        ORVAFile::modifyFileDate(path, QDateTime::currentDateTime().addSecs(++_edits * 10));
        return path;
    }

    /// NAME.zip takes the place of the folder.
    void moveIntoArchive(const QString& name) const
    {
        QProcess zip;
        zip.setWorkingDirectory(home());
        zip.start("/usr/bin/python3", {"-m", "zipfile", "-c", name + ".zip", name});
        if (!zip.waitForFinished(-1) || zip.exitCode() != 0 || !QDir(home() + '/' + name).removeRecursively()) {
            qFatal("cannot make the archive of %s", qPrintable(name));
        }
    }

    void start() const
    {
        orvaPrefs->initializeQSettings();
        orvaPrefs->readPrefs();
        orvaPrefs->readRegistry();
        orvaPrefs->setupFromPrefs();
    }

    /// How many messages with this text came since the last call.
    int reported(const QString& text)
    {
        const QStringList lines = ORVADiagnosis::self()->messages().mid(_seen);
        _seen += lines.size();
        return lines.filter(QRegularExpression(text)).size();
    }

private:
    QTemporaryDir _home;
    int _seen = 0;
    int _edits = 0;
};
