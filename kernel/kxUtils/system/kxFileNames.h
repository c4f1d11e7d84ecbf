#pragma once

#include "kxUtilsAPI.h"

#include <string>

namespace kx {

/// Texts are UTF-8, but the name of a file may be any bytes, such as the Latin-1 of an old archive. In its text each
/// byte that belongs to no character stands as one from U+EF80 to U+EFFF, so that the text leads back to the file.
KXUTILS_EXPORT std::string textOfFileName(const std::string& name);
KXUTILS_EXPORT std::string fileNameOfText(const std::string& text);

} // namespace kx
