#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace Numkit {

/// Numbers 64-bit keys from 0 in the order of their arrival. A hash table that grows, and is small while it is empty.
class KeyTable
{
public:
    static constexpr uint32_t None = UINT32_MAX;

    uint32_t find(uint64_t key) const { return _slots.empty() ? None : _slots[slotOf(key)]; }

    /// The key must be new.
    void add(uint64_t key)
    {
        if (2 * _keys.size() >= _slots.size()) {
            _slots.assign(_slots.empty() ? 16 : 2 * _slots.size(), None);
            for (uint32_t number = 0; number < _keys.size(); ++number) {
                _slots[slotOf(_keys[number])] = number;
            }
        }
        _keys.push_back(key);
        _slots[slotOf(key)] = uint32_t(_keys.size() - 1);
    }

private:
    /// Where the key is, or the free slot where it belongs.
    size_t slotOf(uint64_t key) const
    {
        constexpr uint64_t goldenRatio = 0x9e3779b97f4a7c15;
        size_t slot = (key * goldenRatio >> 32) * _slots.size() >> 32;
        while (_slots[slot] != None && _keys[_slots[slot]] != key) {
            slot = (slot + 1) & (_slots.size() - 1);
        }
        return slot;
    }

    std::vector<uint64_t> _keys;
    std::vector<uint32_t> _slots;
};
} // namespace Numkit
