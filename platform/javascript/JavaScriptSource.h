#pragma once

#include <QString>
#include <QStringList>

/// What the engine leaves out for scripts that follow each other in one scope.
class JavaScriptSource
{
public:
    /// The names that the code's own level declares with "let", "const" and "class".
    static QStringList lexicalNames(const QString& code);

    /// Code to be run at the end of a script, which lets later scripts, signals and panels use those names. The engine
    /// itself forgets them with the script.
    static QString sharing(const QString& code);
};
