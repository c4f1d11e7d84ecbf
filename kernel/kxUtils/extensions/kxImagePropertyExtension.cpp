/*
 * Supplies the shared parts of an abstract property extension: inequality as the negation of the
 * derived class's operator==, and stream output built from its getValueText.
 */
#include "kxImagePropertyExtension.h"
#include "kxGuard.h"

#include <ostream>

namespace kx {

KX_ABSTRACT_CLASS_SOURCE(ImagePropertyExtension)

ImagePropertyExtension::~ImagePropertyExtension() = default;

bool ImagePropertyExtension::operator!=(const ImagePropertyExtension& other) const
{
    return !(*this == other);
}

std::ostream& operator<<(std::ostream& stream, const ImagePropertyExtension& extension)
{
    return reportExceptions(
        __FILE__, __LINE__, [&]() -> std::ostream& { return stream << extension.getValueText() << '\n'; });
}
} // namespace kx
