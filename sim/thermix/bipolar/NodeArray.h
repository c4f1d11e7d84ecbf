#pragma once

#include "grd/Array.h"

namespace kx {

using NodeArray = grd::ScalarArray3d<float>;
} // namespace kx
