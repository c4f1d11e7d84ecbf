#pragma once

#include "kxRuntimeType.h"

#include <map>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

namespace kx {

/// The types of the registry: found by name in a hash table, walked in an order that does not depend on it.
///
/// The order is that of 211 buckets by a hash of the name, the newest type of a bucket first.
class RuntimeDict
{
public:
    RuntimeDict();
    /// False, with a report, when the name is taken; the type is then gone.
    bool insert(std::unique_ptr<RuntimeType> type);
    const RuntimeType* get(const char* className) const;
    /// Null when there is no such type.
    std::unique_ptr<RuntimeType> remove(const char* className);
    std::vector<std::unique_ptr<RuntimeType>> removeTypesOfDll(std::string_view dllName);
    /// Deletes every type. The check reports those that still have objects.
    void clear(bool applyFinalCheck);

    const RuntimeType* getFirstEntry();
    const RuntimeType* getNextEntry();

    template <class Condition> std::vector<const RuntimeType*> list(Condition condition) const
    {
        std::vector<const RuntimeType*> found;
        for (const auto& entry : _types) {
            if (condition(*entry.second)) {
                found.push_back(entry.second.get());
            }
        }
        return found;
    }

private:
    using Position = std::pair<unsigned, KXint64>;
    static Position positionOf(const RuntimeType& type);

    struct Slot
    {
        size_t hash = 0;
        const RuntimeType* type = nullptr;
    };
    /// Index of the slot that holds the name or, when it is not there, of the free one where it belongs.
    size_t findSlot(const char* className) const;
    void fillSlot(const RuntimeType& type);
    void rebuildSlots(size_t numSlots);

    std::map<Position, std::unique_ptr<RuntimeType>> _types;
    /// A power of two in number, at most half of them used: types are looked up far more often than they change, and
    /// this takes half the time of std::unordered_map.
    std::vector<Slot> _slots;
    Position _lastVisited;
};
} // namespace kx
