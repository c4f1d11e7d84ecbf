#include "ORVAAutoSave.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVANetwork.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"
#include "ORVAUndoManager.h"

#include <csignal>
#include <QCoreApplication>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSaveFile>
#include <QTextStream>

namespace {

constexpr int delay = 10000; // ms from the first change to its copy

QString unnamedFolder()
{
    QString projects = orvaPrefs->variable(QStringLiteral("UserProjectsPath"));
    if (projects.isEmpty()) {
        projects = orvaGetHomeDirPath();
    }
    return projects + QStringLiteral("/.orvaAutoSave");
}

bool isRunning(qint64 process)
{
    return process > 0 && kill(static_cast<pid_t>(process), 0) == 0;
}

} // namespace

ORVAAutoSave::ORVAAutoSave(ORVANetwork* network) : QObject(network), _network(network)
{
    static int lastNumber = 0;
    _number = ++lastNumber;
    _timer.setSingleShot(true);
    _timer.setInterval(delay);
    connect(&_timer, &QTimer::timeout, this, &ORVAAutoSave::saveNow);
    if (ORVAUndoManager* undo = network->undoManager()) {
        connect(undo, &ORVAUndoManager::undoRedoChanged, this, &ORVAAutoSave::networkChanged);
        connect(undo, &ORVAUndoManager::flagHasChanged, this, &ORVAAutoSave::networkChanged);
    }
    connect(network, &ORVANetwork::needsRedraw, this, &ORVAAutoSave::networkChanged);
}

ORVAAutoSave::~ORVAAutoSave() = default;

QString ORVAAutoSave::copyOf(const QString& networkFile)
{
    return networkFile + QStringLiteral(".auto");
}

bool ORVAAutoSave::isNewer(const QString& networkFile)
{
    const QFileInfo copy(copyOf(networkFile));
    return copy.exists() && copy.lastModified() > QFileInfo(networkFile).lastModified();
}

QStringList ORVAAutoSave::lostDocuments()
{
    static const QRegularExpression name(QStringLiteral("^unnamed-(\\d+)-\\d+\\.orva\\.auto$"));
    QStringList result;
    const QFileInfoList files =
        QDir(unnamedFolder()).entryInfoList({QStringLiteral("*.auto")}, QDir::Files | QDir::Hidden, QDir::Time);
    for (const QFileInfo& file : files) {
        const auto match = name.match(file.fileName());
        if (match.hasMatch() && !isRunning(match.captured(1).toLongLong())) {
            result += file.absoluteFilePath();
        }
    }
    return result;
}

void ORVAAutoSave::networkChanged()
{
    const ORVAUndoManager* const undo = _network->undoManager();
    if (undo && undo->hasChanged() && !undo->isAutoSaveValid() && !_timer.isActive()) {
        _timer.start();
    }
}

QString ORVAAutoSave::fileName() const
{
    if (!_network->filename().isEmpty()) {
        return copyOf(_network->filename());
    }
    return QStringLiteral("%1/unnamed-%2-%3.orva.auto")
        .arg(unnamedFolder())
        .arg(QCoreApplication::applicationPid())
        .arg(_number);
}

void ORVAAutoSave::saveNow()
{
    const QString name = fileName();
    QDir().mkpath(QFileInfo(name).absolutePath());
    QSaveFile file(name);
    bool isWritten = file.open(QIODevice::WriteOnly);
    if (isWritten) {
        QTextStream stream(&file);
        _network->storeToTree()->writeToTextStream(ORVATree::Utf8, stream, true);
        stream.flush();
        isWritten = stream.status() == QTextStream::Ok && file.commit();
    }
    if (!isWritten) {
        (orvaWarning("ORVAAutoSave") << "The network could not be auto-saved to ").escaped(name);
        return;
    }
    if (_written != name) {
        discard();
        _written = name;
    }
    if (ORVAUndoManager* undo = _network->undoManager()) {
        undo->setAutoSaved();
    }
}

void ORVAAutoSave::discard()
{
    _timer.stop();
    if (!_written.isEmpty()) {
        QFile::remove(_written);
        _written.clear();
    }
}

#include "moc_ORVAAutoSave.cpp"
