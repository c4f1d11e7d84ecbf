#pragma once

#include "ORVABaseExport.h"

#include <functional>
#include <QMap>
#include <QStringList>

class QDir;

/// The generated help: pages for the delivered modules, and in folders below them for the definition language and the
/// scriptable classes.
///
/// Their addresses are known at any time, but they are only written when one of them is opened, so a start costs
/// nothing. The three books link to each other and are written together. GUI thread only.
class ORVABASE_EXPORT ORVAReference
{
public:
    /// HTML by the name under which scripts know the class; the empty name is that of the index.
    using ClassPages = QMap<QString, QString>;
    static void setClassPageSource(std::function<ClassPages()> source);
    /// The names by which definitions know the types of fields.
    static void setFieldTypes(const QStringList& names);
    /// Within the folder of the classes.
    static QString classFile(const QString& name);

    /// What "GlobalHelpPrivate" names, or a folder of the user's when that is read-only and holds no pages. Empty
    /// without that entry.
    static QString directory();
    /// Of the books' folders, without a slash at the end; the variables ODLDocUrl and ScriptDocUrl go first.
    static QString languageAddress();
    static QString scriptingAddress();
    static QString languageIndex();
    /// For the links at the top of a page in that folder: to the language, to the classes, and what goes before the
    /// names of the modules' index pages.
    static QStringList books(const QDir& from, const QString& modulePrefix);

    /// Writes what is missing or out of date.
    static void update();
    /// The same when the address is one of the pages. A class without a page leads to the index of the classes; all
    /// other addresses come back as they are.
    static QString prepare(const QString& address);
    static void writeLanguageAndClasses();
    /// Whether the file is one of the pages, also those for a user's modules.
    static bool isGenerated(const QString& file);

    /// Whether all pages for the modules below a path were written since a definition or a library changed.
    static bool isCurrent(const QString& pages, const QString& modulePath);
    static void markCurrent(const QString& pages, const QString& modulePath);
};
