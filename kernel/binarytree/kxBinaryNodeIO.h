#pragma once

#include "kxBinaryNode.h"

namespace kx {

/// Stores a tree of BinaryNode in a file. Both functions return a kernel error code and print nothing.
///
/// The file is made of 64-bit words in the writer's byte order, and of blocks, without gaps:
///
///     "BinaryTreeNodeFile 000.000.0000" NUL, the word 1, the root's record, the word 4711
///     record: version, data size, tag size, data format, tag format, number of children,
///             the data, the tag, the records of the children
class KXBINARYTREE_EXPORT BinaryNodeIO
{
public:
    /// A deeper tree counts as corrupted, in both directions.
    static constexpr int MaxLevels = 2000;

    /// Writes beside the file and renames, so a failure leaves an earlier file whole. Without `replace` an existing
    /// file is an error.
    static int save(const BinaryNode& root, const std::string& path, bool replace);
    /// Reads either byte order. A failure leaves `root` empty.
    static int load(BinaryNode& root, const std::string& path);

private:
    class Writer;
    class Reader;

    static int _recursiveSave(const BinaryNode& root, Writer& file, int level);
    static int _recursiveLoad(BinaryNode& root, Reader& file, bool requiresSwapping, int level);
};

} // namespace kx
