#include "ORVACommandLine.h"

#include <QFileInfo>
#include <QHash>

namespace {

enum class Option {
    Help, Preferences, IgnorePreferences, NoIDE, NoWelcome, NoSplash, Scan, NoScan, Install, Console, Diagnosis,
    RunApplication, RunApplicationCommand, RunMacro, FullScreen, Maximized, SingleInstance, LogMessage, Style
};

const struct {
    const char* name;
    Option option;
    /// Shown in the usage text; null for a second name.
    const char* description;
} options[] = {
    {"-help", Option::Help, "print this text"},
    {"-h", Option::Help, nullptr},
    {"-prefs", Option::Preferences, "FILE  read this preference file after all others"},
    {"-ignoreprefs", Option::IgnorePreferences, "read no user preference files"},
    {"-noide", Option::NoIDE, "no IDE window"},
    {"-nowelcome", Option::NoWelcome, "no welcome panel"},
    {"-nosplash", Option::NoSplash, "no splash screen"},
    {"-scan", Option::Scan, "always scan the module paths"},
    {"-noscan", Option::NoScan, "never scan the module paths"},
    {"-install", Option::Install, "create the module cache, then exit"},
    {"-console", Option::Console, "print messages to the console"},
    {"-diagnosis", Option::Diagnosis, "open the diagnosis console at start-up"},
    {"-runapp", Option::RunApplication, "NAME ...  run an application with the remaining arguments"},
    {"-runappbatch", Option::RunApplicationCommand, "NAME ...  run only an application's command, without a window"},
    {"-runmacro", Option::RunMacro, "NAME ...  run a macro's console command with the remaining arguments"},
    {"-showfullscreen", Option::FullScreen, "show the application's window full screen"},
    {"-showmaximized", Option::Maximized, "show the application's window maximised"},
    {"-singleinstance", Option::SingleInstance, "raise the window of a running instance instead of starting another"},
    {"-logmsg", Option::LogMessage, "TEXT  log this text at start-up"},
    {"-style", Option::Style, "NAME  use this widget style"},
};

} // namespace

QString ORVACommandLine::usage()
{
    QString text = QStringLiteral("Usage: orvane [options] [network.orva ...]\n");
    for (const auto& entry : options) {
        if (entry.description) {
            text += QStringLiteral("  %1  %2\n").arg(QLatin1String(entry.name), -16).arg(QLatin1String(entry.description));
        }
    }
    return text;
}

ORVACommandLine::ORVACommandLine(const QStringList& arguments)
{
    static const QHash<QString, Option> byName = [] {
        QHash<QString, Option> result;
        for (const auto& entry : options) {
            result.insert(QString::fromLatin1(entry.name), entry.option);
        }
        return result;
    }();

    for (int i = 0; i < arguments.size(); ++i) {
        const QString& argument = arguments[i];
        const auto found = byName.find(argument.toLower());
        if (found == byName.end()) {
            if (argument.startsWith(QLatin1Char('-'))) {
                errors += QStringLiteral("Unknown option: %1").arg(argument);
            } else if (!argument.endsWith(QLatin1String(".orva"), Qt::CaseInsensitive)) {
                errors += QStringLiteral("Unsupported file extension: %1").arg(argument);
            } else {
                networks += QFileInfo(argument).absoluteFilePath();
            }
            continue;
        }
        const auto value = [&] {
            if (i + 1 < arguments.size()) {
                return arguments[++i];
            }
            errors += QStringLiteral("Option %1 needs a value").arg(argument);
            return QString();
        };
        const auto runRest = [&](Run what) {
            run = what;
            runName = value();
            runArguments = arguments.mid(i + 1);
            i = arguments.size();
        };
        switch (*found) {
        case Option::Help:
            help = true;
            break;
        case Option::Preferences:
            preferencesFile = value();
            break;
        case Option::IgnorePreferences:
            ignorePreferences = true;
            break;
        case Option::NoIDE:
            showIDE = false;
            break;
        case Option::NoWelcome:
            showWelcome = false;
            break;
        case Option::NoSplash:
            showSplash = false;
            break;
        case Option::Scan:
            scan = Scan::Always;
            break;
        case Option::NoScan:
            scan = Scan::Never;
            break;
        case Option::Install:
            install = true;
            break;
        case Option::Console:
            console = true;
            break;
        case Option::Diagnosis:
            diagnosis = true;
            break;
        case Option::RunApplication:
            runRest(Run::Application);
            break;
        case Option::RunApplicationCommand:
            runRest(Run::ApplicationCommand);
            break;
        case Option::RunMacro:
            runRest(Run::Macro);
            break;
        case Option::FullScreen:
            fullScreen = true;
            break;
        case Option::Maximized:
            maximized = true;
            break;
        case Option::SingleInstance:
            singleInstance = true;
            break;
        case Option::LogMessage:
            logMessages += value().split(QStringLiteral("#$#"));
            break;
        case Option::Style:
            hasStyle = true;
            value();
            break;
        }
    }
    if (run == Run::Application || run == Run::ApplicationCommand) {
        showIDE = false;
        for (const QString& file : qAsConst(networks)) {
            errors += QStringLiteral("Unsupported file argument: %1").arg(file);
        }
    }
}
