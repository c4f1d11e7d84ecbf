#pragma once

#include "ORVAIDEExport.h"
#include "ORVASecureTimer.h"

#include <QFile>
#include <QList>
#include <QObject>
#include <QPointer>
#include <QString>

class ORVANetwork;

/// Keeps a copy of one changed network on disk, so that a crash costs seconds of work.
///
/// The copy of a saved network lies beside it ("name.orva.auto"); that of an unnamed one, or of one in a place that is
/// read-only or full, in the folder ".orvaAutoSave" of the user's projects. A note in that folder names each copy and
/// is locked for as long as this object lives: a note without a lock means lost work.
class ORVAIDE_EXPORT ORVAAutoSave : public QObject
{
    Q_OBJECT
public:
    struct LostDocument
    {
        QString copy;
        /// Empty for an unnamed network.
        QString networkFile;
    };

    explicit ORVAAutoSave(ORVANetwork* network);
    /// Leaves the copy on disk.
    ~ORVAAutoSave() override;

    /// The copy that belongs to a network file.
    static QString copyOf(const QString& networkFile);
    /// True when that copy holds work that the file does not.
    static bool isNewer(const QString& networkFile);
    /// Copies that nobody takes care of any more, the newest first. Removing the copy ends its listing.
    static QList<LostDocument> lostDocuments();

    /// The network has changed: a copy follows within seconds.
    void schedule();
    bool isScheduled() const { return _timer.isActive(); }
    /// False after a warning; the copy before stays then.
    bool saveNow();
    /// Where the newest copy lies; empty when there is none.
    QString copy() const { return _copy; }
    /// Removes the copy.
    void discard();

private:
    QString networkFile() const;
    bool writeNote(const QString& copy);
    bool saveCopy(const QString& copy, bool needsNote);

    QPointer<ORVANetwork> _network;
    ORVASecureTimer _timer;
    /// Path of the note and of a copy beside it, without their extensions.
    QString _stem;
    QFile _note;
    QString _copy;
    bool _hasWarned = false;
};
