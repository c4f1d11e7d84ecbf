#pragma once

#include "ORVAGUICoreExport.h"

#include <QByteArray>
#include <QString>

class QImage;

/// A movie that is being written: one video stream whose frames all have the size of the first one.
///
/// Each is used by one thread at a time. Once writing has failed, only closeAvi() works on it.
struct ORVAAviFile;

/// Results, with the numbers that callers know from other systems.
enum ORVAAviResult : quint32 {
    AVIERR_OK = 0,
    AVIERR_BADPARAM = 0x8004406A,
    AVIERR_BADHANDLE = 0x8004406C,
    AVIERR_FILEWRITE = 0x8004406E,
    AVIERR_COMPRESSOR = 0x80044070,
    AVIERR_NOCOMPRESSOR = 0x80044071,
    AVIERR_ERROR = 0x800440C7
};

struct ORVAAviCompression
{
    /// "MJPG" for Motion JPEG, "DIB " for uncompressed frames.
    QByteArray codec = "DIB ";
    /// Of Motion JPEG, from 1 to 100.
    int quality = 90;
};

/// One frame lasts framePeriod milliseconds. Null when the file can't be opened.
ORVAGUICORE_EXPORT ORVAAviFile* createAvi(const QString& fileName, int framePeriod);
/// Once, before the first frame. Without it, frames are not compressed.
ORVAGUICORE_EXPORT ORVAAviResult
setAviVideoCompression(ORVAAviFile* avi, const QImage& firstFrame, const ORVAAviCompression& compression);
ORVAGUICORE_EXPORT ORVAAviResult addAviFrame(ORVAAviFile* avi, const QImage& frame);
/// Completes the file and frees the handle, whatever the result. When writing has failed, `reason` gets the system's
/// words for it.
ORVAGUICORE_EXPORT ORVAAviResult closeAvi(ORVAAviFile* avi, QString* reason = nullptr);
