#pragma once

#include "ORVANetworkViewExport.h"

#include <QObject>
#include <QRgb>
#include <QSize>
#include <QString>

class ORVAGLTexture;

/// How the network views look: grid, font sizes, colours, box sizes, and what is shown beside connectors.
///
/// Follows the user's settings; the display switches are the program's, from its view menu. Sizes are world units.
class ORVANETWORKVIEW_EXPORT ORVANetworkPrefs : public QObject
{
    Q_OBJECT

public:
    static void init();
    static void cleanup();
    /// Null before init and after cleanup.
    static ORVANetworkPrefs* self() { return _self; }
    static ORVANetworkPrefs* _self;

    bool showConnectorDetailInfo() const { return _showConnectorDetailInfo; }
    void setShowConnectorDetailInfo(bool flag) { _showConnectorDetailInfo = flag; }
    bool showConnectorImagePreview() const { return _showConnectorImagePreview; }
    void setShowConnectorImagePreview(bool flag) { _showConnectorImagePreview = flag; }
    bool showConnectorDetails() const { return _showConnectorDetailInfo || _showConnectorImagePreview; }

    bool drawBgImage() const { return _drawBgImage; }
    float defaultFontSize() const { return _defaultFontSize; }
    int detailFontSize() const { return _detailFontSize; }
    /// The zoom from which details are shown, and from which they say everything.
    float detailZoomFactor() const { return _detailZoomFactor; }
    float detailVerboseZoomFactor() const { return _detailVerboseZoomFactor; }
    float detailThumbSize() const { return _detailThumbSize; }

    bool snapToGrid() const { return _snapToGrid; }
    void setSnapToGrid(bool flag) { _snapToGrid = flag; }
    QSize moduleGrid() const { return _moduleGrid; }
    void setModuleGrid(const QSize& grid) { _moduleGrid = grid; }

    bool moduleShowDevelopmentStateAlways() const { return _showDevelopmentStateAlways; }
    void setModuleShowDevelopmentStateAlways(bool flag) { _showDevelopmentStateAlways = flag; }
    bool moduleShowDevelopmentStateInitially() const { return _showDevelopmentStateInitially; }
    /// Seconds; not positive: without end.
    float moduleDevelopmentStateDisplayPeriod() const { return _developmentStateDisplayPeriod; }

    static QRgb kxModuleColor() { return _kxModuleColor; }
    static void setKxModuleColor(QRgb color) { _kxModuleColor = color; }
    static QRgb inventorModuleColor() { return _inventorModuleColor; }
    static void setInvModuleColor(QRgb color) { _inventorModuleColor = color; }
    static QRgb macroModuleColor() { return _macroModuleColor; }
    static void setMacroModuleColor(QRgb color) { _macroModuleColor = color; }
    static QRgb invalidModuleColor() { return 0xffff6464; }
    static QRgb imageConnectionColor() { return _imageConnectionColor; }
    static void setImageConnectionColor(QRgb color) { _imageConnectionColor = color; }
    static QRgb inventorConnectionColor() { return _inventorConnectionColor; }
    static void setInventorConnectionColor(QRgb color) { _inventorConnectionColor = color; }
    static QRgb kxbaseConnectionColor() { return _kxbaseConnectionColor; }
    static void setKxbaseConnectionColor(QRgb color) { _kxbaseConnectionColor = color; }
    static QRgb parameterConnectionColor() { return 0xff505050; }
    static QRgb invisibleConnectorColor() { return 0x808080ff; }
    static QRgb networkSelectionColor() { return 0xff5050ff; }
    static QRgb networkBgColor() { return 0xffb0b0b0; }
    static QRgb networkConnectionLineColor() { return 0xffffffff; }
    static QRgb networkConnectionPossibleColor() { return 0xff80ff80; }
    static QRgb networkConnectionNotPossibleColor() { return 0xffff8080; }
    static QRgb moduleIconColor() { return 0x64ffffff; }

    /// By the class name of a module, like "ORVAKXModule".
    static QRgb moduleBackgroundColor(const QString& className);
    static QString backgroundIconName(const QString& className);

    static float moduleBorderX() { return 16; }
    static float moduleBorderY() { return 18; }
    static float moduleBgBorderX() { return 12; }
    static float moduleBgBorderY() { return 12; }
    static float connectorTopMargin() { return 1; }
    static float connectorBottomMargin() { return 5; }

    /// Null when the image is missing.
    static ORVAGLTexture* moduleBackground();
    static ORVAGLTexture* moduleBackgroundShadow();
    static ORVAGLTexture* moduleSelectedHalo();

    /// The colour with its saturation and value times these factors; its alpha stays.
    static QRgb saturate(float saturation, float value, QRgb color);

public slots:
    void setupFromPrefs();

private:
    explicit ORVANetworkPrefs(QObject* parent);

    bool _showConnectorDetailInfo = false;
    bool _showConnectorImagePreview = false;
    bool _drawBgImage = false;
    int _defaultFontSize = 12;
    int _detailFontSize = 10;
    float _detailZoomFactor = 0.75F;
    float _detailVerboseZoomFactor = 1.5F;
    int _detailThumbSize = 64;
    bool _snapToGrid = true;
    QSize _moduleGrid;
    bool _showDevelopmentStateAlways = false;
    bool _showDevelopmentStateInitially = false;
    float _developmentStateDisplayPeriod = 3;

    static QRgb _kxModuleColor;
    static QRgb _inventorModuleColor;
    static QRgb _macroModuleColor;
    static QRgb _imageConnectionColor;
    static QRgb _inventorConnectionColor;
    static QRgb _kxbaseConnectionColor;
};
