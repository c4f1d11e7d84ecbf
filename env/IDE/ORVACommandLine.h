#pragma once

#include "ORVAIDEExport.h"

#include <QString>
#include <QStringList>

/// What the program was asked to do when it was started. Option names match in any letter case.
class ORVAIDE_EXPORT ORVACommandLine
{
public:
    enum class Scan { AsNeeded, Always, Never };
    enum class Run {
        Nothing,
        /// An application with its window, without the IDE.
        Application,
        /// Only an application's command, without a window.
        ApplicationCommand,
        /// A macro's console command.
        Macro
    };

    /// The arguments without the program's own name. A stand-alone application knows fewer options than the IDE.
    explicit ORVACommandLine(const QStringList& arguments, bool standalone = false);

    QString usage() const;
    bool needsDisplay() const;

    bool isStandalone;
    bool help = false;
    QString preferencesFile;
    bool ignorePreferences = false;
    /// False also when an application has the process for itself.
    bool showIDE = true;
    bool showWelcome = true;
    bool showSplash = true;
    Scan scan = Scan::AsNeeded;
    bool install = false;
    bool console = false;
    bool diagnosis = false;
    Run run = Run::Nothing;
    QString runName;
    QStringList runArguments;
    bool fullScreen = false;
    bool maximized = false;
    bool singleInstance = false;
    QStringList logMessages;
    bool hasStyle = false;
    QStringList networks;
    /// One message for each argument that was not understood.
    QStringList errors;
};
