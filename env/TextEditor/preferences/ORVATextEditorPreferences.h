#pragma once

#include "ORVATextEditorHighlighterPrefs.h"

#include <QFont>

class ORVATree;
class QSettings;

/// A size of 0 stands for the general one.
struct ORVATextEditorLanguageBasePrefs
{
    int tabSize = 0;
    int indentSize = 0;
    QStringList extraCompletions;
};

struct ORVATextEditorPythonPrefs : ORVATextEditorLanguageBasePrefs
{
    QStringList stdModules;
    QStringList stelmarModules;
};

using ORVATextEditorQSAPrefs = ORVATextEditorLanguageBasePrefs;
using ORVATextEditorODLPrefs = ORVATextEditorLanguageBasePrefs;

/// All settings of the editor, as a value. Words and module names for completion come from "ORVATextEditorConfig" of
/// the global definition tree, the rest from the user's stored settings.
class ORVATEXTEDITOR_EXPORT ORVATextEditorPreferences
{
public:
    ORVATextEditorPreferences();

    /// What editors and highlighters go by; read at first use, with or without the editor's window.
    static ORVATextEditorPreferences& current();
    static void setCurrent(const ORVATextEditorPreferences& preferences) { current() = preferences; }
    static const ORVATextEditorPreferences& internalDefault();

    const ORVATextEditorLanguageBasePrefs& defaultPrefs() const { return _defaultPrefs; }
    ORVATextEditorLanguageBasePrefs& editableDefaultPrefs() { return _defaultPrefs; }
    const ORVATextEditorPythonPrefs& pythonPrefs() const { return _pythonPrefs; }
    ORVATextEditorPythonPrefs& editablePythonPrefs() { return _pythonPrefs; }
    const ORVATextEditorQSAPrefs& qsaPrefs() const { return _qsaPrefs; }
    ORVATextEditorQSAPrefs& editableQSAPrefs() { return _qsaPrefs; }
    const ORVATextEditorODLPrefs& odlPrefs() const { return _odlPrefs; }
    ORVATextEditorODLPrefs& editableODLPrefs() { return _odlPrefs; }
    /// The sizes that hold for the language; never 0.
    int tabSize(const ORVATextEditorLanguageBasePrefs& language) const;
    int indentSize(const ORVATextEditorLanguageBasePrefs& language) const;

    const QFont& defaultFont() const { return _defaultFont; }
    QFont& editableDefaultFont() { return _defaultFont; }
    bool showLineNumbers() const { return _showLineNumbers; }
    void setShowLineNumbers(bool on) { _showLineNumbers = on; }
    ORVATextEditorHighlighterPrefs& highlighter() { return _highlighter; }
    const QTextCharFormat& highlightFormat(ORVATextEditorHighlighterPrefs::ORVATextEditorHighlightType type) const
    {
        return _highlighter.format(type);
    }

    /// Ends with readConfiguration.
    void readSettings(QSettings* settings);
    void writeSettings(QSettings* settings) const;
    /// Replaces the lists by those of the global definition tree, when that was read.
    void readConfiguration();

private:
    static void readExtraCompletions(const ORVATree* section, ORVATextEditorLanguageBasePrefs& language);
    static void readPythonModules(const ORVATree* file, QStringList& modules);

    ORVATextEditorLanguageBasePrefs _defaultPrefs;
    ORVATextEditorPythonPrefs _pythonPrefs;
    ORVATextEditorQSAPrefs _qsaPrefs;
    ORVATextEditorODLPrefs _odlPrefs;
    ORVATextEditorHighlighterPrefs _highlighter;
    QFont _defaultFont;
    bool _showLineNumbers = true;
};
