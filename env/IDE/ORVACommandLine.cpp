#include "ORVACommandLine.h"

#include <QFileInfo>

namespace {

enum class Option {
    Help,
    Preferences,
    IgnorePreferences,
    NoIDE,
    NoWelcome,
    NoSplash,
    Scan,
    NoScan,
    Install,
    Console,
    Diagnosis,
    RunApplication,
    RunApplicationCommand,
    RunMacro,
    FullScreen,
    Maximized,
    SingleInstance,
    LogMessage,
    Style,
    Session
};

const struct OptionEntry
{
    const char* name;
    Option option;
    bool isOnlyForIDE;
    /// These two are shown in the usage text.
    const char* value;
    const char* description;
} options[] = {
    {"-help", Option::Help, false, "", "print this text"},
    {"-h", Option::Help, false, "", "the same"},
    {"-prefs", Option::Preferences, false, "FILE", "read this preference file after all others"},
    {"-ignoreprefs", Option::IgnorePreferences, false, "", "read no user preference files"},
    {"-noide", Option::NoIDE, true, "", "no IDE window"},
    {"-nowelcome", Option::NoWelcome, false, "", "no welcome panel"},
    {"-nosplash", Option::NoSplash, false, "", "no splash screen"},
    {"-scan", Option::Scan, false, "", "always scan the module paths"},
    {"-noscan", Option::NoScan, false, "", "never scan the module paths"},
    {"-install", Option::Install, true, "", "create the module cache and the help pages, then exit"},
    {"-console", Option::Console, true, "", "print messages to the console"},
    {"-diagnosis", Option::Diagnosis, false, "", "open the diagnosis console; keep running after -runappbatch"},
    {"-runapp", Option::RunApplication, false, "NAME ...", "run an application with the remaining arguments"},
    {"-runappbatch", Option::RunApplicationCommand, false, "NAME ...", "run only its command, without a window"},
    {"-runmacro", Option::RunMacro, true, "NAME ...", "run a macro's console command with the remaining arguments"},
    {"-showfullscreen", Option::FullScreen, false, "", "show the application's window full screen"},
    {"-showmaximized", Option::Maximized, false, "", "show the application's window maximised"},
    {"-singleinstance", Option::SingleInstance, false, "", "raise a running instance instead of starting another"},
    {"-logmsg", Option::LogMessage, false, "TEXT", "log this text at start-up"},
    {"-style", Option::Style, false, "NAME", "use this widget style"},
    {"-session", Option::Session, false, "ID", "given by desktops that start their programs again"},
};

const OptionEntry* findOption(const QString& name, bool standalone)
{
    for (const OptionEntry& entry : options) {
        if (name.compare(QLatin1String(entry.name), Qt::CaseInsensitive) == 0 && !(standalone && entry.isOnlyForIDE)) {
            return &entry;
        }
    }
    return nullptr;
}

} // namespace

QString ORVACommandLine::usage() const
{
    QString text =
        isStandalone ? QStringLiteral("Options:\n") : QStringLiteral("Usage: orvane [options] [network.orva ...]\n");
    for (const OptionEntry& entry : options) {
        if (!(isStandalone && entry.isOnlyForIDE)) {
            const QString call = QStringLiteral("%1 %2").arg(QLatin1String(entry.name), QLatin1String(entry.value));
            text += QStringLiteral("  %1 %2\n").arg(call, -22).arg(QLatin1String(entry.description));
        }
    }
    return text;
}

bool ORVACommandLine::needsDisplay() const
{
    if (help || install || !errors.isEmpty()) {
        return false;
    }
    return showIDE || diagnosis || run == Run::Application;
}

ORVACommandLine::ORVACommandLine(const QStringList& arguments, bool standalone) : isStandalone(standalone)
{
    for (int i = 0; i < arguments.size(); ++i) {
        const QString& argument = arguments[i];
        const OptionEntry* const found = findOption(argument, standalone);
        if (!found) {
            if (argument.startsWith(QLatin1Char('-'))) {
                errors += QStringLiteral("Unknown option: %1").arg(argument);
            } else if (standalone) {
                errors += QStringLiteral("Unsupported file argument: %1").arg(argument);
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
        switch (found->option) {
        case Option::Help:
            help = true;
            break;
        case Option::Preferences:
            preferencesFile = QFileInfo(value()).absoluteFilePath();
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
        case Option::Session:
            value();
            break;
        }
    }
    if (standalone || run == Run::Application || run == Run::ApplicationCommand) {
        showIDE = false;
        for (const QString& file : qAsConst(networks)) {
            errors += QStringLiteral("Unsupported file argument: %1").arg(file);
        }
    }
}
