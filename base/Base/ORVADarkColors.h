#pragma once

#include "ORVABaseExport.h"

class QColor;
class QIcon;
class QPixmap;

// Our own colours and icons are made for light desktops. These are what they become on the user's.

/// A text's colour, lighter where the palette's base is too dark for it.
ORVABASE_EXPORT QColor orvaTextColor(const QColor& color);
/// A light colour behind a text, as faint on a dark base as it is on white.
ORVABASE_EXPORT QColor orvaBackColor(const QColor& color);
/// Dark drawings turn light on dark windows. Others stay.
ORVABASE_EXPORT QIcon orvaIcon(const QPixmap& picture);
