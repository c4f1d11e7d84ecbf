#pragma once

#include "slicefeederInfo.h"

/// What one rule compares of a record, looked up and parsed once for a whole sort.
struct sortKey
{
    /// Takes over the work of the key before it, which may be null, where their records share the tag.
    sortKey(uint32_t rule, slicefeederInfo& record_, const sortKey* before);

    slicefeederInfo* record;
    const Tagwood::Tag* tag = nullptr; ///< null when the record lacks it
    /// A copy of the tag with binary numbers, where it has them as text.
    boost::shared_ptr<const Tagwood::Tag> numbers;
};

/// Negative, 0 or positive; records without the tag come first. The tolerance is that of the lateral distance.
///
/// Numbers that are nearly equal count as equal. That is not transitive, which std::stable_sort bears and std::sort
/// doesn't.
int compareByTag(uint32_t rule, double tolerance, const sortKey& one, const sortKey& other);
