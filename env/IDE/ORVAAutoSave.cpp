#include "ORVAAutoSave.h"

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"

#include <QDir>
#include <QFileInfo>
#include <QUuid>
#include <sys/file.h>
#include <unistd.h>
#include <utility>

namespace {

const QString noteExtension = QStringLiteral(".note");
constexpr int retryDelay = 20000; // ms

QString autoSaveFolder()
{
    const QString projects = orvaPrefs->variable(QStringLiteral("UserProjectsPath"));
    const QString folder = (projects.isEmpty() ? orvaGetHomeDirPath() : projects) + QStringLiteral("/.orvaAutoSave");
    // People may share the folder of their projects, but not what one of them hasn't saved. Some network drives show
    // everything as root's.
    const QFileInfo info(folder);
    const bool isOthers = info.exists() && info.ownerId() != 0 && info.ownerId() != geteuid();
    return isOthers ? folder + QString::number(geteuid()) : folder;
}

/// The system drops the lock when the file is closed, however its process ends.
bool lockNote(const QFile& note)
{
    return flock(note.handle(), LOCK_EX | LOCK_NB) == 0;
}

} // namespace

bool ORVAAutoSave::LostDocument::hasFileChanged() const
{
    return !networkFile.isEmpty() && ORVAFile::modificationTime(networkFile).value_or(fileTime) != fileTime;
}

ORVAAutoSave::ORVAAutoSave(ORVANetwork* network) : _network(network)
{
    _retry.setSingleShot(true);
    QObject::connect(&_retry, &QTimer::timeout, &_retry, [this] { save(); });
}

QList<ORVAAutoSave::LostDocument> ORVAAutoSave::lostDocuments()
{
    QList<LostDocument> result;
    const QFileInfoList notes =
        QDir(autoSaveFolder()).entryInfoList({QLatin1Char('*') + noteExtension}, QDir::Files, QDir::Time);
    for (const QFileInfo& info : notes) {
        const auto note = std::make_shared<QFile>(info.absoluteFilePath());
        // On an NFS drive only a writer gets the lock. One's own work is offered also while the disk can only be read.
        const bool isOpen = note->open(QIODevice::ReadWrite | QIODevice::ExistingOnly) ||
                            (info.ownerId() == geteuid() && note->open(QIODevice::ReadOnly));
        // An empty one is about to be locked by its writer.
        if (info.size() == 0 || !isOpen || !lockNote(*note)) {
            continue;
        }
        const QList<QByteArray> parts = note->readAll().split('\0');
        LostDocument lost;
        lost.note = note;
        lost.copy = QString::fromUtf8(parts.value(0));
        lost.networkFile = QString::fromUtf8(parts.value(1));
        // Older versions noted no time: the copy was taken from what had been saved before it.
        lost.fileTime = parts.size() > 3 ? parts[2].toLongLong()
                                         : qMin(
                                               ORVAFile::modificationTime(lost.networkFile).value_or(0),
                                               ORVAFile::modificationTime(lost.copy).value_or(0));
        if (QFile::exists(lost.copy)) {
            result += lost;
        } else {
            note->remove();
        }
    }
    return result;
}

bool ORVAAutoSave::writeNote()
{
    if (!_note.isOpen()) {
        // Only now, since the folder may have become somebody else's while nothing was changed here.
        const QString folder = autoSaveFolder();
        const QString stem = folder + QLatin1Char('/') + QUuid::createUuid().toString(QUuid::Id128);
        _copy = stem + QStringLiteral(".orva.auto");
        _note.setFileName(stem + noteExtension);
        QDir().mkpath(folder);
        if (!_note.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) {
            return false;
        }
        lockNote(_note);
    }
    // The part that could be read of a damaged file must not replace it, so it comes back unnamed.
    const QString file = _network->isFragment() ? QString() : _network->filename();
    const QByteArray time = QByteArray::number(_network->fileTime().value_or(0));
    const QByteArray text = _copy.toUtf8() + '\0' + file.toUtf8() + '\0' + time + '\0';
    // Over the former one, which a full disk leaves as it is.
    return _note.seek(0) && _note.write(text) == text.size() && _note.resize(text.size());
}

bool ORVAAutoSave::save()
{
    _retry.stop();
    if (!_network) {
        return false;
    }
    // The note comes first, so that the next start finds every copy.
    if (writeNote() && _network->saveToFile(_copy)) {
        _hasWarned = false;
        return true;
    }
    const QString reason = _note.error() == QFile::NoError ? _network->saveError() : _note.errorString();
    const QString text = tr("The network could not be auto-saved to %1: %2").arg(_copy, reason);
    ORVACoreServices::IDE()->showStatusMessage(text);
    if (!std::exchange(_hasWarned, true)) {
        orvaWarning("ORVAAutoSave").escaped(text);
    }
    _retry.start(retryDelay);
    return false;
}

void ORVAAutoSave::discard()
{
    _retry.stop();
    if (_note.isOpen()) {
        QFile::remove(_copy);
        _note.remove();
    }
}
