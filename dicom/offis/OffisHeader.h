#pragma once

#include "DicomExcerpt.h"
#include "TagwoodTree.h"

#include <string>

namespace Tagwood_OFFIS {

/// The elements of a file up to its pixels, as bytes and as tags. Those that the next file has too need not be read
/// there.
class OffisHeader
{
public:
    explicit OffisHeader(DicomInput& file);

    /// What the file before hasn't got in the same way, with all that tells how the rest is to be read. Empty when the
    /// files are so different that nothing can be taken over.
    std::vector<DicomSpan> changesFrom(const OffisHeader& before);
    /// After changesFrom(): the tags of the changes with those of the file before.
    boost::shared_ptr<Tagwood::Tree> complete(Tagwood::Tree& changes, const OffisHeader& before) const;

    bool isComparable() const { return !_bytes.empty(); }
    void setTags(const Tagwood::Tree::TagMap& tags) { _tags = tags; }

private:
    std::string_view bytesOf(const DicomSpan& span) const;

    std::vector<DicomSpan> _spans;
    std::string _bytes; ///< of the file, from its start
    std::vector<bool> _isKnown;
    Tagwood::Tree::TagMap _tags; ///< not the tree itself, from which a caller may remove some
};
} // namespace Tagwood_OFFIS
