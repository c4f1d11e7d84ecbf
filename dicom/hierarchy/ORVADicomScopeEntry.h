#pragma once

#include "ORVADicomExport.h"

#include <QString>

#include <vector>

class DicomTagList;

/// One tag of a scope: a column of the table and, where the dictionary knows its name, a key to sort and group by.
///
/// "ContentDateTime", "AcquisitionDateTime" and "ImageSize" are made of several tags, and are only shown.
class ORVADICOM_EXPORT ORVADicomScopeEntry
{
public:
    /// The dictionary is not asked before a key is needed: loading it would slow every start down.
    explicit ORVADicomScopeEntry(const QString& name) : _name(name) {}

    const QString& getDisplayName() const { return _name; }
    /// Plain text. With null formats a date is 2008.09.20 and a time 09:30:15.
    QString getDisplayValue(
        const DicomTagList* dataset, const QString& dateFormat, const QString& timeFormat,
        const QString& dateTimeFormat) const;
    static QString getDisplayValue(
        const QString& name, const DicomTagList* dataset, const QString& dateFormat, const QString& timeFormat,
        const QString& dateTimeFormat);
    void addKeys(std::vector<int>& keys) const;

private:
    QString _name;
};
