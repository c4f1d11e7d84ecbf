#pragma once

#include <QString>

/// Writes the documentation of modules that the database knows, as ORVAHTMLExport makes it, to where ORVAReference and
/// the user's modules have their pages.
class ORVAModulePages
{
public:
    /// Writes the page of one module, or with an empty name those of all delivered modules or all of the user's.
    /// Returns the first page, or nothing after a report.
    static QString write(const QString& moduleName, bool delivered);
};
