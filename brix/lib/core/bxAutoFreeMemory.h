#pragma once

#include "BrixlibExport.h"

#include <list>
#include <memory>

class BRIXLIB_EXPORT bxAutoFreeMemory
{
public:
    virtual ~bxAutoFreeMemory() = default;
};

/// Owns one object of any class, for bxAutoFreeMemoryList.
template <class T> class bxAutoFreeMemoryObject : public bxAutoFreeMemory
{
public:
    explicit bxAutoFreeMemoryObject(T* object) : _object(object) {}

private:
    std::unique_ptr<T> _object;
};

/// Owns what is deleted when the process ends, front first; then it logs the heap's counts. For the rendering thread.
class BRIXLIB_EXPORT bxAutoFreeMemoryList
{
public:
    static bxAutoFreeMemoryList& instance();
    ~bxAutoFreeMemoryList();

    /// At the front. Both take the object over and ignore null.
    void add(bxAutoFreeMemory* object);
    void addBack(bxAutoFreeMemory* object);

private:
    std::list<std::unique_ptr<bxAutoFreeMemory>> _objects;
};
