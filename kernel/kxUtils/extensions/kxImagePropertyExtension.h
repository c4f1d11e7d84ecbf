#pragma once

#include "kxRuntimeClass.h"

#include <iosfwd>
#include <string>

namespace kx {

/// A property that an image carries beside its fixed ones, for example its DICOM tags.
class KXUTILS_EXPORT ImagePropertyExtension
{
public:
    ImagePropertyExtension() = default;
    virtual ~ImagePropertyExtension();

    virtual bool operator==(const ImagePropertyExtension& other) const = 0;
    /// A new copy owned by the caller; may be null.
    virtual ImagePropertyExtension* clone() const = 0;
    virtual std::string getValueText() const = 0;
    virtual bool operator!=(const ImagePropertyExtension& other) const;

    KX_ROOT_CLASS(ImagePropertyExtension)
};

/// Writes the value text and a line end.
KXUTILS_EXPORT std::ostream& operator<<(std::ostream& stream, const ImagePropertyExtension& extension);
} // namespace kx
