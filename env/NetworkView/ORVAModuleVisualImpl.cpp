/*
 * Gives a module its box in the network view: sizes it around title and connectors, paints it, and
 * shows a status badge and connector details. updateLayout() computes the frame and hands over to
 * snapToGrid(), which also places the connectors, so both end in a complete layout. drawGL() then
 * reads that frame from the module and paints from back to front on the current canvas. Textures
 * are looked up at the first draw that needs them and kept as plain pointers. The badge's display
 * is ended by a timer that starts with its first drawing and changes state that the next draw
 * reads.
 */
#include "ORVAModuleVisualImpl.h"

#include "ORVAConnectorDetail.h"
#include "ORVAField.h"
#include "ORVAFieldList.h"
#include "ORVAGLCanvas.h"
#include "ORVAGLNetworkView.h"
#include "ORVAGLTexture.h"
#include "ORVAModule.h"
#include "ORVANetwork.h"
#include "ORVANetworkPrefs.h"
#include "ORVASharedTextures.h"
#include "ORVATree.h"

#include <QTimer>

#include <algorithm>
#include <cmath>

namespace {

// World units by which the halo reaches past each side of the box; boxArea() counts on the same
// number.
constexpr int haloWidth = 32;
/// What keeps its size at the halo's corners.
constexpr int haloBorder = haloWidth + 12;
// Below this, text either stops shrinking or is left out, depending on the caller.
constexpr float smallestText = 9; // pixels
// At or below this, text isn't drawn at all. The ratio of the two limits also sets how far
// boxArea() reaches sideways.
constexpr float vanishingText = 4;
/// What the box's image leaves of the module's colour.
constexpr float boxBrightness = 0.72F;
// With the step below, the badge takes about half a second to fade.
constexpr int fadeInterval = 75; // ms
constexpr float fadeStep = 0.2F;

// QRect's right() is left + width - 1, so a box from 0 with width 10 has its centre at 4.
QPoint centerOf(const QRect& rect)
{
    return {(rect.left() + rect.right()) / 2, (rect.top() + rect.bottom()) / 2};
}

// Without a current canvas the ratio is 1, so text can also be measured outside of drawing.
float screenRatio()
{
    return ORVAGLCanvas::current() ? float(ORVAGLCanvas::current()->pixelRatio()) : 1;
}

/// Letters are sharpest at a whole number of the screen's pixels.
float pixelSize(float widgetPixels)
{
    return std::round(widgetPixels * screenRatio());
}

// The comparison is case-sensitive. Any other status gives a null name, for which statusBadge()
// loads nothing.
QString badgeImage(const QString& status)
{
    if (status == QLatin1String("work-in-progress")) {
        return QStringLiteral("module-badge-triangle.png");
    }
    return status == QLatin1String("test") || status == QLatin1String("deprecated")
               ? QStringLiteral("module-badge-circle.png")
               : QString();
}

} // namespace

// --- life ------------------------------------------------------------------------------------------------------------

void ORVAModuleVisualImpl::init()
{
    ORVAModule::setModuleCreateVisualCB(&ORVAModuleVisualImpl::createVisualCB, nullptr);
}

ORVAModuleVisual* ORVAModuleVisualImpl::createVisualCB(void* /*userData*/, ORVAModule* module)
{
    return new ORVAModuleVisualImpl(module);
}

// The colour is looked up once, by the module's class name, and kept from then on.
ORVAModuleVisualImpl::ORVAModuleVisualImpl(ORVAModule* module)
    : _module(module),
      _backgroundColor(ORVANetworkPrefs::moduleBackgroundColor(QString::fromLatin1(module->metaObject()->className())))
{
    createConnectors();
}

// Defined here because the header merely declares QTimer, and the unique_ptr needs the complete
// type to delete it.
ORVAModuleVisualImpl::~ORVAModuleVisualImpl() = default;

