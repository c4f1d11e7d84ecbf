/*
 * Holds an ordered list of extensions through unique pointers and offers access by position, by
 * object address and by exact type. The searches return an index, with -1 for a miss; callers
 * convert it to unsigned and pass it to getEntry or removeEntry, whose bounds check turns the miss
 * into null or false. Both ways of adding reject null, so the other methods dereference entries
 * without a check. Copying goes through clones, so two containers do not share an extension.
 */
#include "kxImagePropertyExtensionContainer.h"
#include "kxGuard.h"
#include "kxTraceBuffer.h"

#include <algorithm>
#include <ostream>

namespace kx {

KX_CLASS_SOURCE(ImagePropertyExtensionContainer)

ImagePropertyExtensionContainer::ImagePropertyExtensionContainer(const ImagePropertyExtensionContainer& other)
{
    appendClones(other);
}

ImagePropertyExtensionContainer&
ImagePropertyExtensionContainer::operator=(const ImagePropertyExtensionContainer& other)
{
    // Without this test, self-assignment would destroy the entries before they could be cloned.
    if (this != &other) {
        clear();
        appendClones(other);
    }
    return *this;
}

ImagePropertyExtensionContainer::~ImagePropertyExtensionContainer()
{
    clear();
}

ImagePropertyExtension* ImagePropertyExtensionContainer::getEntry(unsigned position)
{
    return position < _entries.size() ? _entries[position].get() : nullptr;
}

const ImagePropertyExtension* ImagePropertyExtensionContainer::getEntry(unsigned position) const
{
    return position < _entries.size() ? _entries[position].get() : nullptr;
}

int ImagePropertyExtensionContainer::findEntry(const ImagePropertyExtension* extension) const
{
    // Compares addresses, not values: an equal but separate extension is not found.
    const auto found =
        std::find_if(_entries.begin(), _entries.end(), [=](const auto& entry) { return entry.get() == extension; });
    return found == _entries.end() ? -1 : int(found - _entries.begin());
}

int ImagePropertyExtensionContainer::findFirstEntryOfType(const RuntimeType* type) const
{
    KX_TRACE("ImagePropertyExtensionContainer::findFirstEntryOfType( )");
    return reportExceptions(__FILE__, __LINE__, [&] {
        // A null type ends the loop at once and gives -1.
        for (size_t i = 0; type && i < _entries.size(); ++i) {
            if (_entries[i]->getTypeId() == type) {
                return int(i);
            }
        }
        return -1;
    });
}

ImagePropertyExtension* ImagePropertyExtensionContainer::getFirstEntryOfType(const RuntimeType* type)
{
    // A miss of -1 becomes the largest unsigned value, which lies outside the list, so getEntry
    // returns null.
    return getEntry(unsigned(findFirstEntryOfType(type)));
}

const ImagePropertyExtension* ImagePropertyExtensionContainer::getFirstEntryOfType(const RuntimeType* type) const
{
    return getEntry(unsigned(findFirstEntryOfType(type)));
}

unsigned ImagePropertyExtensionContainer::getNumEntriesOfType(const RuntimeType* type) const
{
    return unsigned(getEntriesOfType(type).size());
}

// The pointers stay owned by the container and are valid until their entries are removed, even
// though a const method hands them out as non-const.
std::vector<ImagePropertyExtension*> ImagePropertyExtensionContainer::getEntriesOfType(const RuntimeType* type) const
{
    KX_TRACE("ImagePropertyExtensionContainer::getEntriesOfType( )");
    return reportExceptions(__FILE__, __LINE__, [&] {
        std::vector<ImagePropertyExtension*> found;
        for (const auto& entry : _entries) {
            if (entry->getTypeId() == type) {
                found.push_back(entry.get());
            }
        }
        return found;
    });
}

std::vector<ImagePropertyExtension*> ImagePropertyExtensionContainer::cloneEntriesOfType(const RuntimeType* type) const
{
    KX_TRACE("ImagePropertyExtensionContainer::cloneEntriesOfType( )");
    return reportExceptions(__FILE__, __LINE__, [&] {
        std::vector<ImagePropertyExtension*> clones = getEntriesOfType(type);
        // Overwrites each borrowed pointer with its clone in place, so no pointer to an original
        // is left in the result.
        for (ImagePropertyExtension*& entry : clones) {
            entry = entry->clone();
        }
        // Extensions that cannot be cloned leave nulls, which are dropped here; the result may be
        // shorter than getNumEntriesOfType says.
        clones.erase(std::remove(clones.begin(), clones.end(), nullptr), clones.end());
        return clones;
    });
}

void ImagePropertyExtensionContainer::append(ImagePropertyExtension* extension)
{
    KX_TRACE("ImagePropertyExtensionContainer::append( )");
    // Adding the same object twice would give it two owning pointers and delete it twice.
    if (extension && findEntry(extension) < 0) {
        reportExceptions(__FILE__, __LINE__, [&] { _entries.emplace_back(extension); });
    }
}

ImagePropertyExtension* ImagePropertyExtensionContainer::appendClone(const ImagePropertyExtension& extension)
{
    // Owning the clone from the start frees it if push_back throws.
    std::unique_ptr<ImagePropertyExtension> clone(extension.clone());
    if (!clone) {
        return nullptr;
    }
    _entries.push_back(std::move(clone));
    return _entries.back().get();
}

// Extensions whose clone is null are skipped, so a copy can have fewer entries than its source.
// The other container must not be this one, because appending would invalidate the loop over it.
void ImagePropertyExtensionContainer::appendClones(const ImagePropertyExtensionContainer& other)
{
    KX_TRACE("ImagePropertyExtensionContainer::appendClones( )");
    reportExceptions(__FILE__, __LINE__, [&] {
        for (const auto& entry : other._entries) {
            appendClone(*entry);
        }
    });
}

bool ImagePropertyExtensionContainer::removeEntry(unsigned position)
{
    KX_TRACE("ImagePropertyExtensionContainer::removeEntry( )");
    if (position >= _entries.size()) {
        return false;
    }
    // Destroys the extension and moves later entries down by one, so positions remembered from
    // before may no longer fit.
    _entries.erase(_entries.begin() + position);
    return true;
}

bool ImagePropertyExtensionContainer::removeEntry(const ImagePropertyExtension* extension)
{
    return removeEntry(unsigned(findEntry(extension)));
}

void ImagePropertyExtensionContainer::removeEntriesOfType(const RuntimeType* type)
{
    KX_TRACE("ImagePropertyExtensionContainer::removeEntriesOfType( )");
    reportExceptions(__FILE__, __LINE__, [&] {
        // Goes backwards so that a removal shifts just the entries already checked. With three
        // entries i is 2, 1, 0; removing entry 1 moves the old entry 2 to 1, and the loop goes on
        // with 0.
        for (unsigned i = getNumEntries(); i-- > 0;) {
            if (_entries[i]->getTypeId() == type) {
                removeEntry(i);
            }
        }
    });
}

void ImagePropertyExtensionContainer::clear()
{
    KX_TRACE("ImagePropertyExtensionContainer::clear( )");
    // Popping from the back destroys the extensions in the reverse of their order in the list.
    while (!_entries.empty()) {
        _entries.pop_back();
    }
}

bool ImagePropertyExtensionContainer::operator==(const ImagePropertyExtensionContainer& other) const
{
    KX_TRACE("ImagePropertyExtensionContainer::operator==( )");
    return reportExceptions(__FILE__, __LINE__, [&] {
        // Lists of different length are unequal without comparing an entry; otherwise the
        // comparison runs from the last entry to the first.
        return std::equal(
            _entries.rbegin(), _entries.rend(), other._entries.rbegin(), other._entries.rend(),
            [](const auto& entry, const auto& otherEntry) { return *entry == *otherEntry; });
    });
}

std::ostream& operator<<(std::ostream& stream, const ImagePropertyExtensionContainer& container)
{
    return reportExceptions(__FILE__, __LINE__, [&]() -> std::ostream& {
        for (unsigned i = 0; i < container.getNumEntries(); ++i) {
            // The extension's own output already ends its line, so the extra line end leaves a
            // blank line after each entry.
            stream << "ImagePropertyExtension[" << i << "] : " << *container.getEntry(i) << '\n';
        }
        return stream;
    });
}
} // namespace kx
