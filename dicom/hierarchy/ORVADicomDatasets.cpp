#include "ORVADicomDatasets.h"

#include <QFileInfo>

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
        const QByteArray bytes = QFile::encodeName(path);
        const FileIdentity identity(bytes.toStdString());
        if (!identity.isFile()) {
            continue;
        }
        File file = known.value(path);
        if (file.identity != identity) {
            file = {identity, new DicomTagList(bytes.constData(), 0, nullptr)};
            // The DICOMDIR of a disc lists images, and is none.
            const int offsetOfFirstDirectoryRecord = 0x00041200;
            if (file.dataset->getNumTags() == 0 || file.dataset->byKey(offsetOfFirstDirectoryRecord)) {
                file.dataset = nullptr;
            }
        }
        if (file.dataset) {
            append(file.dataset);
        }
        _files.insert(path, file);
    }
}
