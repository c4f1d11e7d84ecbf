#pragma once

#include "Basalt.h"
#include "BasaltErrors.h"

#include <memory>
#include <new>
#include <stdexcept>
#include <string>
#include <vector>

/// The allocator hook gave no memory.
class BASALT_EXPORT BasaltexBadAlloc : public std::bad_alloc
{
};

/// Containers whose memory comes from the allocator hooks.
template <class T> struct BasaltAllocator
{
    using value_type = T;

    BasaltAllocator() = default;
    template <class Other> BasaltAllocator(const BasaltAllocator<Other>&) {}
    T* allocate(size_t count)
    {
        if (count > SIZE_MAX / 2 / sizeof(T)) {
            throw BasaltexBadAlloc();
        }
        return static_cast<T*>(Basaltnew(count * sizeof(T)));
    }
    void deallocate(T* memory, size_t) { Basaltdelete(memory); }
    template <class Other> bool operator==(const BasaltAllocator<Other>&) const { return true; }
    template <class Other> bool operator!=(const BasaltAllocator<Other>&) const { return false; }
};

template <class T> using BasaltVector = std::vector<T, BasaltAllocator<T>>;
using BasaltString = std::basic_string<char, std::char_traits<char>, BasaltAllocator<char>>;

struct BasaltRelease
{
    void operator()(void* memory) const { Basaltdelete(memory); }
};
/// Owns what Basaltnew gave.
using BasaltBuffer = std::unique_ptr<char, BasaltRelease>;

/// Runs what a flat function does; exhausted memory becomes its error code.
template <class Work> int Basaltguard(const Work& work)
{
    try {
        return work();
    } catch (const std::bad_alloc&) {
        return kBasalterrOutOfMemory;
    } catch (const std::length_error&) {
        return kBasalterrOutOfMemory;
    }
}
