#include "ORVADicomFiles.h"

#include "DicomTagList.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"

#include <QDir>
#include <QFileInfo>
#include <QTemporaryFile>

#include <cerrno>
#include <unistd.h>

namespace ORVADicomFiles {

namespace {

/// With its dot.
QString extensionOf(const QString& path)
{
    const int dot = path.lastIndexOf(QLatin1Char('.'));
    return dot > path.lastIndexOf(QLatin1Char('/')) ? path.mid(dot) : QString();
}

QString stemOf(const QString& path)
{
    return path.chopped(extensionOf(path).size());
}

/// In every mix of cases. Asking for each is faster than listing a folder of thousands for each of its files.
QStringList tiffExtensions()
{
    QStringList all;
    for (const QString& letters : {QStringLiteral("tif"), QStringLiteral("tiff")}) {
        for (int capitals = 0; capitals < 1 << letters.size(); ++capitals) {
            QString extension = QStringLiteral(".");
            for (int i = 0; i < letters.size(); ++i) {
                extension += capitals >> i & 1 ? letters[i].toUpper() : letters[i];
            }
            all.append(extension);
        }
    }
    return all;
}

bool fail(const char* action, const QString& file, const QString& reason)
{
    orvaWarning("ORVADicomFiles")
        .escaped(QStringLiteral("DicomBrowser: %1 file %2 failed: %3").arg(QLatin1String(action), file, reason));
    return false;
}

bool removeOne(const QString& file)
{
    if (unlink(QFile::encodeName(file).constData()) == 0) {
        return true;
    }
    // Where the whole folder is missing, it may have been renamed or its disk taken out.
    const int error = errno;
    return (error == ENOENT && QFileInfo(file).dir().exists()) || fail("Deleting", file, qt_error_string(error));
}

struct Transfer
{
    QString source;
    QString target;

    bool isTargetTaken() const { return QFileInfo::exists(target) || QFileInfo(target).isSymLink(); }
    bool isInPlace() const { return QFileInfo(source).canonicalFilePath() == QFileInfo(target).canonicalFilePath(); }
    bool hasArrived() const { return QFileInfo(target).isFile() && ORVAFile::haveSameContent(source, target); }
    bool isPossible() const { return !isTargetTaken() || hasArrived(); }
};

/// The file and its companion, if any, with the first name that suits both.
std::vector<Transfer> plan(const QString& file, const QString& directory)
{
    const QString companion = companionOf(file);
    const QString wanted = stemOf(QDir(directory).filePath(QFileInfo(file).fileName()));
    for (int number = 1;; ++number) {
        const QString stem = number == 1 ? wanted : wanted + QLatin1Char('_') + QString::number(number);
        const Transfer tags{file, stem + extensionOf(file)};
        if (!tags.isPossible()) {
            continue;
        }
        const QString present = companionOf(tags.target);
        if (companion.isNull()) {
            // A stranger's TIFF file must not become its companion.
            if (present.isNull() || tags.isTargetTaken()) {
                return {tags};
            }
        } else if (const Transfer voxels{companion, present.isNull() ? stem + extensionOf(companion) : present};
                   voxels.isPossible()) {
            return {tags, voxels};
        }
    }
}

/// All or nothing.
bool copyAll(const std::vector<Transfer>& transfers)
{
    QStringList made;
    for (const Transfer& transfer : transfers) {
        if (transfer.isTargetTaken()) {
            continue;
        }
        made.append(transfer.target);
        QString reason;
        if (!ORVAFile::copyFile(transfer.source, transfer.target, &reason)) {
            for (const QString& file : qAsConst(made)) {
                QFile::remove(file);
            }
            return fail("Copying", transfer.source, reason);
        }
    }
    return true;
}

} // namespace

QString companionOf(const QString& file)
{
    static const QStringList extensions = tiffExtensions();
    const QString stem = stemOf(file);
    for (const QString& extension : extensions) {
        if (const QString path = stem + extension; path != file && QFileInfo(path).isFile()) {
            return path;
        }
    }
    return {};
}

QString pathOf(const DicomTagList& dataset)
{
    return QFile::decodeName(dataset.getFilename().c_str());
}

bool isUnchanged(const DicomTagList& dataset)
{
    const QString file = pathOf(dataset);
    return dataset.isFileUnchanged() || !QFileInfo::exists(file) ||
           fail("Using", file, QStringLiteral("it has changed since it was read"));
}

bool remove(const QString& file)
{
    const QString companion = companionOf(file);
    return removeOne(file) && (companion.isNull() || removeOne(companion));
}

bool copy(const QString& file, const QString& directory)
{
    return copyAll(plan(file, directory));
}

bool move(const QString& file, const QString& directory)
{
    const std::vector<Transfer> transfers = plan(file, directory);
    const bool wasThere = std::any_of(transfers.begin(), transfers.end(), std::mem_fn(&Transfer::isTargetTaken));
    if (!copyAll(transfers)) {
        return false;
    }
    if (std::any_of(transfers.begin(), transfers.end(), std::mem_fn(&Transfer::isInPlace))) {
        return true;
    }
    if (wasThere) {
        // Both folders may be one, by another mount or, on a drive that ignores case, by another spelling. Or a link
        // leads back.
        QTemporaryFile probe(QFileInfo(file).dir().filePath(QStringLiteral(".orvane")));
        if (!probe.open()) {
            return fail("Moving", file, probe.errorString());
        }
        const QString name = QFileInfo(probe.fileName()).fileName();
        if (std::any_of(transfers.begin(), transfers.end(), [&name](const Transfer& transfer) {
                return QFileInfo::exists(QFileInfo(transfer.target).canonicalPath() + QLatin1Char('/') + name);
            })) {
            return true;
        }
    }
    if (!std::all_of(transfers.begin(), transfers.end(), std::mem_fn(&Transfer::hasArrived))) {
        return fail("Moving", file, QStringLiteral("the copy differs from it"));
    }
    return std::all_of(
        transfers.begin(), transfers.end(), [](const Transfer& transfer) { return removeOne(transfer.source); });
}
} // namespace ORVADicomFiles
