// Feeds damaged files to BinaryNodeIO::load, and prints and copies those that it accepts.
//
//     cmake --preset fuzz && ninja -C build/fuzz FuzzBinaryTree
//     build/fuzz/fuzzers/FuzzBinaryTree -max_total_time=300 FOLDER
//
// The folder starts with files of both byte orders, which trees.py beside this file writes.

#include "kxBinaryNodeIO.h"
#include "kxCAPI.h"

#include <sstream>

#include <sys/mman.h>
#include <unistd.h>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const int file = memfd_create("fuzz", 0);
    if (ftruncate(file, off_t(size)) != 0 || pwrite(file, data, size, 0) != ssize_t(size)) {
        abort();
    }
    KXSendMessagesToCout(0);
    kx::BinaryNode root;
    const bool isLoaded = kx::BinaryNodeIO::load(root, "/proc/self/fd/" + std::to_string(file)) == 0;
    if (!root.treesEqual(isLoaded ? root : kx::BinaryNode(), 1) || !kx::BinaryNode(root).treesEqual(root, 9999)) {
        abort();
    }
    std::ostringstream text;
    root.toStream(text, true, 0, 1, false, false, " ", true, -1);
    return 0;
}
