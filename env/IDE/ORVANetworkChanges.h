#pragma once

#include "ORVAIDEExport.h"

#include <QHash>
#include <QObject>
#include <QPoint>
#include <QPointer>

class ORVAField;
class ORVAModule;
class ORVANetwork;

/// Knows whether a network differs from its file.
///
/// The undo manager knows that of the steps it records. Values typed into panels and boxes moved in the view are no
/// such steps, yet they are work that must not be lost without a question.
class ORVAIDE_EXPORT ORVANetworkChanges : public QObject
{
    Q_OBJECT
public:
    ORVANetworkChanges(ORVANetwork* network, QWidget* view);
    ~ORVANetworkChanges() override;

    bool hasChanged() const;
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

private:
    void notePlaces();
    bool haveModulesMoved() const;

    QPointer<ORVANetwork> _network;
    bool _hasUnrecordedChange = false;
    /// Where the modules lay when a button or key went down.
    QHash<const ORVAModule*, QPoint> _places;
};
