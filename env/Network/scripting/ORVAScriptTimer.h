#pragma once

#include "ORVANetworkExport.h"

#include <QList>
#include <QObject>
#include <QPointer>
#include <QVariant>

class ORVAModule;

/// Calls a script function of a module after a delay, once or again and again. It is a child of the module.
///
/// A call that is still to come outlives the window in which it was asked for; an interval does not.
class ORVANETWORK_EXPORT ORVAScriptTimer : public QObject
{
    Q_OBJECT

public:
    ORVAScriptTimer(
        QObject* parent, double seconds, bool repeat, ORVAModule* module, int windowId, const QString& function,
        const QList<QVariant>& arguments);
    ~ORVAScriptTimer() override;

    /// A timer rests that would fire while its module is removed. The delay begins anew afterwards.
    void resume();

public slots:
    /// Stops the timer; the object goes once control is back in the event loop.
    void kill();
    void trigger();
    int id() const { return _number; }

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    QPointer<ORVAModule> _module;
    int _windowId;
    int _number;
    const int _interval;
    int _timerId = 0;
    bool _isPaused = false;
    QString _function;
    QList<QVariant> _arguments;
    bool _repeat;
};
