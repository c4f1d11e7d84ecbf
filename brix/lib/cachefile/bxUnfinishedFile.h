#pragma once

#include <string>

/// A new file beside the one that it is to replace. It takes that one's place in one step, or is deleted with this
/// object. After a crash it stays, as NAME.unfinished, until the target is written anew.
class bxUnfinishedFile
{
public:
    bxUnfinishedFile() = default;
    bxUnfinishedFile(const bxUnfinishedFile&) = delete;
    ~bxUnfinishedFile();

    /// A link is followed, and an older file passes its permissions on. False when the folder takes no new file, or the
    /// target is there but no plain file that may be written.
    bool create(const std::string& target);
    const std::string& getName() const { return _name; }
    bool commit();

private:
    std::string _name; ///< empty when there is nothing to delete
    std::string _target;
    std::string _folder;
    int _lock = -1; ///< says that this process lives
};
