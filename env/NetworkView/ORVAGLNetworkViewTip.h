#pragma once

#include <QObject>

class QPoint;

/// Shows the tool tips of a network view, its parent.
class ORVAGLNetworkViewTip : public QObject
{
    Q_OBJECT

public:
    explicit ORVAGLNetworkViewTip(QObject* parent);

    void maybeTip(const QPoint& position);
};
