#pragma once

#include "ORVAGUICoreExport.h"

#include <QString>

/// An unused name PREFIX + number + SUFFIX in the user's screenshot directory, which is made when it is missing.
/// Empty without such a directory; that it can't be made is reported.
ORVAGUICORE_EXPORT QString orvaNewGalleryFile(const QString& prefix, const QString& suffix);
