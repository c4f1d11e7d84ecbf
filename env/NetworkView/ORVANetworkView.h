#pragma once

#include "ORVANetworkViewExport.h"

#include <QWidget>

class ORVAGLNetworkView;
class ORVANetwork;
class QScrollBar;

/// A network with scroll bars: what network windows and panels embed.
class ORVANETWORKVIEW_EXPORT ORVANetworkView : public QWidget
{
    Q_OBJECT

public:
    explicit ORVANetworkView(QWidget* parent);
    ~ORVANetworkView() override;

public slots:
    /// The view doesn't own the network.
    void setNetwork(ORVANetwork* network);
    ORVANetwork* network();
    ORVAGLNetworkView* glView();
    void showAll();
    void updateScrollBars();
    void updateViewFromScrollBars();

private:
    bool updateScrollBar(QScrollBar* bar, int first, int end, float origin, float visible);

    ORVAGLNetworkView* _glView;
    QScrollBar* _verticalBar;
    QScrollBar* _horizontalBar;
    /// The bars are following the view, not moving it.
    bool _updating = false;
    bool _verticalActive = false;
    bool _horizontalActive = false;
};
