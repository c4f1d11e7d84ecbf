/*
 * Registers runtime types in a map that owns them, ordered by bucket and age, with a second index
 * from name to type for lookups. Insertion and removal must update both, since the index holds
 * plain pointers into what the map owns. Lookups use the index alone, while the walk follows the
 * map from a position stored in the dictionary. That position is shared by all callers, so
 * starting a new walk moves any walk in progress.
 */
#include "kxRuntimeDict.h"
#include "kxErrorOutput.h"
#include "kxNotify.h"
#include "kxTraceBuffer.h"
#include "kxUtilsAPI.h"

#include <limits>
#include <string>

namespace {
const unsigned numBuckets = 211;

// The order of characters counts: "ab" gives 34 * 97 + 98 = 3396 and bucket 20, "ba" gives 34 * 98
// + 97 = 3429 and bucket 53. Needs at least one character, because size() - 1 would wrap for an
// empty name.
unsigned bucketOf(std::string_view name)
{
    const auto byte = [name](size_t i) { return unsigned(static_cast<signed char>(name[i])); };
    unsigned hash = byte(0);
    for (size_t i = name.size() - 1; i > 0; --i)
        hash = 34 * hash + byte(i);
    return hash % numBuckets;
}

bool checkClassName(const char* className, const char* functionName, const char* handling)
{
    if (className && *className)
        return true;
    kx::KXErrorOutput.printAndNotify(
        KX_ERROR, "KX", "Function=", functionName, KX_BAD_PARAMETER, handling, __FILE__, __LINE__);
    return false;
}
} // namespace

namespace kx {

RuntimeDict::Position RuntimeDict::positionOf(const RuntimeType& type)
{
    // The id makes positions within a bucket distinct, and its sign puts the type made last in
    // front.
    return {bucketOf(type.getName()), -type.getId()};
}

bool RuntimeDict::insert(std::unique_ptr<RuntimeType> type)
{
    KX_TRACE("RuntimeDict::insert( )");
    if (_typesByName.count(type->getName())) {
        KXErrorOutput.printAndNotify(
            KX_ERROR, "KX", "Function=",
            std::string("RuntimeDict::insert: Inserting (new) type ") + type->getName() + " into runtime system:",
            KX_PROGRAMMING_ERROR, "Ignoring insertion of new type.", __FILE__, __LINE__);
        return false;
    }
    // The move below empties the unique pointer, but the object stays at its address, so this
    // pointer remains usable.
    RuntimeType* inserted = type.get();
    const auto entry = _types.emplace(positionOf(*inserted), std::move(type)).first;
    try {
        _typesByName.emplace(inserted->getName(), inserted);
    } catch (...) {
        // If the name cannot be indexed, the map entry goes too, which deletes the type and keeps
        // both structures in step.
        _types.erase(entry);
        throw;
    }
    return true;
}

const RuntimeType* RuntimeDict::get(const char* className) const
{
    KX_TRACE("RuntimeDict::get( )");
    if (!checkClassName(
            className, "RuntimeDict::get",
            "Passed className string pointer is NULL or string is empty. Returning NULL."))
        return nullptr;
    const auto found = _typesByName.find(className);
    // An unknown name gives null without an error report, unlike a null or empty one.
    return found == _typesByName.end() ? nullptr : found->second;
}

std::unique_ptr<RuntimeType> RuntimeDict::remove(const char* className)
{
    KX_TRACE("RuntimeDict::remove( )");
    if (!checkClassName(
            className, "RuntimeDict::remove", "Passed className pointer is NULL or string is empty. Returning NULL."))
        return nullptr;
    const auto found = _typesByName.find(className);
    if (found == _typesByName.end())
        return nullptr;
    const auto entry = _types.find(positionOf(*found->second));
    // Ownership is taken out before the entries are erased, so the type is still alive when the
    // notification passes its address, and the caller then receives it.
    std::unique_ptr<RuntimeType> type = std::move(entry->second);
    _typesByName.erase(found);
    _types.erase(entry);
    KXNotify.notify(NotifyTypeRemoved, type.get());
    return type;
}

std::vector<std::unique_ptr<RuntimeType>> RuntimeDict::removeTypesOfDll(std::string_view dllName)
{
    KX_TRACE("RuntimeDict::removeTypesOfDll( )");
    std::vector<std::unique_ptr<RuntimeType>> removed;
    // Space for the largest possible result is reserved up front, so push_back does not reallocate
    // while types are being moved between the containers.
    removed.reserve(_types.size());
    for (auto entry = _types.begin(); entry != _types.end();) {
        if (entry->second->getDllName() == dllName) {
            // The name has to be read before the next line moves the type out and leaves the map
            // entry null.
            _typesByName.erase(entry->second->getName());
            removed.push_back(std::move(entry->second));
            entry = _types.erase(entry);
        } else {
            ++entry;
        }
    }
    return removed;
}

void RuntimeDict::clear(bool applyFinalCheck)
{
    KX_TRACE("RuntimeDict::clear( )");
    std::string report;
    // Both structures are empty before the first type is deleted, so lookups during the
    // notifications below find nothing.
    auto types = std::move(_types);
    _types.clear();
    _typesByName.clear();
    for (auto& entry : types) {
        const RuntimeType& type = *entry.second;
        // The text is gathered while the type still exists; the report goes out once, after the
        // last deletion.
        if (applyFinalCheck && type.getInstanceCounter() != 0) {
            report += std::string("RuntimeType ") + type.getName() + " from library " + type.getDllName() + " and id " +
                      std::to_string(type.getId()) + " has instance count " +
                      std::to_string(type.getInstanceCounter()) + ".\n";
        }
        // The type is gone before its notification, which therefore carries no pointer, unlike the
        // one in remove.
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
    // This position sorts before those of real types, so the search for the next greater one finds
    // the first.
    _lastVisited = {0, std::numeric_limits<KXint64>::min()};
    return getNextEntry();
}

const RuntimeType* RuntimeDict::getNextEntry()
{
    // Looks for the first position strictly after the last one. A type inserted during the walk is
    // visited if it sorts later, but a new one in the current bucket sorts earlier and is missed.
    const auto next = _types.upper_bound(_lastVisited);
    if (next == _types.end())
        return nullptr;
    _lastVisited = next->first;
    return next->second.get();
}
} // namespace kx
