#pragma once

#include "kxRefCounting.h"
#include "ORVADicomScopeEntry.h"
#include "ORVATree.h"

/// One level of a hierarchy, such as the studies: the tags that tell its groups apart, their title, and the next level.
///
/// Scopes are counted and keep their definition, so a tree outlives a reload of the definitions.
class ORVADICOM_EXPORT ORVADicomScope : public kx::RefCounting
{
public:
    /// As yet without entries and child scope.
    ORVADicomScope(ORVATree* definition, int level);
    ORVADicomScope(const ORVADicomScope&) = delete;
    ORVADicomScope& operator=(const ORVADicomScope&) = delete;

    const QString& name() const { return _definition->getValue(); }
    /// 0 at the top.
    int scopeLevel() const { return _level; }
    ORVADicomScope* childScope() const { return _childScope; }
    void setChildScope(ORVADicomScope* scope) { _childScope = scope; }

    const std::vector<ORVADicomScopeEntry>& entries() const { return _entries; }
    void addEntry(const ORVADicomScopeEntry& entry) { _entries.push_back(entry); }
    std::vector<int> getSortKeyList() const;

    /// Null where the definition has none.
    const QString& getDateFormat() const { return _dateFormat; }
    const QString& getTimeFormat() const { return _timeFormat; }
    const QString& getDateTimeFormat() const { return _dateTimeFormat; }

    /// Rich text.
    QString getExpandedTitle(const DicomTagList* dataset) const;
    /// Replaces each "$(Name)" of a rich text by the tag's value, which is shown as it is written.
    static QString expandTagString(
        const QString& text, const DicomTagList* dataset, const QString& dateFormat, const QString& timeFormat,
        const QString& dateTimeFormat);

private:
    int _level;
    QString _dateFormat;
    QString _timeFormat;
    QString _dateTimeFormat;
    ORVATreePtr _definition;
    std::vector<ORVADicomScopeEntry> _entries;
    ORVASmartPtr<ORVADicomScope> _childScope;
};
