#pragma once

#include <QString>
#include <QVector>

/// What the engine does not tell, or leaves out, about a script's declarations.
class JavaScriptSource
{
public:
    struct Declaration
    {
        QString name;
        /// From 0.
        int line;
        /// By "let", "const" or "class": the engine forgets the name when the script has run.
        bool isLexical;
    };

    explicit JavaScriptSource(const QString& code);

    /// Those outside of functions and blocks.
    const QVector<Declaration>& declarations() const { return _declarations; }

    /// Code to be run at the end of the script, which lets later scripts, signals and panels use its lexical names.
    QString sharing() const;

private:
    QVector<Declaration> _declarations;
};
