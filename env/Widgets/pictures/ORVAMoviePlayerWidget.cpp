/*
 * Plays a movie's frames by the clock, not by counting timer ticks. The present time is _position,
 * plus the time on _clock while _frameTimer runs; the timer's being active is the playing state
 * itself. Play, pause, stop, step and the slider go through setPosition, which restarts the clock
 * and has showState update picture and controls. While playing, advance calls for that again when
 * the time has reached another frame, so late ticks skip frames.
 */
#include "ORVAMoviePlayerWidget.h"

#include "ORVAAviReader.h"
#include "ORVAImageView.h"
#include "ORVAMessage.h"

#include <QAction>
#include <QHBoxLayout>
#include <QLabel>
#include <QSlider>
#include <QStyle>
#include <QToolButton>

#include <cmath>

namespace {

QString minutesAndSeconds(double time)
{
    const auto seconds = qint64(time);
    return QStringLiteral("%1:%2").arg(seconds / 60).arg(seconds % 60, 2, 10, QLatin1Char('0'));
}

} // namespace

ORVAMoviePlayerWidget::ORVAMoviePlayerWidget(QWidget* parent)
    : QWidget(parent), _picture(new ORVAImageView(this)), _controls(new QWidget(this)),
      _slider(new QSlider(Qt::Horizontal, _controls)), _time(new QLabel(_controls)), _playOrPause(new QAction(this)),
      _stop(new QAction(style()->standardIcon(QStyle::SP_MediaStop), tr("Stop"), this))
{
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    setEnableContextMenu(true);
    _picture->setSizeHint({320, 240});
    _picture->setPalette(QPalette(Qt::black));
    _picture->setAutoFillBackground(true);

    auto* const row = new QHBoxLayout(_controls);
    row->setContentsMargins(2, 2, 4, 2);
    for (QAction* action : {_playOrPause, _stop}) {
        addAction(action);
        auto* const button = new QToolButton(_controls);
        button->setAutoRaise(true);
        button->setDefaultAction(action);
        row->addWidget(button);
    }
    row->addWidget(_slider);
    row->addWidget(_time);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    column->addWidget(_picture, 1);
    column->addWidget(_controls);

    _frameTimer.setTimerType(Qt::PreciseTimer);
    connect(&_frameTimer, &QTimer::timeout, this, &ORVAMoviePlayerWidget::advance);
    connect(_playOrPause, &QAction::triggered, this, [this] { isPlaying() ? pause() : play(); });
    connect(_stop, &QAction::triggered, this, &ORVAMoviePlayerWidget::stop);
    // Comes from the user alone, since showState blocks the slider's signals. Without a movie the
    // slider is disabled, which keeps _movie from being null here.
    connect(_slider, &QSlider::valueChanged, this, [this](int frame) { setPosition(frame * _movie->framePeriod()); });
    showState();
}

ORVAMoviePlayerWidget::~ORVAMoviePlayerWidget() = default;

void ORVAMoviePlayerWidget::setFilename(const QString& filename)
{
    _frameTimer.stop();
    _movie = filename.isEmpty() ? nullptr : std::make_unique<ORVAAviReader>(filename);
    if (_movie && !_movie->problem().isEmpty()) {
        orvaError("ORVAMoviePlayerWidget").escaped(tr("could not play %1: %2").arg(filename, _movie->problem()));
        _movie.reset();
    }
    _picture->setImage({});
    // Matches no frame, so that setPosition loads frame 0 even if the movie before also stood
    // there.
    _shownFrame = -1;
    setPosition(0);
    if (_autoStart) {
        play();
    }
}

void ORVAMoviePlayerWidget::setShowControls(bool flag)
{
    _controls->setVisible(flag);
}

void ORVAMoviePlayerWidget::setEnableContextMenu(bool flag)
{
    setContextMenuPolicy(flag ? Qt::ActionsContextMenu : Qt::NoContextMenu);
}

// --- time ------------------------------------------------------------------------------------------------------------

double ORVAMoviePlayerWidget::duration() const
{
    return _movie ? _movie->frameCount() * _movie->framePeriod() : 0;
}

