#include "BasaltrootPath.h"

BasaltrootPath::BasaltrootPath(const BasaltrootPath* parent, int first, int second)
{
    _entries.reserve(size_t(parent ? parent->getLength() : 0) + 1);
    if (parent) {
        _entries = parent->_entries;
    }
    add(first, second);
}
