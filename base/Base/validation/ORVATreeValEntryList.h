#pragma once

#include "ORVATreeValidatorGroupEntry.h"

/// The entries of one of a group's tables in alphabetical order, for lists of what is allowed. Owns nothing.
class ORVABASE_EXPORT ORVATreeValEntryList : public QList<ORVATreeValidatorTagEntry*>
{
public:
    ORVATreeValEntryList() = default;
    explicit ORVATreeValEntryList(const ORVATreeValidatorGroupEntry::TagEntries& entries);
    explicit ORVATreeValEntryList(const ORVATreeValidatorGroupEntry::GroupEntries& entries);

    /// By character code: negative, 0 or positive.
    static int compareItems(const ORVATreeValidatorTagEntry* a, const ORVATreeValidatorTagEntry* b);

private:
    void sort();
};
