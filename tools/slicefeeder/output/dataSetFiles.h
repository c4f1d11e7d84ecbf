#pragma once

#include <string>

/// The two names of a data set, claimed against other runs. Unless they are kept, both files go with this object.
class dataSetFiles
{
public:
    dataSetFiles() = default;
    dataSetFiles(const dataSetFiles&) = delete;
    dataSetFiles& operator=(const dataSetFiles&) = delete;
    ~dataSetFiles();

    /// Creates an empty TIFF file, which the written one replaces. That of a run that was killed doesn't count. Gives
    /// 0, EEXIST when one of the two names is taken, or another error number.
    int claim(const std::string& baseName);
    void keep() { _isKept = true; }

    const std::string& baseName() const { return _baseName; }

private:
    std::string _baseName;
    int _claim = -1; ///< a lock on the empty file, also after that has been replaced
    bool _isKept = false;
};
