#pragma once

#include "TestFolders.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

/// A path in a folder that belongs to this process alone and goes with it.
inline std::string scratchFile(const std::string& name)
{
    struct Folder
    {
        Folder()
        {
            if (!mkdtemp(path.data())) {
                std::abort();
            }
        }
        ~Folder() { std::filesystem::remove_all(path); }
        std::string path = std::filesystem::temp_directory_path() / "orvane-test-XXXXXX";
    };
    static const Folder folder;
    return folder.path + '/' + name;
}

inline std::string contentOf(const std::string& file)
{
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
}

/// The DICOM files of a folder of the clone, and all files of the folder that ORVANE_MORE_DICOM names.
inline std::vector<std::string> dicomSamples(const std::string& ownFolder)
{
    namespace fs = std::filesystem;
    std::vector<std::string> files;
    const auto add = [&files](const fs::path& folder, bool isAnyName) {
        if (!fs::is_directory(folder)) {
            return;
        }
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(folder)) {
            if (entry.is_regular_file() && (isAnyName || entry.path().extension() == ".dcm")) {
                files.push_back(entry.path());
            }
        }
    };
    add(fs::path(sourceFolder()) / ownFolder, false);
    if (const char* more = std::getenv("ORVANE_MORE_DICOM")) {
        add(more, true);
    }
    std::sort(files.begin(), files.end());
    return files;
}