// An entry in the module's definition wins over the preferences, even if its value is empty.
QString ORVAModuleVisualImpl::getBackgroundImageName() const
{
    static const QString* const tag = ORVATree::constString("backgroundImage");
    const ORVATree* const definition = _module->odlTree();
    const ORVATree* const image = definition ? definition->constFindLocal(tag) : nullptr;
    return image ? image->getValue()
                 : ORVANetworkPrefs::backgroundIconName(QString::fromLatin1(_module->metaObject()->className()));
}

void ORVAModuleVisualImpl::redraw()
{
    if (ORVANetwork* const network = _module->owner()) {
        network->redraw();
    }
}

// Lasts while the module is selected: drawGL() puts the default colour back whenever it draws the
// box unselected.
void ORVAModuleVisualImpl::setHaloColor(float red, float green, float blue, float alpha)
{
    const float color[] = {red, green, blue, alpha};
    std::copy_n(color, 4, _haloColor);
}

void ORVAModuleVisualImpl::haloColor(float& red, float& green, float& blue, float& alpha)
{
    haloColor(red, green, blue);
    alpha = _haloColor[3];
}

void ORVAModuleVisualImpl::haloColor(float& red, float& green, float& blue)
{
    red = _haloColor[0];
    green = _haloColor[1];
    blue = _haloColor[2];
}

// --- layout ----------------------------------------------------------------------------------------------------------

void ORVAModuleVisualImpl::updateLayout()
{
    const QRect old = _module->frame();
    int textWidth = 0;
    int textHeight = 0;
    ORVAGLText::textSize(
        ORVANetworkPrefs::self()->defaultFontSize(), _module->getDrawText().toLatin1(), textWidth, textHeight);
    // The widest of the two connector rows and the title decides, with a border on both sides.
    const int width =
        std::max({getTotalConnectorsSize(_inputs).width(), getTotalConnectorsSize(_outputs).width(), textWidth}) +
        2 * int(ORVANetworkPrefs::moduleBorderX());
    const int height = textHeight + 2 * int(ORVANetworkPrefs::moduleBorderY());
    // Half of the growth goes to each side, so the centre stays put: a box at left 50 that grows
    // from 100 to 130 wide moves to left 35.
    _module->setFrame({old.left() - (width - old.width()) / 2, old.top() - (height - old.height()) / 2, width, height});
    // Must come after setFrame(), since it starts from the module's frame, and is needed with
    // snapping off too, because it lays out the connectors.
    snapToGrid();
    redraw();
}

void ORVAModuleVisualImpl::snapToGrid()
{
    QRect frame = _module->frame();
    const QSize grid = ORVANetworkPrefs::self()->moduleGrid();
    // A grid of zero would lead to a division by zero below.
    if (ORVANetworkPrefs::self()->snapToGrid() && grid.width() > 0 && grid.height() > 0) {
        // Rounds to the nearest grid line on both sides of zero, where an integer division would
        // cut towards zero: with step 10, -18 becomes -20 and 14 becomes 10.
        const auto snapped = [](int position, int step) {
            return int(std::floor(double(position) / step + 0.5)) * step;
        };
        // Taken before the size changes, as setWidth() and setHeight() keep the top left corner
        // and would shift the centre.
        const QPoint center = centerOf(frame);
        // Sizes are rounded up so that the content still fits: 101 on a grid of 20 becomes 120.
        frame.setWidth((frame.width() + grid.width() - 1) / grid.width() * grid.width());
        frame.setHeight((frame.height() + grid.height() - 1) / grid.height() * grid.height());
        frame.moveCenter({snapped(center.x(), grid.width()), snapped(center.y(), grid.height())});
        _module->setFrame(frame);
    }
    layoutConnectors(false, getTotalConnectorsSize(_outputs), _outputs);
    layoutConnectors(true, getTotalConnectorsSize(_inputs), _inputs);
}

// --- the box ---------------------------------------------------------------------------------------------------------

