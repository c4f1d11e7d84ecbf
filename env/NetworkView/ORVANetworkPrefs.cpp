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
        const QString value = stored.isEmpty() ? orvaPrefs->variable(name, false) : stored;
        return value.isEmpty() ? orvaPrefs->defaultValue(name) : value;
    };
    const auto flag = [&](const char* key) { return orvaValueIsTrue(setting(key)); };
    const auto factor = [&](const char* key) {
        const float value = setting(key).toFloat();
        return value > 0 ? value : orvaPrefs->defaultValue(QLatin1String(key)).toFloat();
    };
    const auto number = [&](const char* key) { return int(factor(key)); };
    _drawBgImage = flag("NetworkDrawBgImage");
    _snapToGrid = flag("NetworkSnapToGrid");
    _moduleGrid = QSize(number("NetworkSnapToGridX"), number("NetworkSnapToGridY"));
    _defaultFontSize = number("NetworkDefaultFontSize");
    _detailFontSize = number("NetworkDetailFontSize");
    _detailZoomFactor = factor("NetworkDetailZoomFactor");
    _detailVerboseZoomFactor = factor("NetworkDetailVerboseZoomFactor");
    _detailThumbSize = number("NetworkDetailThumbSize");
    _showDevelopmentStateInitially =
        orvaPrefs->variableIsTrue(QStringLiteral("ModuleShowDevelopmentStatusInitially")) &&
        orvaPrefs->variableIsTrue(QStringLiteral("StelmarInternal"));
    _developmentStateDisplayPeriod =
        float(orvaPrefs->variableToDouble(QStringLiteral("ModuleDevelopmentStatusDisplayPeriod")));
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