double ORVAMoviePlayerWidget::currentPosition() const
{
    if (!isPlaying()) {
        return _position;
    }
    const double time = _position + double(_clock.nsecsElapsed()) / 1e9;
    // Past the end, 12 s in a movie of 5 s is 2 s when looping and 5 s otherwise.
    return _loop ? std::fmod(time, duration()) : qMin(time, duration());
}

void ORVAMoviePlayerWidget::setPosition(double time)
{
    _position = time > 0 ? qMin(time, duration()) : 0;
    _clock.start();
    showState();
}

void ORVAMoviePlayerWidget::setLoop(bool flag)
{
    // Fixes the time under the old mode first: 12 s run in a looped movie of 5 s is kept as 2 s,
    // where the new mode would make it the end.
    setPosition(currentPosition());
    _loop = flag;
}

// The timer starts before setPosition, as showState tells from it that the button must now read
// Pause. At 25 frames a second the period of 0.04 s gives a tick every 20 ms; the bounds keep it
// between 4 and 100 ms.
void ORVAMoviePlayerWidget::play()
{
    if (!_movie || isPlaying()) {
        return;
    }
    // Twice a frame, so that none is missed for the timer's jitter.
    _frameTimer.start(int(qBound(4.0, _movie->framePeriod() * 500, 100.0)));
    setPosition(_position < duration() ? _position : 0);
}

void ORVAMoviePlayerWidget::pause()
{
    // Read while the timer still runs; afterwards currentPosition would give the time that was
    // last set.
    const double time = currentPosition();
    _frameTimer.stop();
    setPosition(time);
}

void ORVAMoviePlayerWidget::stop()
{
    _frameTimer.stop();
    setPosition(0);
}

// Counts from the frame on show, not from the time, so that a step lands on a frame's beginning.
// setPosition and frameAt keep steps past either end on the first or last frame.
void ORVAMoviePlayerWidget::step(int frames)
{
    if (_movie) {
        _frameTimer.stop();
        setPosition((_shownFrame + frames) * _movie->framePeriod());
    }
}

void ORVAMoviePlayerWidget::advance()
{
    if (currentPosition() >= duration()) {
        pause();
    } else if (frameAt(currentPosition()) != _shownFrame) {
        showState();
    }
}

// The last frame also answers for the end itself: with 10 frames of 0.1 s, 1.0 s gives 10, cut to
// 9.
int ORVAMoviePlayerWidget::frameAt(double time) const
{
    // A frame's own beginning must not be rounded into the frame before.
    return qMin(int(time / _movie->framePeriod() + 1e-6), _movie->frameCount() - 1);
}

void ORVAMoviePlayerWidget::showState()
{
    const double time = currentPosition();
    if (_movie && frameAt(time) != _shownFrame) {
        // Noted even when the frame can't be read, or advance would ask for it again at each tick.
        _shownFrame = frameAt(time);
        // A frame that is empty or broken leaves the one before.
        if (const QImage frame = _movie->frame(_shownFrame); !frame.isNull()) {
            _picture->setImage(frame);
        }
    }
    const QString command = isPlaying() ? tr("Pause") : tr("Play");
    if (command != _playOrPause->text()) {
        _playOrPause->setText(command);
        _playOrPause->setIcon(style()->standardIcon(isPlaying() ? QStyle::SP_MediaPause : QStyle::SP_MediaPlay));
    }
    _playOrPause->setEnabled(bool(_movie));
    _stop->setEnabled(bool(_movie));
    _slider->setEnabled(bool(_movie));
    _time->setText(minutesAndSeconds(time) + QStringLiteral(" / ") + minutesAndSeconds(duration()));
    // Otherwise setValue would come back through setPosition and put the running time back to the
    // frame's beginning.
    const QSignalBlocker blocker(_slider);
    _slider->setRange(0, _movie ? _movie->frameCount() - 1 : 0);
    if (!_slider->isSliderDown()) {
        _slider->setValue(_shownFrame);
    }
}

#include "moc_ORVAMoviePlayerWidget.cpp"
