#pragma once

#include "ORVAIDEExport.h"

#include <QObject>
#include <QString>
#include <QStringList>
#include <QTimer>

class ORVANetwork;

/// Keeps a copy of one changed network on disk, so that a crash costs seconds of work.
///
/// The copy of a saved network lies beside it ("name.orva.auto"), that of an unnamed one in the user's project
/// directory. It goes when the network is saved or closed in order.
class ORVAIDE_EXPORT ORVAAutoSave : public QObject
{
    Q_OBJECT
public:
    explicit ORVAAutoSave(ORVANetwork* network);
    ~ORVAAutoSave() override;

    /// The copy that belongs to a network file.
    static QString copyOf(const QString& networkFile);
    /// True when that copy holds work that the file does not.
    static bool isNewer(const QString& networkFile);
    /// Copies of unnamed networks whose program is gone.
    static QStringList lostDocuments();
    /// Removes the copy.
    void discard();

public slots:
    void saveNow();

private:
    void networkChanged();
    QString fileName() const;

    ORVANetwork* _network;
    QTimer _timer;
    /// Where the newest copy lies; empty when there is none.
    QString _written;
    int _number;
};
