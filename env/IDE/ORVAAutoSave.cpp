#include "ORVAAutoSave.h"

#include "ORVABasics.h"
#include "ORVACoreServices.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ORVANetworkWindow.h"
#include "ORVAPrefs.h"

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QSet>
#include <QUuid>
#include <sys/file.h>
#include <utility>

namespace {

constexpr int autoSaveDelay = 3000; // ms from the first change to its copy
const QString noteExtension = QStringLiteral(".note");

QString autoSaveFolder()
{
    const QString projects = orvaPrefs->variable(QStringLiteral("UserProjectsPath"));
    return (projects.isEmpty() ? orvaGetHomeDirPath() : projects) + QStringLiteral("/.orvaAutoSave");
}

/// The system drops the lock when the file is closed, however its process ends.
bool lockNote(const QFile& note)
{
    return flock(note.handle(), LOCK_EX | LOCK_NB) == 0;
}

bool holdsNewerWork(const QString& copy, const QString& networkFile)
{
    const QFileInfo copyInfo(copy);
    const QFileInfo fileInfo(networkFile);
    return copyInfo.exists() && (!fileInfo.exists() || copyInfo.lastModified() > fileInfo.lastModified());
}

} // namespace

ORVAAutoSave::ORVAAutoSave(ORVANetwork* network)
    : _network(network), _stem(autoSaveFolder() + QLatin1Char('/') + QUuid::createUuid().toString(QUuid::Id128)),
      _note(_stem + noteExtension)
{
    _timer.setSingleShot(true);
    _timer.setInterval(autoSaveDelay);
    connect(&_timer, &QTimer::timeout, this, &ORVAAutoSave::saveNow);
}

ORVAAutoSave::~ORVAAutoSave() = default;

QString ORVAAutoSave::copyOf(const QString& networkFile)
{
    return networkFile + QStringLiteral(".auto");
}

bool ORVAAutoSave::isNewer(const QString& networkFile)
{
    return holdsNewerWork(copyOf(networkFile), networkFile);
}

QList<ORVAAutoSave::LostDocument> ORVAAutoSave::lostDocuments()
{
    QList<LostDocument> result;
    QSet<QString> listed;
    const QFileInfoList notes =
        QDir(autoSaveFolder()).entryInfoList({QLatin1Char('*') + noteExtension}, QDir::Files, QDir::Time);
    for (const QFileInfo& info : notes) {
        QFile note(info.absoluteFilePath());
        // An empty one is about to be locked by its writer.
        if (info.size() == 0 || !note.open(QIODevice::ReadOnly) || !lockNote(note)) {
            continue;
        }
        const QList<QByteArray> paths = note.readAll().split('\0');
        const LostDocument lost{QString::fromUtf8(paths.value(0)), QString::fromUtf8(paths.value(1))};
        if (listed.contains(lost.copy) || !holdsNewerWork(lost.copy, lost.networkFile)) {
            note.remove();
            continue;
        }
        listed += lost.copy;
        result += lost;
    }
    return result;
}

void ORVAAutoSave::schedule()
{
    if (!_timer.isActive()) {
        _timer.start();
    }
}

/// What must not replace its file comes back unnamed.
QString ORVAAutoSave::networkFile() const
{
    return ORVANetworkWindow::mayReplaceItsFile(*_network) ? _network->filename() : QString();
}

bool ORVAAutoSave::writeNote(const QString& copy)
{
    if (!_note.isOpen()) {
        QDir().mkpath(QFileInfo(_note).absolutePath());
        if (!_note.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) {
            return false;
        }
        lockNote(_note);
    }
    const QByteArray text = copy.toUtf8() + '\0' + networkFile().toUtf8() + '\0';
    return _note.seek(0) && _note.write(text) == text.size();
}

bool ORVAAutoSave::saveCopy(const QString& copy, bool needsNote)
{
    // The note comes first, so that the next start finds every copy.
    if ((!writeNote(copy) && needsNote) || !ORVAFile::removeLink(copy) || !_network->saveToFile(copy)) {
        return false;
    }
    if (!_copy.isEmpty() && _copy != copy) {
        QFile::remove(_copy);
    }
    _copy = copy;
    return true;
}

bool ORVAAutoSave::saveNow()
{
    _timer.stop();
    if (!_network) {
        return false;
    }
    // A copy beside its file does without a note, if it must: it is offered when that file is opened.
    const QString file = networkFile();
    const QString elsewhere = copyOf(_stem + QStringLiteral(".orva"));
    if ((!file.isEmpty() && saveCopy(copyOf(file), false)) || saveCopy(elsewhere, true)) {
        _hasWarned = false;
        return true;
    }
    const QString reason = _note.error() == QFile::NoError ? _network->saveError() : _note.errorString();
    if (!_copy.isEmpty()) {
        writeNote(_copy);
    }
    const QString text = tr("The network could not be auto-saved to %1: %2").arg(elsewhere, reason);
    ORVACoreServices::IDE()->showStatusMessage(text);
    if (!std::exchange(_hasWarned, true)) {
        orvaWarning("ORVAAutoSave").escaped(text);
    }
    return false;
}

void ORVAAutoSave::discard()
{
    _timer.stop();
    if (!_copy.isEmpty()) {
        QFile::remove(std::exchange(_copy, QString()));
    }
    if (_note.isOpen()) {
        _note.remove();
    }
}

#include "moc_ORVAAutoSave.cpp"
