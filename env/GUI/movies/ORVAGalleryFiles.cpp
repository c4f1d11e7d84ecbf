#include "ORVAGalleryFiles.h"

#include "ORVAMessage.h"
#include "ORVAPrefs.h"
#include "ORVAUtils.h"

QString orvaNewGalleryFile(const QString& prefix, const QString& suffix)
{
    const QString directory = orvaPrefs->variable(QStringLiteral("ScreenshotPath"));
    if (directory.isEmpty()) {
        return {};
    }
    if (!ORVAUtils::createDeepDirectory(directory)) {
        (orvaError("orvaNewGalleryFile") << "could not create the screenshot directory ").escaped(directory);
        return {};
    }
    return ORVAUtils::getUniqueFilename(directory, QString(prefix).replace(QLatin1Char('/'), QLatin1Char('_')), suffix);
}
