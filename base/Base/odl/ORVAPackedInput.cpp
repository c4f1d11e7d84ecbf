#include "ORVAPackedInput.h"

#include <algorithm>

namespace {

/// Small enough to stay in the processor's cache.
constexpr size_t pieceSize = 128 * 1024;

} // namespace

bool ORVAPackedInput::readPiece(size_t wanted)
{
    // A damaged size must not take more memory than there is to read.
    if (!has(static_cast<int64_t>(wanted))) {
        return false;
    }
    const size_t left = static_cast<size_t>(_end - _at);
    if (wanted > _piece.size()) {
        std::vector<char> larger(std::max(wanted, std::min(pieceSize, left + static_cast<size_t>(_unread))));
        std::copy(_at, _end, larger.begin());
        _piece.swap(larger);
    } else {
        std::copy(_at, _end, _piece.begin());
    }
    _at = _piece.data();
    _end = _at + left;
    while (static_cast<size_t>(_end - _at) < wanted) {
        const qint64 count = _device->read(_piece.data() + (_end - _at), _piece.data() + _piece.size() - _end);
        if (count <= 0) {
            return false;
        }
        _end += count;
        _unread -= count;
    }
    return true;
}
