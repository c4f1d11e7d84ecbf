#include "ORVABasics.h"

#include "ORVAMessage.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <QApplication>
#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QMessageBox>
#include <QPointer>
#include <QRect>
#include <QStandardPaths>
#include <QTextStream>
#include <thread>

QString* _globalDebugBuffer = nullptr;
QTextStream* _globalDebugStream = nullptr;
int _orvaDebugState = 0;

namespace {

struct ProcessState
{
    QPointer<QObject> globalParent;
    QPointer<QWidget> splashScreen;
    QString standaloneApplication;
    QString userPrefsFile;
    bool isActiveXServer = false;
    bool ignoreUserPrefsFiles = false;
};

ProcessState& processState()
{
    static ProcessState state;
    return state;
}

int lastSeparator(const QString& path)
{
    return std::max(path.lastIndexOf(QLatin1Char('/')), path.lastIndexOf(QLatin1Char('\\')));
}

QString withSlashes(QString path)
{
    return path.replace(QLatin1Char('\\'), QLatin1Char('/'));
}

/// HOMEDRIVE followed by HOMEPATH when both are set, else null.
QString homeFromVariables()
{
    const QString drive = qEnvironmentVariable("HOMEDRIVE");
    const QString path = qEnvironmentVariable("HOMEPATH");
    return drive.isEmpty() || path.isEmpty() ? QString() : drive + path;
}

QString hyperLink(const QString& target, const QString& shownText)
{
    return QLatin1String("<a href=\"orva_open:") + target.toHtmlEscaped() + QLatin1String("\">") +
           shownText.toHtmlEscaped() + QLatin1String("</a>");
}

} // namespace

void orvaInitGlobalDebug()
{
    if (!_globalDebugStream) {
        _globalDebugBuffer = new QString;
        _globalDebugStream = new QTextStream(_globalDebugBuffer);
    }
}

void orvaCleanupGlobalDebug()
{
    delete _globalDebugStream;
    _globalDebugStream = nullptr;
    delete _globalDebugBuffer;
    _globalDebugBuffer = nullptr;
}

void orvaGlobalBufferReset()
{
    if (_globalDebugBuffer && !_globalDebugBuffer->isEmpty()) {
        _globalDebugBuffer->truncate(0);
    }
}

QObject* orvaGlobalParent()
{
    QPointer<QObject>& parent = processState().globalParent;
    if (!parent) {
        parent = new QObject;
        parent->setObjectName(QStringLiteral("ORVAGlobalParent"));
    }
    return parent;
}

void orvaSetStandaloneApplication(const QString& name)
{
    processState().standaloneApplication = name;
}

QString orvaStandaloneApplication()
{
    return processState().standaloneApplication;
}

bool orvaIsStandaloneApplication()
{
    return !processState().standaloneApplication.isEmpty();
}

void orvaSetIsActiveXServer(bool on)
{
    processState().isActiveXServer = on;
}

bool orvaIsActiveXServer()
{
    return processState().isActiveXServer;
}

void orvaSetSplashScreen(QWidget* splashScreen)
{
    processState().splashScreen = splashScreen;
}

QWidget* orvaGetSplashScreen()
{
    return processState().splashScreen;
}

bool orvaCanShowMessageBox()
{
    if (!qobject_cast<QApplication*>(QCoreApplication::instance())) {
        return false;
    }
    const QWidgetList windows = QApplication::topLevelWidgets();
    return std::any_of(windows.begin(), windows.end(), [](const QWidget* window) { return window->isVisible(); });
}

void orvaFatalMessage(const QString& text)
{
    if (orvaCanShowMessageBox()) {
        if (QWidget* splashScreen = orvaGetSplashScreen()) {
            splashScreen->hide();
        }
        QMessageBox::critical(nullptr, QCoreApplication::translate("ORVABasics", "Orvane Critical Error"), text);
    } else {
        std::fprintf(stderr, "ORVABasics Critical Error: %s\n", text.toLocal8Bit().constData());
    }
    std::exit(1);
}

