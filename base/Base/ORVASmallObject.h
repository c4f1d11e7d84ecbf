#pragma once

#include "ORVABaseExport.h"

/// Base of small objects without a QObject's weight.
class ORVABASE_EXPORT ORVASmallObject{};
