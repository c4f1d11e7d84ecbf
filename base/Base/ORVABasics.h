#pragma once

#include "ORVABaseExport.h"

#include <QList>
#include <QString>
#include <QStringList>
#include <QVariant>

class QObject;
class QRect;
class QSize;
class QTextStream;
class QWidget;

// Helper functions of the whole environment. GUI thread, unless said otherwise.

// --- the text of the message being composed; see ORVAMessage.h for the short way to print one ---

extern ORVABASE_EXPORT QString* _globalDebugBuffer;
/// Writes into _globalDebugBuffer. Null before orvaInitGlobalDebug and after orvaCleanupGlobalDebug: messages are
/// dropped then.
extern ORVABASE_EXPORT QTextStream* _globalDebugStream;
/// Bit 1: debug prints pass the kernel's filter. Bit 2: they switch full debugging on.
extern ORVABASE_EXPORT int _orvaDebugState;

ORVABASE_EXPORT void orvaInitGlobalDebug();
ORVABASE_EXPORT void orvaCleanupGlobalDebug();
ORVABASE_EXPORT void orvaGlobalBufferReset();

// --- process ---

/// Parent of the singletons; the application deletes it at shutdown.
ORVABASE_EXPORT QObject* orvaGlobalParent();

/// A name makes this process a stand-alone application instead of the IDE.
ORVABASE_EXPORT void orvaSetStandaloneApplication(const QString& name);
ORVABASE_EXPORT QString orvaStandaloneApplication();
ORVABASE_EXPORT bool orvaIsStandaloneApplication();

ORVABASE_EXPORT void orvaSetIsActiveXServer(bool on);
ORVABASE_EXPORT bool orvaIsActiveXServer();

ORVABASE_EXPORT void orvaSetSplashScreen(QWidget* splashScreen);
/// Null when there is none or it was deleted.
ORVABASE_EXPORT QWidget* orvaGetSplashScreen();

/// Shows the text, in a box where there is a GUI, and ends the process with exit code 1.
[[noreturn]] ORVABASE_EXPORT void orvaFatalMessage(const QString& text);

/// False in batch runs and tests without a screen: a modal box would wait there for ever.
ORVABASE_EXPORT bool orvaCanShowMessageBox();

// --- texts ---

/// Ignores letter case, whatever the flag says.
ORVABASE_EXPORT bool orvaStringEqual(const QString& a, const QString& b, bool caseSensitive = false);
/// Negative, 0 or positive.
ORVABASE_EXPORT int orvaStringCompare(const QString& a, const QString& b, bool caseSensitive = true);
/// "left top width height"
ORVABASE_EXPORT QString orvaRectToString(const QRect& rect);
/// "width height"
ORVABASE_EXPORT QString orvaSizeToString(const QSize& size);
/// "[1, [2, x], y]"
ORVABASE_EXPORT QString orvaListToString(const QList<QVariant>& list);
/// True for "true", "yes", "1" and "on" in any letter case.
ORVABASE_EXPORT bool orvaValueIsTrue(const QString& value);
/// The text is HTML and taken as it stands.
ORVABASE_EXPORT QString orvaColorString(const QString& color, const QString& text);
/// How messages show a value: in black and as it stands, so that it can plant no link.
ORVABASE_EXPORT QString orvaValString(const QString& text);

// --- file names and paths; "/" and "\" both separate components ---

/// The text after the last dot of the whole path, also when that dot belongs to a directory.
ORVABASE_EXPORT QString orvaStringGetFileExtension(const QString& path);
ORVABASE_EXPORT QString orvaStringRemoveExtension(const QString& path);
ORVABASE_EXPORT QString orvaStringRemoveFileExtension(const QString& path);
ORVABASE_EXPORT QString orvaStringReplaceFileExtension(const QString& path, const QString& extension);
/// The same, but a dot in a directory's name is no extension: for names of files that are written.
ORVABASE_EXPORT QString orvaReplaceExtensionOfFile(const QString& path, const QString& extension);
/// The whole path when it has no separator.
ORVABASE_EXPORT QString orvaStringLastPathComponent(const QString& path);
/// The whole path when it has no separator; "/" for "/x".
ORVABASE_EXPORT QString orvaStringRemoveLastPathComponent(const QString& path);
/// True also for the directory itself; both are clean absolute paths, compared exactly.
ORVABASE_EXPORT bool orvaIsBelowDirectory(const QString& path, const QString& directory);
/// The upper-case extension as a name of an image format: "JPEG" for "a.jpg".
ORVABASE_EXPORT QString orvaGetGraphicFormat(const QString& path);

// --- HTML links that open a file in the IDE ("orva_open:PATH$LINE") ---

ORVABASE_EXPORT QString orvaCreateHyperLink(const QString& path);
ORVABASE_EXPORT QString orvaCreateHyperLinkFullPath(const QString& path);
ORVABASE_EXPORT QString orvaCreateHyperLinkWithLine(const QString& path, long line);

// --- directories, with "/" and without a closing one ---

ORVABASE_EXPORT QString orvaGetHomeDirPath();
ORVABASE_EXPORT QString orvaGetMyDocumentsPath();
ORVABASE_EXPORT QString orvaGetTempDirPath();
/// Directory of the running program; needs no application object.
ORVABASE_EXPORT QString orvaExecutablePath();

// --- preferences and settings store ---

/// Command-line option -ignoreprefs.
ORVABASE_EXPORT void orvaSetIgnoreUserPrefsFiles(bool on);
/// Command-line option -prefs: this file is read after all others.
ORVABASE_EXPORT void orvaSetUserPrefsFile(const QString& file);
/// In reading order: a later file overrides an earlier one.
ORVABASE_EXPORT QStringList orvaGetPrefsFiles();
ORVABASE_EXPORT void orvaInitializeQSettings(const QString& applicationName);

// --- numbers and time ---

/// A prime to size a hash table for about that many entries; not always larger than n.
ORVABASE_EXPORT int orvaGetBiggerPrime(int n);
/// Block the calling thread; any thread.
ORVABASE_EXPORT void orvaSleep(int seconds);
ORVABASE_EXPORT void orvaSleepMS(long milliseconds);
ORVABASE_EXPORT void orvaSleepUS(long microseconds);
