// The private tags of a tree, and the slots that their creators reserve.

#include "TagwoodException.h"
#include "TagwoodTree.h"

#include <boost/make_shared.hpp>

// Blocks of private tags: an element 0x10 to 0xFF of an odd group names the creator of the elements 0xss00 to 0xssFF.
namespace Tagwood {

namespace {

const unsigned short firstSlot = 0x10;
const unsigned short lastSlot = 0xff;

bool isCreator(const Tag& tag, const std::string& creator)
{
    // A tag whose text cannot be read counts as another creator's and must not end the search.
    try {
        return tag.toString() == creator;
    } catch (const Exception&) {
        return false;
    }
}
} // namespace

// Looks for the creator's slot, then, if allocate is set, for the lowest free one: with 0x10 and
// 0x12 taken that is 0x11. It reserves nothing, and 0 means none.
unsigned short Tree::findPrivateSlot(unsigned short group, const std::string& creator, bool allocate) const
{
    const boost::shared_ptr<ConstTagMap> creators = getTags(TagId(group, firstSlot), TagId(group, lastSlot), ALL_TAGS);
    for (const auto& entry : *creators) {
        if (isCreator(*entry.second, creator)) {
            return entry.first.elementId();
        }
    }
    for (unsigned short slot = firstSlot; allocate && slot <= lastSlot; ++slot) {
        if (!creators->count(TagId(group, slot))) {
            return slot;
        }
    }
    return 0;
}

unsigned short Tree::getPrivateSlot(unsigned short group, const std::string& creator)
{
    const unsigned short found = findPrivateSlot(group, creator, false);
    const unsigned short slot = found ? found : findPrivateSlot(group, creator, true);
    if (found || !slot) {
        return slot;
    }
    // Adding the creator's name is what reserves the slot; without it the next new creator would
    // be given the same one.
    const TagInfo info(TagId(group, slot), "PrivateCreator", LO, Multiplicity(1, 1));
    const auto tag = boost::make_shared<Tag>(info);
    tag->addValue(creator);
    addTag(tag);
    return slot;
}

std::string Tree::getPrivateCreator(TagId id) const
{
    const unsigned short element = id.elementId();
    // Element 0x1023 belongs to slot 0x10, and a creator's own element 0x0010 is its slot.
    // Elements from 0x0100 to 0x0fff exceed lastSlot and give an empty text.
    const unsigned short slot = element >= 0x1000 ? element >> 8 : element;
    if (!id.isPrivate() || slot < firstSlot || slot > lastSlot) {
        return std::string();
    }
    const boost::shared_ptr<const Tag> creator = getTag(TagId(id.groupId(), slot), ALL_TAGS);
    return creator ? creator->toString() : std::string();
}

void Tree::removePrivateTags(unsigned short group, unsigned short slot)
{
    // Slot 0 would otherwise remove the ordinary elements 0x0000 to 0x00ff; slot 0x10 covers
    // 0x1000 to 0x10ff.
    if (slot < firstSlot || slot > lastSlot) {
        return;
    }
    const uint16_t block = uint16_t(slot << 8);
    removeTag(TagId(group, slot));
    removeTags(tagIds(TagId(group, block), TagId(group, block | 0xff), ALL_TAGS));
}
} // namespace Tagwood
