#pragma once

#include "Basalt.h"

/// What a handle points to. The class id tells the flat functions whether it is what they expect.
class BASALT_EXPORT BasaltbaseClass
{
public:
    enum Id {
        PlainObject = 1000,
        ImageParset = 1002,
        FormatParset = 1003,
        FileHandle = 1004,
        BlockReorder = 1005,
        ImageIO = 1006,
        ChildImageIO = 1007,
        ColorConversion = 1008,
        ModuleEntry = 1009,
        ModuleInstance = 1010,
    };

    BasaltbaseClass() : BasaltbaseClass(PlainObject) {}
    explicit BasaltbaseClass(int id);
    BasaltbaseClass(const BasaltbaseClass& other) : BasaltbaseClass(other._id) {}
    BasaltbaseClass& operator=(const BasaltbaseClass&) = default;
    virtual ~BasaltbaseClass();

    int getId() const { return _id; }

    /// Objects live in memory of the allocator hooks.
    static void* operator new(size_t size);
    static void operator delete(void* memory);

    /// 0 for a living object with an id from `lowest` to `highest` (0: only `lowest`), 103 for null, else 102.
    static int check(const BasaltbaseClass* object, int lowest, int highest = 0);
    /// No two objects have the same, not even one after the other at the same address. 0 when there is no such object.
    static uint64_t serialOf(const BasaltbaseClass* object);
    static BasaltbaseClass* find(uint64_t serial);

private:
    int _id;
};
