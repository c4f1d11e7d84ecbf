#pragma once

#include "ORVAIDEExport.h"

#include "ORVASecureTimer.h"

#include <QHash>
#include <QObject>
#include <QPoint>
#include <QPointer>

#include <cstdint>
#include <unordered_map>
#include <vector>

class ORVAField;
class ORVAFieldOwner;
class ORVAModule;
class ORVANetwork;

/// Knows whether a network differs from its file.
///
/// The undo manager knows that of the steps it records. Values typed into panels and boxes moved in the view are no
/// such steps, yet they are work that must not be lost without a question. So is what scripts, scene nodes and modules
/// write into stored fields when the user works in a panel or viewer: there the values before and after are compared.
class ORVAIDE_EXPORT ORVANetworkChanges : public QObject
{
    Q_OBJECT
public:
    ORVANetworkChanges(ORVANetwork* network, QWidget* view);
    ~ORVANetworkChanges() override;

    bool hasChanged();
    /// A change that no undoing takes back.
    void setChanged();
    /// After loading and saving.
    void clear();

signals:
    /// After each change, and when there is none left.
    void changed();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private slots:
    void fieldChanged(ORVAField* field);
    void panelUsed(ORVAModule* module);

private:
    /// A module's stored values.
    struct Values
    {
        uint64_t changeId = 0; ///< of the scene node, 0 for none
        std::vector<QString> texts;
    };

    bool holds(ORVAFieldOwner* module) const;
    void compareValues();
    /// Remembers the stored values, and tells whether one differs from what it was.
    bool updateValues();
    static Values valuesOf(ORVAModule* module, const Values& before);
    void notePlaces();
    bool haveModulesMoved() const;

    QPointer<ORVANetwork> _network;
    bool _hasUnrecordedChange = false;
    /// Where the modules lay when a button or key went down.
    QHash<const ORVAModule*, QPoint> _places;
    /// Before the user began to work in a panel.
    std::unordered_map<const ORVAModule*, Values> _values;
    /// Runs until the consequences of the last click or key are there.
    ORVASecureTimer _settling;
};