void ORVAModuleVisualImpl::drawGL(ORVAGLNetworkView* view)
{
    ORVAGLCanvas* const canvas = ORVAGLCanvas::current();
    // As a QRectF its right and bottom are left + width and top + height, one more than QRect's
    // own right() and bottom() give.
    const QRectF frame(_module->frame());
    const bool selected = _module->isSelected();
    const auto left = float(frame.left());
    const auto top = float(frame.top());
    const auto right = float(frame.right());
    const auto bottom = float(frame.bottom());

    QRgb color = _module->isValid() ? _backgroundColor : ORVANetworkPrefs::invalidModuleColor();
    if (selected) {
        color = ORVANetworkPrefs::saturate(0.9F, 1.3F, color);
    }
    // Takes the colour by reference, so the selection's change to it above has to come first. A
    // missing texture is skipped.
    const auto drawBox = [&](ORVAGLTexture* texture, int alpha, float offset) {
        if (texture) {
            canvas->setColor(qRgba(qRed(color), qGreen(color), qBlue(color), alpha));
            texture->drawModule(
                left + offset, top + offset, right + offset, bottom + offset, ORVANetworkPrefs::moduleBgBorderX(),
                ORVANetworkPrefs::moduleBgBorderY());
        }
    };
    constexpr float shadowZoom = 0.6F; // what is left of it below would only cost time
    if (selected || view->zoomFactor() >= shadowZoom) {
        drawBox(ORVANetworkPrefs::moduleBackgroundShadow(), selected ? 96 : 64, selected ? 2 : 0);
    }
    if (!selected) {
        setHaloColor(HALO_RED, HALO_GREEN, HALO_BLUE, HALO_ALPHA);
    } else if (ORVAGLTexture* const halo = ORVANetworkPrefs::moduleSelectedHalo()) {
        canvas->setColor(_haloColor);
        // From far away its ring would get thinner than a pixel; it may use the empty margin of its image.
        const float width = haloWidth + std::clamp(2 / view->zoomFactor() - 4, 0.0F, haloWidth * 0.75F);
        // The width is 32 from zoom 0.5 up, 36 at zoom 0.25, and at most 56. The box is drawn
        // afterwards and covers the halo's inner part.
        halo->drawModule(left - width, top - width, right + width, bottom + width, haloBorder, haloBorder);
    }
    // Modules that aren't persistent show half transparent. What follows lies on top of the box,
    // with the title last so that nothing covers it.
    drawBox(ORVANetworkPrefs::moduleBackground(), _module->isPersistent() ? 255 : 128, 0);
    drawBackgroundImage();
    drawDevelopmentState();
    drawConnectors(_outputs);
    drawConnectors(_inputs);
    drawTitle(view, color);
}

// With a font size of 12, the whole text shows from zoom 0.75 up, the first line at a fixed 9
// pixels below that, and nothing from a third down.
void ORVAModuleVisualImpl::drawTitle(ORVAGLNetworkView* view, QRgb boxColor)
{
    const float size = ORVANetworkPrefs::self()->defaultFontSize();
    const float zoom = view->zoomFactor();
    if (zoom * size <= vanishingText) {
        return;
    }
    const QRect frame = _module->frame();
    const QPoint center = centerOf(frame);
    QString title = _module->getDrawText();
    if (zoom * size < smallestText) {
        // The letters no longer shrink with the box: it has room for the name alone, and a long one needs a ground.
        title = title.section(QLatin1Char('\n'), 0, 0);
        // Measures the shortened title, so the line has to be cut before this. A ground that fits
        // the box isn't drawn, as the box itself is dark enough behind the letters.
        const QRectF ground = textGround(center, size, title, zoom);
        if (ground.width() > frame.width() + 2) {
            ORVAGLCanvas::current()->setColor(ORVANetworkPrefs::saturate(1, boxBrightness, boxColor));
            ORVAGLCanvas::current()->fill(ground);
        }
    }
    const float color[] = {1, 1, 1, _module->isValid() ? 1.0F : 0.6F};
    drawCenteredText(center, size, title, color, view, true, ORVAGLText::AlignXCenter);
}

