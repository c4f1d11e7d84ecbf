#pragma once

#include "ORVAWidgetsExport.h"

#include <QElapsedTimer>
#include <QTimer>
#include <QWidget>

#include <memory>

class ORVAAviReader;
class ORVAImageView;
class QAction;
class QLabel;
class QSlider;

/// Plays the kinds of movie that Orvane records: AVI files with Motion JPEG or uncompressed frames, without sound.
///
/// Times are in seconds. A slow machine leaves frames out and keeps the time.
class ORVAWIDGETS_EXPORT ORVAMoviePlayerWidget : public QWidget
{
    Q_OBJECT
public:
    explicit ORVAMoviePlayerWidget(QWidget* parent);
    ~ORVAMoviePlayerWidget() override;

public slots:
    /// Shows the first frame. A file that can't be played is reported and leaves the player empty, as an empty name
    /// does.
    void setFilename(const QString& filename);
    /// From the beginning when the movie stands at its end.
    void play();
    /// Goes back to the beginning.
    void stop();
    void pause();
    void setPosition(double time);
    double currentPosition() const;
    double duration() const;
    void setLoop(bool flag);
    /// Movies that are set from now on play by themselves.
    void setAutoStart(bool flag) { _autoStart = flag; }
    void setShowControls(bool flag);
    void setEnableContextMenu(bool flag);
    /// Both pause one frame further.
    void next() { step(1); }
    void previous() { step(-1); }

private:
    bool isPlaying() const { return _frameTimer.isActive(); }
    int frameAt(double time) const;
    void step(int frames);
    void advance();
    /// Brings picture and controls up to the present position.
    void showState();

    std::unique_ptr<ORVAAviReader> _movie;
    ORVAImageView* _picture;
    QWidget* _controls;
    QSlider* _slider;
    QLabel* _time;
    QAction* _playOrPause;
    QAction* _stop;
    QTimer _frameTimer;
    /// While the movie plays, the clock's time is added to the position.
    QElapsedTimer _clock;
    double _position = 0;
    int _shownFrame = -1;
    bool _loop = false;
    bool _autoStart = false;
};
