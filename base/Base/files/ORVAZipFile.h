#pragma once

#include <functional>
#include <memory>
#include <QByteArray>
#include <QDateTime>
#include <QHash>
#include <QRegExp>
#include <QString>
#include <QStringList>
#include <vector>

/// One archive, mounted over the directory it lies in. Its directory is read once, when it is opened; entries are read
/// one at a time.
class ORVAZipFile
{
public:
    struct Entry
    {
        /// As stored, with "/" between components and none at the end.
        QString name;
        /// Where minizip finds the entry again.
        quint64 directoryOffset = 0;
        quint64 number = 0;
        quint64 size = 0;
        quint64 compressedSize = 0;
        /// Local time in two-second steps, as archives keep it.
        quint32 dosDate = 0;
        bool isDirectory = false;

        QDateTime date() const;
    };

    /// Null, after a message, for a file that is no sound archive.
    static std::unique_ptr<ORVAZipFile> open(const QString& path);
    ~ORVAZipFile();

    const QString& path() const { return _path; }

    /// By the path under which the entry is mounted, clean and absolute; letter case counts only between names that
    /// differ in nothing else.
    const Entry* findEntry(const QString& path) const;

    /// Hands the content on in pieces until the receiver returns false. False, after a message, when the content is
    /// damaged or has not the size that the archive tells; false without one when the receiver stopped it.
    bool readEntry(const Entry& entry, const std::function<bool(const char* bytes, int size)>& receive) const;
    /// Null on failure.
    QByteArray readEntry(const Entry& entry) const;

    /// Mounted paths in the directory, in the order of orvaWalkDirectory; flags are ORVAFile::ListingFlags.
    QStringList contentOfDirectory(const Entry& directory, int flags, const QList<QRegExp>& nameFilter) const;

private:
    class Input;

    ORVAZipFile() = default;

    bool readDirectory();
    void addEntry(Entry entry);
    void addMissingParents();
    const std::vector<std::pair<QString, int>>& sortedEntries() const;

    QString _path;
    QString _mountPrefix;
    std::unique_ptr<Input> _input;
    /// minizip's handle
    void* _handle = nullptr;
    std::vector<Entry> _entries;
    /// By lower-case name.
    QMultiHash<QString, int> _entryIndex;
    mutable std::vector<std::pair<QString, int>> _sortedEntries;
};
