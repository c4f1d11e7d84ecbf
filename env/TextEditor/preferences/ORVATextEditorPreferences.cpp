#include "ORVATextEditorPreferences.h"

#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"

#include <QDir>
#include <QSettings>

namespace {

constexpr int builtInSize = 2;

const auto fontKey = QStringLiteral("TextEdit/defaultFont");
const auto lineNumbersKey = QStringLiteral("TextEdit/showLineNumbers");
const auto highlighterKey = QStringLiteral("TextEdit/highlighter");

struct SizeKeys
{
    QString tab;
    QString indent;
};

const SizeKeys defaultSizeKeys{QStringLiteral("TextEdit/defaultTabSize"), QStringLiteral("TextEdit/defaultIndentSize")};

SizeKeys sizeKeysOf(const char* language)
{
    const QString group = QLatin1String("TextEdit/") + QLatin1String(language);
    return {group + QLatin1String("/tabSize"), group + QLatin1String("/indentSize")};
}

void readSizes(const QSettings* settings, const SizeKeys& keys, ORVATextEditorLanguageBasePrefs& language, int unset)
{
    const auto read = [&](const QString& key, int& size) {
        const int stored = settings->value(key, size).toInt();
        size = stored > 0 ? stored : unset;
    };
    read(keys.tab, language.tabSize);
    read(keys.indent, language.indentSize);
}

void writeSizes(QSettings* settings, const SizeKeys& keys, const ORVATextEditorLanguageBasePrefs& language)
{
    settings->setValue(keys.tab, language.tabSize);
    settings->setValue(keys.indent, language.indentSize);
}

int firstSetSize(int own, int general)
{
    return own ? own : general ? general : builtInSize;
}

} // namespace

ORVATextEditorPreferences::ORVATextEditorPreferences()
    : _defaultPrefs{builtInSize, builtInSize, {}}, _defaultFont(QStringLiteral("Courier"), 10)
{
    _defaultFont.setStyleHint(QFont::TypeWriter);
}

ORVATextEditorPreferences& ORVATextEditorPreferences::current()
{
    // Never deleted: a font that was used must not outlive the application object in a destructor.
    static ORVATextEditorPreferences* const preferences = [] {
        auto stored = std::make_unique<ORVATextEditorPreferences>();
        QSettings settings;
        stored->readSettings(&settings);
        return stored.release();
    }();
    return *preferences;
}

const ORVATextEditorPreferences& ORVATextEditorPreferences::internalDefault()
{
    static const auto* const preferences = new ORVATextEditorPreferences;
    return *preferences;
}

int ORVATextEditorPreferences::tabSize(const ORVATextEditorLanguageBasePrefs& language) const
{
    return firstSetSize(language.tabSize, _defaultPrefs.tabSize);
}

int ORVATextEditorPreferences::indentSize(const ORVATextEditorLanguageBasePrefs& language) const
{
    return firstSetSize(language.indentSize, _defaultPrefs.indentSize);
}

void ORVATextEditorPreferences::readSettings(QSettings* settings)
{
    _showLineNumbers = settings->value(lineNumbersKey, true).toBool();
    _defaultFont = settings->value(fontKey, internalDefault().defaultFont()).value<QFont>();
    readSizes(settings, defaultSizeKeys, _defaultPrefs, builtInSize);
    if (const QByteArray formats = settings->value(highlighterKey).toByteArray(); !formats.isEmpty()) {
        _highlighter.readBytes(formats);
    }
    readSizes(settings, sizeKeysOf("ODL"), _odlPrefs, 0);
    readSizes(settings, sizeKeysOf("Python"), _pythonPrefs, 0);
    readSizes(settings, sizeKeysOf("QSA"), _qsaPrefs, 0);
    readConfiguration();
}

void ORVATextEditorPreferences::writeSettings(QSettings* settings) const
{
    if (_defaultFont == internalDefault().defaultFont()) {
        settings->remove(fontKey);
    } else {
        settings->setValue(fontKey, _defaultFont);
    }
    settings->setValue(lineNumbersKey, _showLineNumbers);
    writeSizes(settings, defaultSizeKeys, _defaultPrefs);
    settings->setValue(
        highlighterKey, _highlighter == internalDefault()._highlighter ? QByteArray() : _highlighter.toBytes());
    writeSizes(settings, sizeKeysOf("ODL"), _odlPrefs);
    writeSizes(settings, sizeKeysOf("Python"), _pythonPrefs);
    writeSizes(settings, sizeKeysOf("QSA"), _qsaPrefs);
}

void ORVATextEditorPreferences::readConfiguration()
{
    if (!orvaPrefs || !orvaPrefs->globalTree()) {
        return;
    }
    const ORVATree* const config = orvaPrefs->globalTree()->findLocalNoCase(QStringLiteral("ORVATextEditorConfig"));
    if (!config) {
        orvaWarning("ORVATextEditorPreferences") << "ORVATextEditorConfig not found";
        return;
    }
    if (const ORVATree* python = config->findLocalNoCase(QStringLiteral("Python"))) {
        readExtraCompletions(python, _pythonPrefs);
        readPythonModules(python->findLocal(QStringLiteral("stdModules")), _pythonPrefs.stdModules);
        readPythonModules(python->findLocal(QStringLiteral("stelmarModules")), _pythonPrefs.stelmarModules);
    }
    readExtraCompletions(config->findLocalNoCase(QStringLiteral("QSA")), _qsaPrefs);
    readExtraCompletions(config->findLocalNoCase(QStringLiteral("ODL")), _odlPrefs);
}

void ORVATextEditorPreferences::readExtraCompletions(const ORVATree* section, ORVATextEditorLanguageBasePrefs& language)
{
    ORVATreeVector entries;
    if (section) {
        section->findAllLocal(entries, QStringLiteral("extracompletion"));
    }
    language.extraCompletions.clear();
    for (const ORVATree* entry : entries) {
        language.extraCompletions += entry->getValue();
    }
}

void ORVATextEditorPreferences::readPythonModules(const ORVATree* file, QStringList& modules)
{
    modules.clear();
    const QStringList lines =
        file ? ORVAFile::readFileAsString(QDir::cleanPath(file->getValue())).split(QLatin1Char('\n')) : QStringList();
    for (const QString& line : lines) {
        if (const QString name = line.section(QLatin1Char('('), 0, 0).trimmed(); !name.isEmpty()) {
            modules += name;
        }
    }
}
