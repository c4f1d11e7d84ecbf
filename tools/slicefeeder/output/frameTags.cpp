#include "frameTags.h"

#include "dicomTags.h"
#include "tagHelpers.h"

#include <boost/make_shared.hpp>

#include <algorithm>
#include <string_view>
#include <utility>

namespace {

/// An input that was made from a data set must not pass on what was said of that one.
const std::pair<uint16_t, const char*> ownBlocks[] = {
    {dicomTags::toolGroup, dicomTags::toolCreator},
    {privateBlocks::group, privateBlocks::timePoints},
    {privateBlocks::group, "Stelmar SFeed: Absolute Temporal Positions"},
    {privateBlocks::group, privateBlocks::geometry},
    {privateBlocks::group, "Stelmar SFeed: Slice Information"},
};

/// Commands, meta elements and padding belong to a message or a file, and cannot stand in an item.
bool isOfTransfer(const Tagwood::TagId& id)
{
    return id.groupId() == 0x0000 || id.groupId() == 0x0002 || id.groupId() == 0xfffc;
}

/// The icon of a compressed image may be compressed too, which the tag file's transfer syntax doesn't allow.
bool isCompressedIcon(const Tagwood::Tag& tag)
{
    return tag.info().id().rawId() == dicomTags::PixelData && tag.numberOfValues() > 1;
}

/// A private sequence of a file without value representations comes as bytes, in which nothing can be replaced.
bool isRawSequenceWith(const Tagwood::Tag& tag, const Tagwood::Tree::TagMap& wanted)
{
    if (tag.info().vr() != Tagwood::UN || tag.numberOfValues() != 1) {
        return false;
    }
    const std::string_view bytes(reinterpret_cast<const char*>(tag.getValue(0).data()), tag.getValueSize(0));
    const auto find = [&](const Tagwood::TagId& id) {
        const char encoded[] = {
            char(id.groupId()), char(id.groupId() >> 8), char(id.elementId()), char(id.elementId() >> 8)};
        return bytes.find(encoded, 0, sizeof encoded);
    };
    const Tagwood::TagId item(0xfffe, 0xe000);
    const auto isInside = [&](const auto& entry) { return find(entry.first) != std::string_view::npos; };
    return std::any_of(wanted.begin(), wanted.end(), isInside) && find(item) == 0;
}

} // namespace

frameTags::frameTags(const runOptions& options, const slicefeederInfo& first)
    : _suppressPrivateTags(options.suppressPrivateTags)
{
    if (options.anonymize) {
        Tagwood::Tree tags;
        addDictTag(tags, dicomTags::PatientName, {first.patientIdName(10, true)});
        addDictTag(tags, dicomTags::PatientBirthDate, {first.anonymisedBirthDate()});
        _replacements = tags.tags();
    }
}

boost::shared_ptr<Tagwood::Tree> frameTags::of(const slicefeederInfo& record) const
{
    const boost::shared_ptr<Tagwood::Tree> tree = filtered(record.tags());
    for (const auto& [group, creator] : ownBlocks) {
        tree->removePrivateTags(group, tree->findPrivateSlot(group, creator, false));
    }
    for (const auto& [id, tag] : _replacements) {
        tree->addTag(id, tag);
    }
    return tree;
}

boost::shared_ptr<Tagwood::Tree> frameTags::filtered(Tagwood::Tree& tree) const
{
    const auto result = boost::make_shared<Tagwood::Tree>();
    result->tags().reserve(tree.tagsSize());
    for (const auto& [id, tag] : tree.tags()) {
        if (isOfTransfer(id) || (_suppressPrivateTags && id.isPrivate()) || isCompressedIcon(*tag) ||
            isRawSequenceWith(*tag, _replacements)) {
            continue;
        }
        const auto replacement = _replacements.find(id);
        result->addTag(id, replacement == _replacements.end() ? filtered(tag) : replacement->second);
    }
    return result;
}

boost::shared_ptr<Tagwood::Tag> frameTags::filtered(const boost::shared_ptr<Tagwood::Tag>& tag) const
{
    if (!tag->isSequence()) {
        return tag;
    }
    auto& [source, result] = _lastSequences[tag->info().id()];
    if (source == tag) {
        return result;
    }
    const auto sequence = boost::make_shared<Tagwood::Tag>(tag->sharedInfo());
    for (const boost::shared_ptr<Tagwood::Tree>& item : std::as_const(*tag).sequenceItems()) {
        sequence->addSequenceItem(filtered(*item));
    }
    source = tag;
    result = sequence;
    return sequence;
}
