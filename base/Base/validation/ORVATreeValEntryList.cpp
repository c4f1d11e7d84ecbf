#include "ORVATreeValEntryList.h"

#include <algorithm>

ORVATreeValEntryList::ORVATreeValEntryList(const ORVATreeValidatorGroupEntry::TagEntries& entries)
{
    for (ORVATreeValidatorTagEntry* entry : entries) {
        append(entry);
    }
    sort();
}

ORVATreeValEntryList::ORVATreeValEntryList(const ORVATreeValidatorGroupEntry::GroupEntries& entries)
{
    for (ORVATreeValidatorGroupEntry* entry : entries) {
        append(entry);
    }
    sort();
}

void ORVATreeValEntryList::sort()
{
    std::sort(begin(), end(), [](const auto* a, const auto* b) { return compareItems(a, b) < 0; });
}

int ORVATreeValEntryList::compareItems(const ORVATreeValidatorTagEntry* a, const ORVATreeValidatorTagEntry* b)
{
    return a->name().compare(b->name());
}
