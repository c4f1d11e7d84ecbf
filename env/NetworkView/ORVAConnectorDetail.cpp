/*
 * Lays out, paints and handles the mouse for a small panel showing a field's text and, for image
 * fields, a thumbnail of one slice. draw() never computes the thumbnail itself: while _stale is
 * set it queues fetchThumbnail(), which builds the texture and updates the view, so that a later
 * draw() finds it. A change in the field or a drag through the slices sets _stale again. _rect is
 * relative to the centre of the module's frame, so painting adds center() and hit testing
 * subtracts it.
 */
#include "ORVAConnectorDetail.h"

#include "ORVAGLCanvas.h"
#include "ORVAGLNetworkView.h"
#include "ORVAGLText.h"
#include "ORVAGLTexture.h"
#include "ORVAImageField.h"
#include "ORVAModule.h"
#include "ORVAModuleVisualImpl.h"
#include "ORVANetwork.h"
#include "ORVANetworkPrefs.h"
#include "ORVASecureTimer.h"

#include <QMouseEvent>

#include <algorithm>

namespace {

constexpr int gap = 2;
constexpr float smallestText = 9; // pixels
constexpr int spaceBelow = 6;
/// Thumbnails stay sharp up to this zoom.
constexpr int thumbnailFineness = 4;

ORVAImageField* asImage(ORVAField* field)
{
    // Null for a cleared field as well as for one that holds no image, so callers need only one
    // check.
    return qobject_cast<ORVAImageField*>(field);
}

/// The text keeps its size in pixels when the view comes closer.
float textSizeAt(float zoom)
{
    const auto size = float(ORVANetworkPrefs::self()->detailFontSize());
    // A font size of 12 at zoom 2 gives 6 world units, again 12 pixels on screen. At zoom 0.5 it
    // stays 12 and shrinks to 6 pixels.
    return zoom > 1 ? size / zoom : size;
}

bool showsText(float zoom)
{
    const ORVANetworkPrefs* const prefs = ORVANetworkPrefs::self();
    // A font size of 12 passes at zoom 0.75 with exactly 9 pixels and fails at 0.7 with 8.4.
    return prefs->showConnectorDetailInfo() && float(prefs->detailFontSize()) * zoom >= smallestText;
}

} // namespace

ORVAConnectorDetail::ORVAConnectorDetail(ORVAField* field, ORVAModule* owner)
    : ORVASmallQObject(owner), _field(field), _owner(owner)
{
    _observer.observe(field, [this] { fieldChanged(); });
}

void ORVAConnectorDetail::fieldChanged()
{
    _stale = true;
    // The old picture no longer matches the field, so it goes at once. A change of slice keeps it
    // on display until its successor is ready.
    _thumbnail.reset();
    if (ORVANetwork* const network = _owner ? _owner->owner() : nullptr) {
        network->redraw();
    }
}

// --- layout ----------------------------------------------------------------------------------------------------------

QSize ORVAConnectorDetail::thumbnailSize() const
{
    ORVAImageField* const image = asImage(_field);
    if (!image) {
        return {0, 0};
    }
    const int width = image->sizeX();
    const int height = image->sizeY();
    const auto longest = int(ORVANetworkPrefs::self()->detailThumbSize());
    // An image of 0 by 0 would otherwise reach the division by height below.
    if (width == 0) {
        return {0, height};
    }
    // The longer side gets the full length: with 64, an image of 200 by 100 becomes 64 by 32. The
    // product is formed in 64 bits because it can exceed an int.
    return width > height ? QSize(longest, int(qint64(height) * longest / width))
                          : QSize(int(qint64(width) * longest / height), longest);
}

QString ORVAConnectorDetail::detailText(float zoom) const
{
    if (!_field) {
        return QString();
    }
    ORVAImageField* const image = asImage(_field);
    return image && zoom > ORVANetworkPrefs::self()->detailVerboseZoomFactor()
               ? image->toolTipInfo() + QLatin1Char('\n') + image->debugString()
               : _field->toolTipInfo();
}

QSize ORVAConnectorDetail::layoutSize(float zoom) const
{
    if (zoom < ORVANetworkPrefs::self()->detailZoomFactor()) {
        return {0, 0};
    }
    int width = 0;
    int height = 0;
    // Must use the same condition, size and text as draw(), or the reserved space would not fit
    // what is painted.
    if (showsText(zoom)) {
        const QSize text = ORVAModuleVisualImpl::drawnTextSize(textSizeAt(zoom), detailText(zoom), zoom);
        width = text.width() + 2 * gap;
        height = text.height();
    }
    if (ORVANetworkPrefs::self()->showConnectorImagePreview()) {
        const QSize thumbnail = thumbnailSize();
        width += thumbnail.width() > 0 ? thumbnail.width() + 2 * gap : 0;
        height = std::max(height, thumbnail.height());
    }
    // Text of 80 by 20 beside a thumbnail of 64 by 48 gives 84 + 68 = 152 in width and 48 + 6 = 54
    // in height.
    return {width, height + spaceBelow};
}

QPoint ORVAConnectorDetail::center() const
{
    const QRect frame = _owner->frame();
    return {(frame.left() + frame.right()) / 2, (frame.top() + frame.bottom()) / 2};
}

