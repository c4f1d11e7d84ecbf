#include "ORVAMoviePlayerControl.h"

ORVAMoviePlayerControl::ORVAMoviePlayerControl()
{
    _expandX = true;
    _expandY = true;
}

void ORVAMoviePlayerControl::setup(QWidget* parent)
{
    _player = new ORVAMoviePlayerWidget(parent);
    _widget = _player;

    ORVATree* const autoStart = findLocal(QStringLiteral("autoStart"));
    ORVATree* const showControls = findLocal(QStringLiteral("showControls"));
    ORVATree* const contextMenu = findLocal(QStringLiteral("enableContextMenu"));
    setAutoStart(autoStart && autoStart->floatValue() != 0);
    setShowControls(!showControls || showControls->boolValue());
    setEnableContextMenu(!contextMenu || contextMenu->boolValue());
    if (ORVATree* filename = findLocal(QStringLiteral("filename"))) {
        setFilename(filename->getValue());
    }
}

#include "moc_ORVAMoviePlayerControl.cpp"