bool orvaStringEqual(const QString& a, const QString& b, bool)
{
    return a.compare(b, Qt::CaseInsensitive) == 0;
}

int orvaStringCompare(const QString& a, const QString& b, bool caseSensitive)
{
    if (caseSensitive) {
        return a.compare(b);
    }
    const int common = std::min(a.length(), b.length());
    for (int i = 0; i < common; ++i) {
        const int difference = a[i].toLower().unicode() - b[i].toLower().unicode();
        if (difference != 0) {
            return difference;
        }
    }
    return a.length() - b.length();
}

QString orvaRectToString(const QRect& rect)
{
    return QStringLiteral("%1 %2 %3 %4").arg(rect.left()).arg(rect.top()).arg(rect.width()).arg(rect.height());
}

QString orvaSizeToString(const QSize& size)
{
    return QStringLiteral("%1 %2").arg(size.width()).arg(size.height());
}

QString orvaListToString(const QList<QVariant>& list)
{
    QStringList texts;
    for (const QVariant& element : list) {
        const bool isList = element.userType() == QMetaType::QVariantList;
        texts.append(isList ? orvaListToString(element.toList()) : element.toString());
    }
    return QLatin1Char('[') + texts.join(QLatin1String(", ")) + QLatin1Char(']');
}

bool orvaValueIsTrue(const QString& value)
{
    static const char* const trueWords[] = {"true", "yes", "1", "on"};
    return std::any_of(std::begin(trueWords), std::end(trueWords), [&](const char* word) {
        return value.compare(QLatin1String(word), Qt::CaseInsensitive) == 0;
    });
}

QString orvaColorString(const QString& color, const QString& text)
{
    return QLatin1String("<font color=") + color + QLatin1Char('>') + text + QLatin1String("</font>");
}

QString orvaValString(const QString& text)
{
    return orvaColorString(QStringLiteral("black"), text.toHtmlEscaped());
}

QString orvaStringGetFileExtension(const QString& path)
{
    const int dot = path.lastIndexOf(QLatin1Char('.'));
    return dot < 0 ? QString() : path.mid(dot + 1);
}

QString orvaStringRemoveExtension(const QString& path)
{
    return path.left(path.lastIndexOf(QLatin1Char('.')));
}

QString orvaStringRemoveFileExtension(const QString& path)
{
    return orvaStringRemoveExtension(path);
}

QString orvaStringReplaceFileExtension(const QString& path, const QString& extension)
{
    return orvaStringRemoveExtension(path) + QLatin1Char('.') + extension;
}

QString orvaReplaceExtensionOfFile(const QString& path, const QString& extension)
{
    const bool hasExtension = path.lastIndexOf(QLatin1Char('.')) > lastSeparator(path);
    return (hasExtension ? orvaStringRemoveExtension(path) : path) + QLatin1Char('.') + extension;
}

QString orvaStringLastPathComponent(const QString& path)
{
    const int separator = lastSeparator(path);
    return separator < 0 || path.length() == 1 ? path : path.mid(separator + 1);
}

QString orvaStringRemoveLastPathComponent(const QString& path)
{
    const int separator = lastSeparator(path);
    return separator < 0 ? path : path.left(std::max(separator, 1));
}

bool orvaIsBelowDirectory(const QString& path, const QString& directory)
{
    return path.startsWith(directory) && (path.size() == directory.size() || directory.endsWith(QLatin1Char('/')) ||
                                          path[directory.size()] == QLatin1Char('/'));
}

QString orvaGetGraphicFormat(const QString& path)
{
    const QString format = orvaStringGetFileExtension(path).toUpper();
    return format == QLatin1String("JPG") ? QStringLiteral("JPEG") : format;
}

