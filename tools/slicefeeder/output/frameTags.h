#pragma once

#include "runOptions.h"
#include "slicefeederInfo.h"

#include <map>
#include <utility>

/// Chooses what the frames of a tag file take from the records of a block. The records stay as they are.
class frameTags
{
public:
    /// Anonymous frames all get the short name and the birth year of the block's first record.
    frameTags(const runOptions& options, const slicefeederInfo& first);

    /// A new tree, which shares with the record the tags that need no change.
    boost::shared_ptr<Tagwood::Tree> of(const slicefeederInfo& record) const;

private:
    boost::shared_ptr<Tagwood::Tree> filtered(Tagwood::Tree& tree) const;
    boost::shared_ptr<Tagwood::Tag> filtered(const boost::shared_ptr<Tagwood::Tag>& tag) const;

    const bool _suppressPrivateTags;
    /// Take the place of tags with their id, at every depth.
    Tagwood::Tree::TagMap _replacements;
    /// By their ids, as they came and as they were given out. Records share most of theirs, and so do the frames.
    mutable std::map<Tagwood::TagId, std::pair<boost::shared_ptr<Tagwood::Tag>, boost::shared_ptr<Tagwood::Tag>>>
        _lastSequences;
};

/// The private blocks that say how a volume was made.
namespace privateBlocks {

constexpr uint16_t group = 0x0021;
constexpr const char* timePoints = "Stelmar SFeed: Timepoint Information";
constexpr const char* geometry = "Stelmar SFeed: Geometry Information";

} // namespace privateBlocks
