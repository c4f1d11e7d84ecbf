#pragma once

#include "ORVANetworkViewExport.h"

#include <QElapsedTimer>
#include <QObject>
#include <QPointF>

#include <deque>
#include <memory>

class ORVAGLNetworkView;
class QTimer;

/// One timed change of a network view's zoom or origin.
class ORVANETWORKVIEW_EXPORT ORVAGLNetworkViewNavigatorOperation : public QObject
{
    Q_OBJECT

public:
    /// The speed is per millisecond: hundredths of zoom, or world units. 0 is as fast as it goes.
    ORVAGLNetworkViewNavigatorOperation(float speed, int steps);
    ~ORVAGLNetworkViewNavigatorOperation() override;

    /// Reads the view's present state and computes the duration.
    virtual void prepare() = 0;
    virtual void setView(ORVAGLNetworkView* view) { _view = view; }
    void start();

public slots:
    virtual void operationStep();

signals:
    void finished(const ORVAGLNetworkViewNavigatorOperation* operation);

protected:
    /// t runs from 0 to 1.
    virtual void moveView(float t) = 0;

    ORVAGLNetworkView* _view = nullptr;
    float _speed;
    int _steps;
    int _duration = 0;

private:
    int _interval = 0;
    int _step = 0;
    QElapsedTimer _lastStep;
    QTimer* _timer = nullptr;
};

/// Zooms around the middle of the view, with ease.
class ORVANETWORKVIEW_EXPORT ORVAGLNetworkViewNavigatorZoom : public ORVAGLNetworkViewNavigatorOperation
{
    Q_OBJECT

public:
    ORVAGLNetworkViewNavigatorZoom(float targetZoom, float speed, int steps);
    void prepare() override;

protected:
    void moveView(float t) override;

private:
    float _targetZoom;
};

/// Moves the origin in a straight line.
class ORVANETWORKVIEW_EXPORT ORVAGLNetworkViewNavigatorTranslation : public ORVAGLNetworkViewNavigatorOperation
{
    Q_OBJECT

public:
    /// The target is a world point times the zoom that will hold when the operation starts.
    ORVAGLNetworkViewNavigatorTranslation(const QPointF& target, float speed, int steps);
    void prepare() override;

protected:
    void moveView(float t) override;

private:
    QPointF _start;
    QPointF _target;
};

/// Runs a queue of such operations on one view, one after the other. Owns them.
class ORVANETWORKVIEW_EXPORT ORVAGLNetworkViewNavigator : public QObject
{
    Q_OBJECT

public:
    explicit ORVAGLNetworkViewNavigator(ORVAGLNetworkView* view);
    ~ORVAGLNetworkViewNavigator() override;

    void addZoom(float targetZoom, float speed, int steps);
    void addTranslation(const QPointF& target, float speed, int steps);
    void start();
    /// Ends the running operation where it is and drops the others.
    void stop();

public slots:
    void finishedOperation(const ORVAGLNetworkViewNavigatorOperation* operation);

private:
    ORVAGLNetworkView* _view;
    std::deque<std::unique_ptr<ORVAGLNetworkViewNavigatorOperation>> _operations;
};
