#pragma once

#include "ORVAControlsExport.h"
#include "ORVAMoviePlayerWidget.h"
#include "ORVASimpleWidgetControl.h"

/// The tag "MoviePlayer". Its slots are those of ORVAMoviePlayerWidget; times are in seconds.
class ORVACONTROLS_EXPORT ORVAMoviePlayerControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVAMoviePlayerControl();
    void setup(QWidget* parent) override;

public slots:
    void setFilename(const QString& filename) { _player->setFilename(filename); }
    void play() { _player->play(); }
    void stop() { _player->stop(); }
    void pause() { _player->pause(); }
    void setPosition(double time) { _player->setPosition(time); }
    double currentPosition() { return _player->currentPosition(); }
    double duration() { return _player->duration(); }
    void setLoop(bool flag) { _player->setLoop(flag); }
    void setAutoStart(bool flag) { _player->setAutoStart(flag); }
    void setShowControls(bool flag) { _player->setShowControls(flag); }
    void setEnableContextMenu(bool flag) { _player->setEnableContextMenu(flag); }
    void next() { _player->next(); }
    void previous() { _player->previous(); }

private:
    ORVAMoviePlayerWidget* _player = nullptr;
};
