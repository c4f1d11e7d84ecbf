/*
 * Starts the libraries and loads the test modules when constructed, so a test needs one of these
 * before it creates a network. Its helpers write files to a temporary folder, feed definitions to
 * the module database and hand out diagnosis messages as plain text. The destructor removes the
 * folder but shuts no library down.
 */
#pragma once

#include "kxCAPI.h"
#include "ORVABasics.h"
#include "ORVADiagnosis.h"
#include "ORVAFieldFactory.h"
#include "ORVAFile.h"
#include "ORVAModuleDatabase.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVAScriptContext.h"
#include "ORVAUtils.h"
#include "sceneBridge.h"
#include "TestFolders.h"

#include <QFile>
#include <QTemporaryDir>
#include <QTest>

#include <memory>

/// What networks need to live in a test program: kernel, scene graph, preferences and some module definitions.
class NetworkEnvironment
{
public:
    NetworkEnvironment()
    {
        orvaInitGlobalDebug();
        KXInit(1, 8, 23);
        InvInitInventor();
        ORVAUtils::init();
        ORVAFile::init();
        ORVADiagnosis::init();
        // Messages are still collected, and takeMessages() reads them from there.
        ORVADiagnosis::self()->enableConsoleOutput(false);
        ORVAPrefs::init();
        ORVAFieldFactory::init();
        ORVAModuleDatabase::init();
        ORVAScriptContext::init();
        // Comes last, as it works on the database that was set up above.
        load(QString::fromLocal8Bit(buildFolder()) + QStringLiteral("/lib/KXTestModules.def"));
    }

    /// An absolute path in a folder that goes with the test.
    QString path(const QString& name) const { return _folder.filePath(name); }

    QString write(const QString& name, const QString& text) const
    {
        QFile file(path(name));
        if (!file.open(QIODevice::WriteOnly)) {
            // qFatal() ends the program, so callers need not check the result.
            qFatal("cannot write %s", qPrintable(file.fileName()));
        }
        file.write(text.toUtf8());
        return file.fileName();
    }

    static QString read(const QString& file)
    {
        QFile reader(file);
        // A file that cannot be opened reads like an empty one.
        return reader.open(QIODevice::ReadOnly) ? QString::fromUtf8(reader.readAll()) : QString();
    }

    /// Makes module definitions known.
    void define(const QString& name, const QString& definitions) const { load(write(name, definitions)); }

    /// The messages since the last call, without their markup.
    static QString takeMessages()
    {
        // Shared by all environments of the process. After 3 messages were taken, a list of 5
        // yields the last two.
        static int seen = 0;
        const QStringList all = ORVADiagnosis::self()->messages();
        QString text = QStringList(all.mid(seen)).join(QLatin1Char('\n'));
        seen = all.size();
        // Tags go before entities are decoded, or a decoded ">" could end a match. "&amp;" is
        // decoded last, so that "&amp;gt;" becomes "&gt;" and not ">".
        text.remove(QRegularExpression(QStringLiteral("<[^>]*>")));
        for (const auto& [entity, character] :
             {std::pair("&gt;", ">"), std::pair("&quot;", "\""), std::pair("&amp;", "&")}) {
            text.replace(QLatin1String(entity), QLatin1String(character));
        }
        return text;
    }

private:
    static void load(const QString& file) { ORVAModuleDatabase::self()->parseFileAndUpdateModules(file, true, false); }

    QTemporaryDir _folder;
};
