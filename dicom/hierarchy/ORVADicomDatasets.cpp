#include "ORVADicomDatasets.h"

#include <QFileInfo>

#include <sys/stat.h>

void ORVADicomDatasets::setFiles(const QStringList& files, const Progress& progress)
{
    const QHash<QString, File> known = _files;
    clear();
    addFiles(files, known, progress);
}

void ORVADicomDatasets::clear()
{
    _datasets.clear();
    _files.clear();
}

void ORVADicomDatasets::addFiles(const QStringList& files, const QHash<QString, File>& known, const Progress& progress)
{
    int done = 0;
    for (const QString& name : files) {
        if (progress && !progress(done++)) {
            return;
        }
        const QString path = name.startsWith(QLatin1Char('/')) ? name : QFileInfo(name).absoluteFilePath();
        const QByteArray bytes = path.toUtf8();
        struct stat status;
        if (stat(bytes.constData(), &status) != 0 || !S_ISREG(status.st_mode)) {
            continue;
        }
        // A copy keeps size and time of its source, and slices of two series may well have the same.
        const Stamp stamp = {status.st_size,        status.st_mtim.tv_sec,  status.st_mtim.tv_nsec,
                             status.st_ctim.tv_sec, status.st_ctim.tv_nsec, qint64(status.st_ino)};
        File file = known.value(path);
        if (file.stamp != stamp) {
            file = {stamp, new DicomTagList(bytes.constData(), 0, nullptr)};
            if (file.dataset->getNumTags() == 0) {
                file.dataset = nullptr;
            }
        }
        if (file.dataset) {
            append(file.dataset);
        }
        _files.insert(path, file);
    }
}
