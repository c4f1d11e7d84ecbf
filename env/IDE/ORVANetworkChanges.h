#pragma once

#include "ORVAIDEExport.h"
#include "ORVASecureTimer.h"

#include <QObject>
#include <QPointer>

class ORVANetwork;

/// Knows whether saving a network would write something else than its file holds, because somebody has worked here.
///
/// The measure is what would have been written at the first click or key after loading: what modules compute before is
/// no work. After saving it is what was saved. Nothing is watched; the network is asked again and again, and the rarer,
/// the longer its answer takes.
class ORVAIDE_EXPORT ORVANetworkChanges : public QObject
{
    Q_OBJECT
public:
    explicit ORVANetworkChanges(ORVANetwork* network);

    /// Asks the network.
    bool hasChanged();
    /// What it answered last.
    bool hadChanged() const { return _text != _measure; }
    void setLoaded();
    void setSaved();
    /// For what no file holds: it stays changed until it is saved.
    void setUnsaved();
    /// What a module's new definition changes is nobody's work here.
    void reloadBegins();

signals:
    /// The network would be written differently than before.
    void changed();

private:
    void workBegins();
    void askWithin(int milliseconds);

    QPointer<ORVANetwork> _network;
    /// Checksums of what would be written. What changes while nobody works is added to both.
    quint64 _measure = 0;
    quint64 _text = 0;
    /// False from loading until somebody works here, and for a moment when modules are reloaded.
    bool _isMeasured = false;
    ORVASecureTimer _timer;
    int _duration = 0; // ms that the last answer took, with what followed from it
};
