#pragma once

#include <string>

#include <sys/types.h>

/// Files that are locked while they are written. One without a lock was left by a program that died, and makes way for
/// the next of its name. Where the file system has no locks, it stays.
namespace NewFile {

enum class Leftover { Any, Empty };

/// Gives a descriptor, whose lock ends with it, or -1 and an error number: EEXIST when the name is taken by anything
/// but such a leftover.
int create(const std::string& name, mode_t mode, Leftover leftover = Leftover::Any);

/// For a file that is to replace `target`, in the same folder. Its name is the target's, shortened where it must be,
/// between the two texts. While another writes the same target, a number follows.
int createBeside(const std::string& target, const char* before, const char* behind, mode_t mode, std::string& name);

/// What takes the place of a file when it is whole. Until then, and after a failure, the old one stays.
///
/// It is written beside the old one, or among the temporary files when that folder is closed to new ones.
class Replacement
{
public:
    Replacement() = default;
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;
    ~Replacement() { discard(); }

    /// Gives a descriptor, which the caller closes, or -1 and an error number. Devices and pipes are written directly.
    int open(const std::string& target);
    /// Where it is written; empty for a device and when it is done.
    const std::string& path() const { return _path; }
    /// False, with an error number, when the old file stays.
    bool commit();
    void discard();

private:
    std::string _target;
    std::string _path;
    int _lock = -1;
    bool _isElsewhere = false;
};
} // namespace NewFile
