/*
 * Keeps a register of living objects and their serial numbers, so that a handle can be tested
 * before it is followed. The constructors enter an object and the destructor takes it out, while
 * check, serialOf and find look it up, all under the same mutex. Memory for the objects comes from
 * Basaltnew and goes back through Basaltdelete.
 */
#include "BasaltbaseClass.h"

#include "BasaltMemory.h"

#include <mutex>
#include <unordered_map>

namespace {

/// All objects that exist with their serial numbers, so that a handle that outlived its object is refused and not
/// followed.
struct LivingObjects
{
    std::mutex mutex;
    std::unordered_map<const BasaltbaseClass*, uint64_t> objects;
    uint64_t lastSerial = 0;
};

/// Never deleted: objects of plug-ins go when the process ends, in no certain order.
LivingObjects& living()
{
    static LivingObjects& objects = *new LivingObjects;
    return objects;
}

} // namespace

BasaltbaseClass::BasaltbaseClass(int id) : _id(id)
{
    LivingObjects& all = living();
    const std::lock_guard<std::mutex> lock(all.mutex);
    // Counting up before the value is stored makes the first serial 1, which leaves 0 free for
    // serialOf to report an unknown address.
    all.objects[this] = ++all.lastSerial;
}

BasaltbaseClass::~BasaltbaseClass()
{
    LivingObjects& all = living();
    const std::lock_guard<std::mutex> lock(all.mutex);
    all.objects.erase(this);
}

void* BasaltbaseClass::operator new(size_t size)
{
    return Basaltnew(size);
}

void BasaltbaseClass::operator delete(void* memory)
{
    Basaltdelete(memory);
}

int BasaltbaseClass::check(const BasaltbaseClass* object, int lowest, int highest)
{
    if (!object) {
        return kBasalterrInvalidParameter;
    }
    LivingObjects& all = living();
    const std::lock_guard<std::mutex> lock(all.mutex);
    // The address is looked up before _id is read, because a pointer to a deleted object must not
    // be followed.
    const bool isExpected =
        all.objects.count(object) && object->_id >= lowest && object->_id <= (highest ? highest : lowest);
    return isExpected ? 0 : kBasalterrInvalidHandle;
}

uint64_t BasaltbaseClass::serialOf(const BasaltbaseClass* object)
{
    LivingObjects& all = living();
    const std::lock_guard<std::mutex> lock(all.mutex);
    const auto found = all.objects.find(object);
    return found == all.objects.end() ? 0 : found->second;
}

BasaltbaseClass* BasaltbaseClass::find(uint64_t serial)
{
    LivingObjects& all = living();
    const std::lock_guard<std::mutex> lock(all.mutex);
    // The map is keyed by address, so a search by serial has to walk its entries.
    for (const auto& one : all.objects) {
        if (one.second == serial) {
            return const_cast<BasaltbaseClass*>(one.first);
        }
    }
    return nullptr;
}
