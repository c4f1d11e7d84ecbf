#include "kxNotInitedField.h"

namespace kx {

KX_CLASS_SOURCE(NotInitedField)

} // namespace kx
