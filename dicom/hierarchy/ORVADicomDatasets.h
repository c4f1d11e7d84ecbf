#pragma once

#include "DicomTagList.h"
#include "ORVADicomExport.h"
#include "ORVASmartPtr.h"

#include <QHash>
#include <QStringList>

#include <functional>

/// The tag lists of DICOM files, each with a counted reference and the absolute path of its file.
class ORVADICOM_EXPORT ORVADicomDatasets
{
public:
    ORVADicomDatasets() = default;
    ORVADicomDatasets(const ORVADicomDatasets&) = delete;
    ORVADicomDatasets& operator=(const ORVADicomDatasets&) = delete;
    virtual ~ORVADicomDatasets() = default;

    /// Passes over what is no DICOM file, and the list of a disc's files, without a message.
    void addFiles(const QStringList& files) { addFiles(files, {}); }
    /// Is told how many files are done. False ends the reading there.
    using Progress = std::function<bool(int)>;
    /// Like clear() and addFiles(), but a file that has not changed is not read again.
    void setFiles(const QStringList& files, const Progress& progress = {});
    void append(DicomTagList* dataset) { _datasets.emplace_back(dataset); }
    virtual void clear();

    int count() const { return int(_datasets.size()); }
    DicomTagList* at(int index) const { return _datasets.at(size_t(index)); }
    auto begin() const { return _datasets.begin(); }
    auto end() const { return _datasets.end(); }

private:
    struct File
    {
        FileIdentity identity;
        /// Null for a file that is none.
        ORVASmartPtr<DicomTagList> dataset;
    };

    void addFiles(const QStringList& files, const QHash<QString, File>& known, const Progress& progress = {});

    std::vector<ORVASmartPtr<DicomTagList>> _datasets;
    QHash<QString, File> _files;
};
