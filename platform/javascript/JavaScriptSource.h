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

    /// The code as the engine is to run it, with the same lines.
    ///
    /// What is thrown passes through the global setter "__thrown", since only errors know their place. At its end the
    /// code calls "__ended" with the name, a getter and a setter of every lexical declaration, which lets later
    /// scripts, signals and panels use them.
    const QString& preparedCode() const { return _preparedCode; }

private:
    QVector<Declaration> _declarations;
    QString _preparedCode;
};
