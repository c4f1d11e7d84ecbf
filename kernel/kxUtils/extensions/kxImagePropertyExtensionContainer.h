#pragma once

#include "kxImagePropertyExtension.h"

#include <memory>
#include <vector>

namespace kx {

/// The property extensions of one image, in order. Owns them; copies hold clones.
///
/// Types match exactly: an extension of a derived type is not of the parent's type.
class KXUTILS_EXPORT ImagePropertyExtensionContainer
{
public:
    ImagePropertyExtensionContainer() = default;
    ImagePropertyExtensionContainer(const ImagePropertyExtensionContainer& other);
    ImagePropertyExtensionContainer& operator=(const ImagePropertyExtensionContainer& other);
    virtual ~ImagePropertyExtensionContainer();

    unsigned getNumEntries() const { return unsigned(_entries.size()); }
    /// Null outside the list.
    ImagePropertyExtension* getEntry(unsigned position);
    const ImagePropertyExtension* getEntry(unsigned position) const;
    /// -1 when the very object is not in the list.
    int findEntry(const ImagePropertyExtension* extension) const;

    int findFirstEntryOfType(const RuntimeType* type) const;
    ImagePropertyExtension* getFirstEntryOfType(const RuntimeType* type);
    const ImagePropertyExtension* getFirstEntryOfType(const RuntimeType* type) const;
    unsigned getNumEntriesOfType(const RuntimeType* type) const;
    std::vector<ImagePropertyExtension*> getEntriesOfType(const RuntimeType* type) const;
    /// The clones belong to the caller.
    std::vector<ImagePropertyExtension*> cloneEntriesOfType(const RuntimeType* type) const;

    /// Takes the extension over. Null and an extension that is already in the list are ignored.
    void append(ImagePropertyExtension* extension);
    /// Returns the clone, null when the extension cannot be cloned.
    ImagePropertyExtension* appendClone(const ImagePropertyExtension& extension);
    bool removeEntry(unsigned position);
    bool removeEntry(const ImagePropertyExtension* extension);
    void removeEntriesOfType(const RuntimeType* type);
    void clear();

    /// Equal entries in the same order.
    bool operator==(const ImagePropertyExtensionContainer& other) const;
    bool operator!=(const ImagePropertyExtensionContainer& other) const { return !(*this == other); }

    KX_ROOT_CLASS(ImagePropertyExtensionContainer)

protected:
    void appendClones(const ImagePropertyExtensionContainer& other);

private:
    std::vector<std::unique_ptr<ImagePropertyExtension>> _entries;
};

KXUTILS_EXPORT std::ostream& operator<<(std::ostream& stream, const ImagePropertyExtensionContainer& container);
} // namespace kx