QString orvaCreateHyperLink(const QString& path)
{
    const bool isDirectory = path.endsWith(QLatin1Char('/')) || path.endsWith(QLatin1Char('\\'));
    return hyperLink(path, orvaStringLastPathComponent(isDirectory ? path.chopped(1) : path));
}

QString orvaCreateHyperLinkFullPath(const QString& path)
{
    return hyperLink(path, path);
}

QString orvaCreateHyperLinkWithLine(const QString& path, long line)
{
    return hyperLink(path + QLatin1Char('$') + QString::number(line), orvaStringLastPathComponent(path));
}

QString orvaGetHomeDirPath()
{
    const QString home = homeFromVariables();
    return withSlashes(home.isNull() ? QDir::homePath() : home);
}

QString orvaGetMyDocumentsPath()
{
    return QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
}

QString orvaGetTempDirPath()
{
    for (const char* variable : {"TMP", "TEMP"}) {
        const QString path = qEnvironmentVariable(variable);
        if (!path.isEmpty()) {
            return withSlashes(path);
        }
    }
    return QDir::tempPath();
}

QString orvaExecutablePath()
{
    const QString program = QFile::symLinkTarget(QStringLiteral("/proc/self/exe"));
    if (program.isEmpty()) {
        orvaError("ORVABasics") << "could not find executable path for OrvaneCore";
        return QString();
    }
    return orvaStringRemoveLastPathComponent(program);
}

void orvaSetIgnoreUserPrefsFiles(bool on)
{
    processState().ignoreUserPrefsFiles = on;
}

void orvaSetUserPrefsFile(const QString& file)
{
    processState().userPrefsFile = file;
}

QStringList orvaGetPrefsFiles()
{
    const ProcessState& state = processState();
    const QString name = orvaIsStandaloneApplication() ? state.standaloneApplication : QStringLiteral("orvane");

    QStringList files;
    const auto addFrom = [&](const QString& directory) {
        const QString file = directory + QLatin1Char('/') + name.toLower() + QLatin1String(".prefs");
        if (!directory.isEmpty() && QFile::exists(file)) {
            files.append(file);
        }
    };

    addFrom(orvaExecutablePath());
    if (!state.ignoreUserPrefsFiles) {
        addFrom(QDir::homePath());
        addFrom(orvaGetMyDocumentsPath());
        addFrom(homeFromVariables());

        const QString variable = name.toUpper() + QLatin1String("_PREFS");
        const QString file = qEnvironmentVariable(variable.toLocal8Bit().constData());
        if (QFile::exists(file)) {
            files.append(file);
        } else if (!file.isEmpty()) {
            orvaError("ORVABasics") << "startup file does not exist (set in " << variable
                                    << " environment variable):<br>" << file.toHtmlEscaped();
        }
    }
    if (!state.userPrefsFile.isEmpty()) {
        files.append(state.userPrefsFile);
    }
    return files;
}

void orvaInitializeQSettings(const QString& applicationName)
{
    QCoreApplication::setOrganizationName(QStringLiteral("Stelmar"));
    QCoreApplication::setOrganizationDomain(QStringLiteral(ORVANE_ORGANIZATION_DOMAIN));
    if (applicationName.isEmpty()) {
        orvaError("orvaInitializeQSettings") << "No application name given";
    } else {
        QCoreApplication::setApplicationName(applicationName);
    }
}

int orvaGetBiggerPrime(int n)
{
    static const int primes[] = {17, 17, 17, 17, 17, 17, 37, 67, 131, 257, 521, 1031, 2053, 4099, 8209, 9973};
    int k = 0;
    while (n > 1 && k < 15) {
        n /= 2;
        ++k;
    }
    return primes[k];
}

void orvaSleep(int seconds)
{
    std::this_thread::sleep_for(std::chrono::seconds(seconds));
}

void orvaSleepMS(long milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void orvaSleepUS(long microseconds)
{
    std::this_thread::sleep_for(std::chrono::microseconds(microseconds));
}
