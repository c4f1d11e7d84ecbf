#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

/// What the engine does not tell, or forgets, about a script.
class JavaScriptSource
{
public:
    explicit JavaScriptSource(const QString& code);

    /// The lines, from 1, where keywords declare names for the first time, be it in a function.
    const QHash<QString, int>& declarations() const { return _declarations; }
    /// All names that may have been declared by "let", "const" or "class", and many others.
    const QStringList& words() const { return _words; }

    /// The code with its lines, but what is thrown passes through the global setter "__thrown": only errors know their
    /// place. The result means the same or is no JavaScript, even where the original is.
    QString markedCode() const;
    /// To follow the code. It calls "__ended" at the end, and declares the function "__access", which is there also
    /// when the script fails: it reads, or sets, the variable that the script means by a word with that number.
    QString ending() const;

private:
    QString _code;
    QHash<QString, int> _declarations;
    QStringList _words;
};
