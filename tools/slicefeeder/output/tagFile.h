#pragma once

#include <future>
#include <memory>
#include <string>

class TagFileTree;
class blockInfo;
class imageData;
struct runOptions;

/// What each tag file says of the run that wrote it.
struct toolIdentity
{
    std::string versionText;
    std::string optionsText;
};

/// The tags of all slices of a block on a grid of positions and time points, those that all share at the root, and no
/// pixels. Another thread gathers them while the image is composed.
class tagFile
{
public:
    /// For an image that is prepared. All must outlive the file, and nobody may change a record meanwhile.
    tagFile(const blockInfo& block, const imageData& image, const runOptions& options);

    /// Writes `baseName` + ".dcm". Only once, and after the image. Throws a Tagwood::Exception when that fails.
    void write(const std::string& baseName, const std::string& uid, const toolIdentity& identity);

private:
    const blockInfo& _block;
    std::future<std::shared_ptr<TagFileTree>> _tree;
};
