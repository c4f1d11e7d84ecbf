/*
 * Deletes registered objects when the process ends. The list is emptied from the front, so objects
 * from add go first, the latest leading, then those from addBack in the order they came.
 */
#include "bxAutoFreeMemory.h"

#include "bxCountedMemory.h"
#include "bxLog.h"

bxAutoFreeMemoryList& bxAutoFreeMemoryList::instance()
{
    // Exists, and logs at the end, only once someone has asked for it.
    static bxAutoFreeMemoryList list;
    return list;
}

bxAutoFreeMemoryList::~bxAutoFreeMemoryList()
{
    bxLogLine("bxAutoFreeMemoryList::~bxAutoFreeMemoryList() BEGIN");
    while (!_objects.empty()) {
        bxLogLine("bxAutoFreeMemoryList::~bxAutoFreeMemoryList() ...");
        _objects.pop_front();
    }
    bxLogLine("bxAutoFreeMemoryList::~bxAutoFreeMemoryList() END");
    bxPrintHeapInfo();
}

void bxAutoFreeMemoryList::add(bxAutoFreeMemory* object)
{
    if (object) {
        _objects.emplace_front(object);
    }
}

void bxAutoFreeMemoryList::addBack(bxAutoFreeMemory* object)
{
    if (object) {
        _objects.emplace_back(object);
    }
}