QRectF ORVAModuleVisualImpl::textGround(const QPoint& center, float size, const QString& line, float zoom)
{
    if (zoom * size <= vanishingText) {
        return {};
    }
    // The height in world units once the minimum is enforced: size 12 at zoom 0.5 would be 6
    // pixels, so it becomes 9 / 0.5 = 18 units.
    const double height = double(std::max(size, smallestText / zoom));
    const double width = drawnTextSize(float(height), line, zoom).width() + height / 2;
    // Reaches further above the centre than below it: for a height of 18, about 13 units up and 7
    // down.
    return {center.x() - width / 2, center.y() - height * 0.72, width, height * 1.12};
}

// A title that just fits the box at 4 pixels is drawn at 9, thus 2.25 times as wide, and sticks
// out by 0.625 of the box's width on each side: 62 units for a width of 100. For narrow boxes the
// halo reaches further and decides. Changing either text limit changes this area.
QRect ORVAModuleVisualImpl::boxArea() const
{
    const QRect frame = _module->frame();
    const auto overhang = int(float(frame.width()) * (smallestText / vanishingText - 1) / 2);
    const int sideways = std::max(haloWidth, overhang);
    return frame.adjusted(-sideways, -haloWidth, sideways, haloWidth);
}

void ORVAModuleVisualImpl::drawBackgroundImage()
{
    if (!ORVANetworkPrefs::self()->drawBgImage()) {
        return;
    }
    // The flag is separate from the pointer so that an image that couldn't be loaded isn't looked
    // for again at each draw.
    if (!_backgroundLookedUp) {
        _backgroundLookedUp = true;
        _backgroundImage = ORVASharedTextures::loadTexture(getBackgroundImageName());
    }
    if (!_backgroundImage) {
        return;
    }
    constexpr int border = 12;
    const QRect frame = _module->frame();
    const int freeWidth = frame.width() - border;
    const int freeHeight = frame.height() - border;
    int width = freeWidth;
    // Fits the image to the width first, and to the height if it would get taller than the frame.
    // A square image in a 112 x 62 box would be 100 high, so it becomes 50 x 50 and starts 29
    // units from the left. Multiplying before dividing keeps the integer result from collapsing to
    // zero.
    int height = _backgroundImage->height() * freeWidth / _backgroundImage->width();
    if (height > frame.height()) {
        width = _backgroundImage->width() * freeHeight / _backgroundImage->height();
        height = freeHeight;
    }
    const int x = frame.left() + 4 + (freeWidth - width) / 2;
    const int y = frame.top() + 4 + (freeHeight - height) / 2;
    ORVAGLCanvas::current()->setColor(ORVANetworkPrefs::moduleIconColor());
    _backgroundImage->draw(float(x), float(y), float(x + width), float(y + height));
}

// Doesn't apply the minimum size itself; a caller that draws with it has to raise the size first,
// as textGround() does.
QSize ORVAModuleVisualImpl::drawnTextSize(float size, const QString& text, float zoom)
{
    // Measures at the rounded size that is really drawn and converts back to world units. With
    // zoom 0.5 and a pixel ratio of 2, size 18 is measured at 18 pixels, and the divisor is 1.
    const float pixels = pixelSize(size * zoom);
    int width = 0;
    int height = 0;
    ORVAGLText::textSize(pixels, text.toLatin1(), width, height);
    const float scale = zoom * screenRatio();
    return {int(std::ceil(float(width) / scale)), int(std::ceil(float(height) / scale))};
}

