#include "ORVAGlobalResources.h"

#include "ORVADarkColors.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAPrefs.h"

#include <map>
#include <memory>
#include <QColor>

namespace {

struct SharedResources
{
    const QColor backColor1 = orvaBackColor({250, 248, 235});
    const QColor backColor2 = orvaBackColor({255, 255, 255});
    const QColor selectedBackColor = orvaBackColor({230, 230, 230});
};

std::unique_ptr<SharedResources> sharedResources;

/// Never destroyed by itself: pixmaps must not outlive the application object, and cleanup() drops them before.
std::map<QString, QPixmap>& cachedImages()
{
    static auto* images = new std::map<QString, QPixmap>;
    return *images;
}

QString imagePath(const QString& imageName)
{
    const ORVAPrefs* prefs = ORVAPrefs::self();
    return prefs ? prefs->getAbsImagePath(imageName) : imageName;
}

const char* const questionMark[] = {
    "13 21 2 1",     ". c None",      "# c #000000",   ".............", ".............", ".............",
    "....#####....", "...#######...", "..###...###..", "..##.....##..", ".........##..", "........###..",
    ".......###...", "......###....", ".....###.....", ".....##......", ".....##......", ".............",
    ".............", ".....##......", "....####.....", "....####.....", ".....##......", ".............",
};

} // namespace

void ORVAGlobalResources::init()
{
    if (!sharedResources) {
        sharedResources = std::make_unique<SharedResources>();
    }
}

void ORVAGlobalResources::cleanup()
{
    sharedResources.reset();
    cachedImages().clear();
}

const QColor* ORVAGlobalResources::getBackColor1()
{
    return sharedResources ? &sharedResources->backColor1 : nullptr;
}

const QColor* ORVAGlobalResources::getBackColor2()
{
    return sharedResources ? &sharedResources->backColor2 : nullptr;
}

const QColor* ORVAGlobalResources::getSelectedBackColor()
{
    return sharedResources ? &sharedResources->selectedBackColor : nullptr;
}

bool ORVAGlobalResources::exists(const QString& imageName)
{
    return ORVAFile::exists(imagePath(imageName));
}

const QPixmap& ORVAGlobalResources::pixmap(const QString& imageName)
{
    const auto found = cachedImages().find(imageName);
    if (found != cachedImages().end()) {
        return found->second;
    }
    QPixmap image = ORVAFile::readFileAsPixmap(imagePath(imageName));
    if (image.isNull()) {
        orvaWarning("ORVAGlobalResources") << "Could not find image " << imageName.toHtmlEscaped();
        image = QPixmap(questionMark);
    }
    return cachedImages()[imageName] = image;
}
