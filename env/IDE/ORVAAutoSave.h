#pragma once

#include "ORVAIDEExport.h"
#include "ORVASecureTimer.h"

#include <memory>
#include <QCoreApplication>
#include <QFile>
#include <QList>
#include <QPointer>
#include <QString>

class ORVANetwork;

/// Keeps a copy of one changed network on disk, so that a crash costs seconds of work.
///
/// Each open network has a copy of its own in the folder ".orvaAutoSave" of the user's projects. A note beside the copy
/// names the network's file and is locked for as long as this object lives: a note without a lock means lost work.
class ORVAIDE_EXPORT ORVAAutoSave
{
    Q_DECLARE_TR_FUNCTIONS(ORVAAutoSave)
public:
    struct ORVAIDE_EXPORT LostDocument
    {
        QString copy;
        /// Empty for an unnamed network.
        QString networkFile;
        /// When that file was written, as the lost network knew it.
        qint64 fileTime = 0;
        /// Locked, so that no other program offers the same work meanwhile.
        std::shared_ptr<QFile> note;

        bool hasFileChanged() const;
    };

    explicit ORVAAutoSave(ORVANetwork* network);

    /// Copies that nobody takes care of any more, the newest first. Removing the copy ends its listing.
    static QList<LostDocument> lostDocuments();

    /// False after a warning; the copy before stays then, and it tries again later.
    bool save();
    /// Removes the copy.
    void discard();

private:
    bool writeNote();

    QPointer<ORVANetwork> _network;
    QString _copy;
    QFile _note;
    bool _hasWarned = false;
    /// The disk may have room again.
    ORVASecureTimer _retry;
};
