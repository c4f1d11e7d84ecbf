/*
 * Keeps the registered types in two structures that must agree: an ordered map that owns them and
 * fixes the walking order, and an open-addressing hash table of plain pointers for lookup by name.
 * Insertion checks the name in the table, adds to the map, then fills a slot; removals change the
 * map first and rebuild the table from it. The walk keeps its place in a member, so a dictionary
 * supports one walk at a time, begun with getFirstEntry.
 */
#include "kxRuntimeDict.h"
#include "kxErrorOutput.h"
#include "kxNotify.h"
#include "kxUtilsAPI.h"

#include <cstring>
#include <functional>
#include <limits>
#include <string>

namespace {
const unsigned numBuckets = 211;

// Mixes in the first character, then the others from the last back to the second. "abc" gives 97,
// then 34 * 97 + 99 = 3397, then 34 * 3397 + 98 = 115596, and 115596 % 211 is bucket 179. The name
// must not be empty.
unsigned bucketOf(std::string_view name)
{
    // The signed cast gives the same bucket whether or not plain char is signed on the platform.
    const auto byte = [name](size_t i) { return unsigned(static_cast<signed char>(name[i])); };
    unsigned hash = byte(0);
    for (size_t i = name.size() - 1; i > 0; --i) {
        hash = 34 * hash + byte(i);
    }
    return hash % numBuckets;
}

bool checkClassName(const char* className, const char* functionName, const char* handling)
{
    if (className && *className) {
        return true;
    }
    kx::KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", functionName, KX_BAD_PARAMETER, handling, __FILE__, __LINE__);
    return false;
}
} // namespace

namespace kx {

RuntimeDict::Position RuntimeDict::positionOf(const RuntimeType& type)
{
    // Negating the id puts newer types first within a bucket: ids 5 and 9 sort as -9, -5.
    return {bucketOf(type.getName()), -type.getId()};
}

RuntimeDict::RuntimeDict()
{
    rebuildSlots(256);
}

size_t RuntimeDict::findSlot(const char* className) const
{
    const size_t hash = std::hash<std::string_view>()(className);
    // Masking works as a modulo only while the number of slots is a power of two. With 256 slots,
    // a probe that passes slot 255 goes on at 0, and it ends because free slots remain.
    const size_t mask = _slots.size() - 1;
    size_t i = hash & mask;
    while (_slots[i].type && (_slots[i].hash != hash || std::strcmp(_slots[i].type->getName(), className) != 0)) {
        i = (i + 1) & mask;
    }
    return i;
}

void RuntimeDict::rebuildSlots(size_t numSlots)
{
    _slots.assign(numSlots, Slot());
    for (const auto& entry : _types) {
        fillSlot(*entry.second);
    }
}

void RuntimeDict::fillSlot(const RuntimeType& type)
{
    _slots[findSlot(type.getName())] = {std::hash<std::string_view>()(type.getName()), &type};
}

bool RuntimeDict::insert(std::unique_ptr<RuntimeType> type)
{
    const RuntimeType& inserted = *type;
    if (_slots[findSlot(inserted.getName())].type) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=",
            std::string("RuntimeDict::insert: Inserting (new) type ") + inserted.getName() + " into runtime system:",
            KX_PROGRAMMING_ERROR, "Ignoring insertion of new type.", __FILE__, __LINE__);
        return false;
    }
    // Keeps at least half of the slots free: 256 slots take 128 types, and the 129th asks for 258,
    // so the table doubles to 512 first.
    if (_slots.size() < 2 * (_types.size() + 1)) {
        rebuildSlots(2 * _slots.size());
    }
    _types.emplace(positionOf(inserted), std::move(type));
    fillSlot(inserted);
    return true;
}

const RuntimeType* RuntimeDict::get(const char* className) const
{
    if (!checkClassName(
            className, "RuntimeDict::get",
            "Passed className string pointer is NULL or string is empty. Returning NULL.")) {
        return nullptr;
    }
    return _slots[findSlot(className)].type;
}

std::unique_ptr<RuntimeType> RuntimeDict::remove(const char* className)
{
    if (!checkClassName(
            className, "RuntimeDict::remove", "Passed className pointer is NULL or string is empty. Returning NULL.")) {
        return nullptr;
    }
    const RuntimeType* found = _slots[findSlot(className)].type;
    if (!found) {
        return nullptr;
    }
    const auto entry = _types.find(positionOf(*found));
    std::unique_ptr<RuntimeType> type = std::move(entry->second);
    _types.erase(entry);
    // Just emptying the slot would break the probe chain and hide names stored beyond it, so the
    // table is refilled from the map.
    rebuildSlots(_slots.size());
    KXNotify.notify(NotifyTypeRemoved, type.get());
    return type;
}

std::vector<std::unique_ptr<RuntimeType>> RuntimeDict::removeTypesOfDll(std::string_view dllName)
{
    std::vector<std::unique_ptr<RuntimeType>> removed;
    removed.reserve(_types.size());
    for (auto entry = _types.begin(); entry != _types.end();) {
        if (entry->second->getDllName() == dllName) {
            removed.push_back(std::move(entry->second));
            entry = _types.erase(entry);
        } else {
            ++entry;
        }
    }
    // One rebuild serves the whole batch; until it runs, slots still point to the types taken out.
    // Unlike remove, this sends no notification.
    rebuildSlots(_slots.size());
    return removed;
}

void RuntimeDict::clear(bool applyFinalCheck)
{
    std::string report;
    // The dictionary is emptied before a type is deleted, so a lookup made during a notification
    // cannot find a deleted type.
    auto types = std::move(_types);
    _types.clear();
    rebuildSlots(_slots.size());
    for (auto& entry : types) {
        const RuntimeType& type = *entry.second;
        if (applyFinalCheck && type.getInstanceCounter() != 0) {
            report += std::string("RuntimeType ") + type.getName() + " from library " + type.getDllName() + " and id " +
                      std::to_string(type.getId()) + " has instance count " +
                      std::to_string(type.getInstanceCounter()) + ".\n";
        }
        entry.second.reset();
        KXNotify.notify(NotifyTypeRemoved);
    }
    if (!report.empty()) {
        KXErrorOutput.printAndNotify(
            KX_FATAL, "KX", "Function=", "RuntimeDict::clear", KX_PROGRAMMING_ERROR,
            "While clearing the runtime dictionary one or more RuntimeTypes have \n"
            "been found which have non zero instance counters. This typically \n"
            "indicates memory leaks in the system:\n" +
                report,
            __FILE__, __LINE__);
    }
}

const RuntimeType* RuntimeDict::getFirstEntry()
{
    _lastVisited = {0, std::numeric_limits<KXint64>::min()};
    return getNextEntry();
}

const RuntimeType* RuntimeDict::getNextEntry()
{
    // Searching from the stored position instead of an iterator lets the walk go on after the last
    // visited type has been removed.
    const auto next = _types.upper_bound(_lastVisited);
    if (next == _types.end()) {
        return nullptr;
    }
    _lastVisited = next->first;
    return next->second.get();
}
} // namespace kx
