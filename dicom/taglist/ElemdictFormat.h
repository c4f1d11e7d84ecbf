#pragma once

#include "Basalt.h"

namespace Elemdict {

/// The image file library's format "DICOM", which reads files and holds the dictionary. Starts the library when the
/// format is not there yet; null when that doesn't help.
Basalthandle dicomFormat();

/// Passes the result of a call of that library on; a failure goes to standard error.
int reported(int result, const char* call);
} // namespace Elemdict