QRect ORVAConnectorDetail::thumbnailRect() const
{
    const QSize size = thumbnailSize();
    return {QPoint(_rect.left() + gap, _rect.top() + (_rect.height() - size.height()) / 2), size};
}

// --- drawing ---------------------------------------------------------------------------------------------------------

void ORVAConnectorDetail::draw(ORVAGLNetworkView* view)
{
    const float zoom = view->zoomFactor();
    if (!_field || zoom < ORVANetworkPrefs::self()->detailZoomFactor()) {
        return;
    }
    ORVAGLCanvas* const canvas = ORVAGLCanvas::current();
    const QPoint middle = center();
    const QRect rect = _rect.translated(middle);
    // Black first: the text is white, and titles beneath would shine through.
    static constexpr float backgroundColors[][4] = {{0, 0, 0, 1}, {0.5F, 0.5F, 1, 0.5F}};
    for (const float* const color : backgroundColors) {
        canvas->setColor(color);
        canvas->fill(rect);
    }

    int textOffset = 0;
    if (ORVANetworkPrefs::self()->showConnectorImagePreview() && asImage(_field)) {
        // _fetching stays set from here to the end of the fetch, so repeated paints queue no
        // second one.
        if (_stale && !_fetching) {
            _fetching = true;
            _view = view;
            ORVASecureTimer::singleShot(0, this, &ORVAConnectorDetail::fetchThumbnail);
        }
        if (_thumbnail) {
            const QRect place = thumbnailRect().translated(middle);
            canvas->setColor(0xffffffff);
            _thumbnail->draw(
                float(place.left()), float(place.top()), float(place.left() + place.width()),
                float(place.top() + place.height()));
            // Until a thumbnail exists the text starts at the left edge; afterwards it moves right
            // to make room.
            textOffset = place.width() + 2 * gap;
        }
    }
    if (showsText(zoom)) {
        static constexpr float textColor[] = {1, 1, 1, 1};
        ORVAModuleVisualImpl::drawCenteredText(
            rect.topLeft() + QPoint(textOffset + gap, 2 * gap), textSizeAt(zoom), detailText(zoom), textColor, view,
            false, ORVAGLText::AlignXLeft);
    }
}

void ORVAConnectorDetail::fetchThumbnail()
{
    // A change during the computation makes it stale again.
    _stale = false;
    ORVAImageField* const image = asImage(_field);
    if (image && image->sizeX() > 0) {
        // The field may have changed to an image with fewer slices: slice 14 of a stack that now
        // has 10 becomes 9.
        _slice = std::clamp(_slice, 0, image->sizeZ() - 1);
        _timePoint = std::clamp(_timePoint, 0, image->sizeT() - 1);
        auto thumbnail = std::make_unique<ORVAGLTexture>();
        const int longest = int(ORVANetworkPrefs::self()->detailThumbSize()) * thumbnailFineness;
        const QPointer<ORVAConnectorDetail> alive(this);
        const bool fetched = thumbnail->setImageFromKX(image->getInputKXField(), _slice, _timePoint, longest);
        // The kernel may have computed the image, and let events through meanwhile.
        if (!alive) {
            return;
        }
        // After a failure _stale stays clear, so the update below does not start an endless round
        // of fetches. The next change of field or slice tries again.
        _thumbnail = fetched ? std::move(thumbnail) : nullptr;
    }
    _fetching = false;
    // The network's redraw would come too late for somebody who pages through the slices.
    if (_view) {
        _view->updateView();
    }
}

// --- events ----------------------------------------------------------------------------------------------------------

bool ORVAConnectorDetail::hitThumbnail(const QPoint& position) const
{
    // Below the zoom for details the rectangle is only a point.
    const QPoint point = position - center();
    return ORVANetworkPrefs::self()->showConnectorImagePreview() && _rect.contains(point) &&
           thumbnailRect().contains(point);
}

bool ORVAConnectorDetail::handleEvent(ORVAGLNetworkView* view, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        _lastPosition = static_cast<QMouseEvent*>(event)->pos();
        return true;
    case QEvent::MouseButtonRelease:
        return true;
    case QEvent::MouseMove:
        break;
    default:
        return false;
    }
    const auto* const move = static_cast<QMouseEvent*>(event);
    if (!(move->buttons() & (Qt::LeftButton | Qt::MiddleButton))) {
        return true;
    }
    ORVAImageField* const image = asImage(_field);
    if (_thumbnail && image) {
        const int last = std::max(0, image->sizeZ() - 1);
        // One pixel is one slice: from slice 5, moving 3 pixels down leads to 8, or to 6 if the
        // image has 7 slices.
        const int slice = std::clamp(_slice + move->y() - _lastPosition.y(), 0, last);
        if (slice != _slice) {
            _slice = slice;
            // Moves that arrive during a fetch only update _slice, so the next fetch goes straight
            // to the latest one.
            _stale = true;
            view->updateView();
        }
    }
    // Advances even when the slice was clamped, so turning back at either end takes effect
    // immediately.
    _lastPosition = move->pos();
    return true;
}

#include "moc_ORVAConnectorDetail.cpp"