void ORVAModuleVisualImpl::drawCenteredText(
    const QPoint& position, float size, const QString& text, const float* color, ORVAGLNetworkView* view,
    bool enforceMinimum, ORVAGLText::AlignXMode mode)
{
    float pixels = view->zoomFactor() * size;
    if (pixels <= vanishingText || (pixels < smallestText && !enforceMinimum)) {
        return;
    }
    ORVAGLCanvas* const canvas = ORVAGLCanvas::current();
    // The minimum counts in widget pixels, so it is applied before the screen's pixel ratio.
    pixels = pixelSize(std::max(pixels, smallestText));
    const QByteArray characters = text.toLatin1();
    int width = 0;
    int height = 0;
    ORVAGLText::textSize(pixels, characters, width, height);
    const QPointF anchor = canvas->map(position);
    // Centring uses half the measured size, right alignment moves the text by its full width and
    // height, and any other mode starts at the point itself.
    const QPointF offset = mode == ORVAGLText::AlignXCenter  ? QPointF(width / 2, height / 2)
                           : mode == ORVAGLText::AlignXRight ? QPointF(width, height)
                                                             : QPointF();
    ORVAGLText::renderText(
        float(std::round(anchor.x() - offset.x())), float(std::round(anchor.y() - offset.y())), pixels, color,
        characters, mode, true);
}

// --- development state -----------------------------------------------------------------------------------------------

ORVAGLTexture* ORVAModuleVisualImpl::statusBadge()
{
    if (_developmentStatus.isNull() && _module->odlTree()) {
        const ORVATree* const status = _module->odlTree()->findLocalNoCase(QStringLiteral("status"));
        _developmentStatus = status ? status->getValue() : QStringLiteral("");
    }
    // The first call settles the badge for good, including the result that there is none, so the
    // status has to be read before this.
    if (!_badgeLookedUp) {
        _badgeLookedUp = true;
        const QString image = badgeImage(_developmentStatus);
        _statusBadge = image.isEmpty() ? nullptr : ORVASharedTextures::loadTexture(image);
    }
    return _statusBadge;
}

void ORVAModuleVisualImpl::drawDevelopmentState()
{
    const ORVANetworkPrefs* const prefs = ORVANetworkPrefs::self();
    const bool always = prefs->moduleShowDevelopmentStateAlways();
    // The permanent display ignores whether the initial one has ended; a module that isn't valid
    // gets no badge either way.
    if (!_module->isValid() ||
        !(always || (prefs->moduleShowDevelopmentStateInitially() && !_developmentStateStopped))) {
        return;
    }
    ORVAGLTexture* const badge = statusBadge();
    if (!badge) {
        return;
    }
    const QRect frame = _module->frame();
    const int freeWidth = frame.width() / 2;
    const int freeHeight = frame.height() / 2;
    // The badge keeps its proportions within half the box's width and height. In a 100 x 40 box a
    // square one is 20 x 20.
    const QSize size = freeHeight >= freeWidth ? QSize(freeWidth, badge->height() * freeWidth / badge->width())
                                               : QSize(badge->width() * freeHeight / badge->height(), freeHeight);
    const float color[] = {1, 1, 1, _fadeAlpha};
    ORVAGLCanvas::current()->setColor(color);
    // Sticks out of the box's corner by 4 units to the right and 8 at the top.
    badge->draw(
        float(frame.right() - size.width() + 4), float(frame.top() - 8), float(frame.right() + 4),
        float(frame.top() + size.height() - 8));

    const float period = prefs->moduleDevelopmentStateDisplayPeriod();
    if (always) {
        // Counts the initial display as done, so that switching the permanent one off hides the
        // badge at once instead of starting a countdown.
        _developmentStateStopped = true;
    } else if (period > 0 && !_fadeTimer) {
        // The countdown starts with the first drawing, not with the module's creation. The timer
        // is kept after the fade, which rules out a second countdown. With a period of zero or
        // less none is created and the badge stays.
        _fadeTimer = std::make_unique<QTimer>();
        _fadeTimer->setSingleShot(true);
        connect(_fadeTimer.get(), &QTimer::timeout, this, &ORVAModuleVisualImpl::stopIndicatingDevelopmentState);
        _fadeTimer->start(int(period * 1000));
    }
}

void ORVAModuleVisualImpl::stopIndicatingDevelopmentState()
{
    // The same timer goes on to drive the fade; without this, each of its ticks would land here
    // again and restart it.
    _fadeTimer->disconnect(this);
    _fadeTimer->setSingleShot(false);
    connect(_fadeTimer.get(), &QTimer::timeout, this, &ORVAModuleVisualImpl::fadeoutModuleDevelopmentState);
    _fadeTimer->start(fadeInterval);
}

