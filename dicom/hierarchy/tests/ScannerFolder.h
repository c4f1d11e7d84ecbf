#pragma once

#include <QDirIterator>
#include <QTemporaryDir>

#include <unistd.h>

/// A scratch folder with small DICOM files.
class ScannerFolder
{
public:
    QString path(const QString& name = QString()) const { return QDir::cleanPath(_folder.filePath(name)); }

    QString write(const QString& name, const QByteArray& bytes) const
    {
        QDir().mkpath(QFileInfo(path(name)).path());
        QFile file(path(name));
        if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size()) {
            qFatal("cannot write %s", qPrintable(name));
        }
        return path(name);
    }

    static QByteArray image(const QByteArray& patient, int series, int instance)
    {
        const auto element = [](quint16 group, quint16 number, const char* vr, QByteArray value) {
            value.append(value.size() % 2, ' ');
            const quint16 head[] = {group, number, quint16(vr[0] | vr[1] << 8), quint16(value.size())};
            return QByteArray(reinterpret_cast<const char*>(head), sizeof head) + value;
        };
        return element(0x08, 0x20, "DA", "20080920") + element(0x08, 0x60, "CS", "MR") +
               element(0x10, 0x10, "PN", patient) + element(0x20, 0x11, "IS", QByteArray::number(series)) +
               element(0x20, 0x13, "IS", QByteArray::number(instance));
    }

    QString addImage(const QString& name, const QByteArray& patient, int series, int instance) const
    {
        return write(name, image(patient, series, instance));
    }

    /// All files below a directory, sorted, with blanks between them.
    QString files(const QString& directory = QString()) const
    {
        QStringList names;
        for (QDirIterator all(path(directory), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
             all.hasNext();) {
            names.append(QDir(path(directory)).relativeFilePath(all.next()));
        }
        names.sort();
        return names.join(' ');
    }

    /// Runs the function while nothing can be made or removed in the directory, not even by root.
    template <class Function> void whileReadOnly(const QString& directory, Function function) const
    {
        const auto readable = QFile::Permissions(0x5555);
        QFile::setPermissions(path(), readable | QFile::WriteOwner);
        QFile::setPermissions(path(directory), readable);
        const bool wasRoot = geteuid() == 0 && seteuid(65534) == 0;
        function();
        if (wasRoot && seteuid(0) != 0) {
            qFatal("cannot become root again");
        }
        QFile::setPermissions(path(directory), readable | QFile::WriteOwner);
    }

private:
    QTemporaryDir _folder;
};
