#pragma once

#include "ORVABaseExport.h"

#include <memory>
#include <QMap>
#include <QObject>
#include <QString>

class ORVATree;

/// Writes the HTML documentation of modules from templates that a style definition names. One object for each run.
///
/// A module that nobody has written a page for gets one from "TemplateModFields", which takes the banner's placeholders
/// and "$(FIELDS)".
class ORVABASE_EXPORT ORVAHTMLExport : public QObject
{
    Q_OBJECT

public:
    ORVAHTMLExport();
    ~ORVAHTMLExport() override;

    /// Exports the modules whose definition files lie below the path prefix: one of them by name, or with an empty
    /// name all of them and the index pages. Without a module map the modules below the genre source are taken.
    /// True when every page was written.
    bool exportToHTML(
        const QMap<QString, ORVATree*>* modules, ORVATree* styles, ORVATree* genreSource, const QString& moduleName,
        const QString& styleName, const QString& targetDirectory, const QString& pathPrefix);

    /// In UTF-8, with a line end; false, with a warning, when that fails.
    static bool writeFileFromString(const QString& path, const QString& text);

Q_SIGNALS:
    void progress(const QString& message, float progress);

private:
    struct Private;
    std::unique_ptr<Private> _p;
};