void ORVAModuleVisualImpl::fadeoutModuleDevelopmentState()
{
    if (_fadeAlpha < 0) {
        _fadeTimer->stop();
        // Back to opaque, because the permanent display draws with this value too and may be
        // switched on later.
        _fadeAlpha = 1;
        _developmentStateStopped = true;
    } else {
        _fadeAlpha -= fadeStep;
    }
    redraw();
}

// --- connector details -----------------------------------------------------------------------------------------------

void ORVAModuleVisualImpl::drawOverlayGL(ORVAGLNetworkView* view)
{
    if (ORVANetworkPrefs::self()->showConnectorDetails()) {
        drawConnectorDetails(view);
    }
}

bool ORVAModuleVisualImpl::handleOverlayEvent(ORVAGLNetworkView* view, QEvent* event, const QPoint& position)
{
    // Outputs are asked first; the inputs get the event if no output took it.
    return ORVANetworkPrefs::self()->showConnectorDetails() &&
           (connectorDetailsHandleEvent(false, view, event, position) ||
            connectorDetailsHandleEvent(true, view, event, position));
}

bool ORVAModuleVisualImpl::connectorDetailsHandleEvent(
    bool inputs, ORVAGLNetworkView* view, QEvent* event, const QPoint& position)
{
    for (const auto& connector : inputs ? _inputs : _outputs) {
        if (connector->isVisible() && connector->detail()->hitThumbnail(position)) {
            // The first thumbnail hit decides: if it declines the event, the remaining connectors
            // of this side aren't asked.
            return connector->detail()->handleEvent(view, event);
        }
    }
    return false;
}

void ORVAModuleVisualImpl::drawConnectorDetails(ORVAGLNetworkView* view, bool inputs)
{
    for (const auto& connector : inputs ? _inputs : _outputs) {
        if (connector->isVisible()) {
            connector->detail()->draw(view);
        }
    }
}

void ORVAModuleVisualImpl::drawConnectorDetails(ORVAGLNetworkView* view)
{
    // Done before each drawing because the sizes depend on the zoom, and for both sides before
    // either is drawn.
    layoutConnectorDetails(view->zoomFactor());
    drawConnectorDetails(view, true);
    drawConnectorDetails(view, false);
}

// Places the visible details of one side in a row, in coordinates relative to the box's centre.
// Hidden connectors take no room.
void ORVAModuleVisualImpl::layoutConnectorDetails(bool inputs, float zoom)
{
    constexpr int gap = 4;
    std::vector<std::pair<ORVAConnectorDetail*, int>> details;
    int total = 0;
    int height = 0;
    for (const auto& connector : inputs ? _inputs : _outputs) {
        if (connector->isVisible()) {
            const QSize size = connector->detail()->layoutSize(zoom);
            details.emplace_back(connector->detail(), size.width());
            total += size.width() + gap;
            height = std::max(height, size.height());
        }
    }
    const int half = _module->frame().height() / 2;
    // For a box 40 high, inputs start at 26, which is 6 past the bottom edge. Outputs with a
    // height of 30 start at -52 and end 2 before the top edge.
    const int y = inputs ? half + 6 : -2 - half - height;
    // The total includes a gap after the last detail. Widths of 50 and 30 give 88, so the row
    // starts at -44 and the second detail at 10.
    int x = -(total / 2);
    for (const auto& [detail, width] : details) {
        // Each detail keeps its own width but gets the height of the tallest one, which is why the
        // sizes are collected in a first pass.
        detail->setRect(QRect(x, y, width, height));
        x += width + gap;
    }
}

void ORVAModuleVisualImpl::layoutConnectorDetails(float zoom)
{
    layoutConnectorDetails(true, zoom);
    layoutConnectorDetails(false, zoom);
}

#include "moc_ORVAModuleVisualImpl.cpp"
