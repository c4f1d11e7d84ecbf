#include "ORVANetworkPrefs.h"

#include "ORVABasics.h"
#include "ORVAPrefs.h"
#include "ORVASharedTextures.h"

#include <QColor>
#include <QSet>

#include <algorithm>

namespace {

/// Asked for with every module of every frame: a missing file is looked for, and reported, once.
ORVAGLTexture* boxTexture(const QString& name)
{
    static QSet<QString> requested;
    ORVAGLTexture* const known = ORVASharedTextures::getTexture(name);
    if (known || requested.contains(name)) {
        return known;
    }
    requested.insert(name);
    return ORVASharedTextures::loadTexture(name);
}

} // namespace

ORVANetworkPrefs* ORVANetworkPrefs::_self = nullptr;
QRgb ORVANetworkPrefs::_kxModuleColor = 0xff6e8deb;
QRgb ORVANetworkPrefs::_inventorModuleColor = 0xff1da2a2;
QRgb ORVANetworkPrefs::_macroModuleColor = 0xffaf6ada;
QRgb ORVANetworkPrefs::_imageConnectionColor = 0xff2c43d8;
QRgb ORVANetworkPrefs::_inventorConnectionColor = 0xff0d7955;
QRgb ORVANetworkPrefs::_kxbaseConnectionColor = 0xff875600;

void ORVANetworkPrefs::init()
{
    if (!_self) {
        _self = new ORVANetworkPrefs(orvaGlobalParent());
    }
}

void ORVANetworkPrefs::cleanup()
{
    delete _self;
    _self = nullptr;
}

ORVANetworkPrefs::ORVANetworkPrefs(QObject* parent) : QObject(parent)
{
    connect(orvaPrefs, &ORVAPrefs::settingsChanged, this, &ORVANetworkPrefs::setupFromPrefs);
    setupFromPrefs();
}

void ORVANetworkPrefs::setupFromPrefs()
{
    // Preference files count always, what the user stored only with this switch.
    const bool isStoredInForce = orvaPrefs->variableIsTrue(QStringLiteral("NetworkPrefsOverwrite"));
    const auto setting = [=](const char* key) {
        const QString name = QLatin1String(key);
        const QString stored = isStoredInForce ? orvaPrefs->variable(name, true) : QString();
        return stored.isEmpty() ? orvaPrefs->variable(name, false) : stored;
    };
    const auto flag = [&](const char* key, bool builtIn) {
        const QString value = setting(key);
        return value.isEmpty() ? builtIn : orvaValueIsTrue(value);
    };
    const auto number = [&](const char* key, int builtIn) {
        const int value = setting(key).toInt();
        return value > 0 ? value : builtIn;
    };
    const auto factor = [&](const char* key, float builtIn) {
        const float value = setting(key).toFloat();
        return value > 0 ? value : builtIn;
    };
    _drawBgImage = flag("NetworkDrawBgImage", false);
    _snapToGrid = flag("NetworkSnapToGrid", true);
    _moduleGrid = QSize(number("NetworkSnapToGridX", 8), number("NetworkSnapToGridY", 8));
    _defaultFontSize = number("NetworkDefaultFontSize", 12);
    _detailFontSize = number("NetworkDetailFontSize", 10);
    _detailZoomFactor = factor("NetworkDetailZoomFactor", 0.75F);
    _detailVerboseZoomFactor = factor("NetworkDetailVerboseZoomFactor", 1.5F);
    _detailThumbSize = number("NetworkDetailThumbSize", 64);
    _showDevelopmentStateInitially =
        orvaPrefs->variableIsTrue(QStringLiteral("ModuleShowDevelopmentStatusInitially")) &&
        orvaPrefs->variableIsTrue(QStringLiteral("StelmarInternal"));
    _developmentStateDisplayPeriod =
        float(orvaPrefs->variableToDouble(QStringLiteral("ModuleDevelopmentStatusDisplayPeriod"), 0));
}

QRgb ORVANetworkPrefs::moduleBackgroundColor(const QString& className)
{
    if (className == QLatin1String("ORVAMacroModule")) {
        return _macroModuleColor;
    }
    if (className == QLatin1String("ORVAInventorModule")) {
        return _inventorModuleColor;
    }
    return className == QLatin1String("ORVAKXModule") ? _kxModuleColor : invalidModuleColor();
}

QString ORVANetworkPrefs::backgroundIconName(const QString& className)
{
    if (className == QLatin1String("ORVAMacroModule")) {
        return QStringLiteral("macromodule.tif");
    }
    if (className == QLatin1String("ORVAInventorModule")) {
        return QStringLiteral("inventornode.tif");
    }
    return className == QLatin1String("ORVAKXModule") ? QStringLiteral("kxmodule.tif")
                                                      : QStringLiteral("invalidmodule.tif");
}

ORVAGLTexture* ORVANetworkPrefs::moduleBackground()
{
    return boxTexture(QStringLiteral("module.tif"));
}

ORVAGLTexture* ORVANetworkPrefs::moduleBackgroundShadow()
{
    return boxTexture(QStringLiteral("moduleShadow.tif"));
}

ORVAGLTexture* ORVANetworkPrefs::moduleSelectedHalo()
{
    return boxTexture(QStringLiteral("moduleSelected.tif"));
}

QRgb ORVANetworkPrefs::saturate(float saturation, float value, QRgb color)
{
    int h = 0;
    int s = 0;
    int v = 0;
    QColor(color).getHsv(&h, &s, &v);
    const auto times = [](int part, float factor) { return std::clamp(int(float(part) * factor), 0, 255); };
    const QRgb result = QColor::fromHsv(h, times(s, saturation), times(v, value)).rgb();
    return (result & RGB_MASK) | (color & ~RGB_MASK);
}

#include "moc_ORVANetworkPrefs.cpp"
