#pragma once

#include "ORVABaseExport.h"

#include <QPixmap>
#include <QString>

class QColor;

/// Images of the user interface by name, each read once, and colours that views share. GUI thread.
class ORVABASE_EXPORT ORVAGlobalResources
{
public:
    static void init();
    /// Drops all images and colours; must come before the application object goes.
    static void cleanup();

    /// Null before init() and after cleanup().
    static const QColor* getBackColor1();
    static const QColor* getBackColor2();
    static const QColor* getSelectedBackColor();

    static bool exists(const QString& imageName);
    /// From the image directory of the preferences, or an absolute path. A missing image is reported once and replaced
    /// by a question mark. The reference stays valid until cleanup().
    static const QPixmap& pixmap(const QString& imageName);
};
