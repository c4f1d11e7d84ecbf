#pragma once

#include <string>

/// A DICOM identifier that nothing else has.
std::string newUID();
