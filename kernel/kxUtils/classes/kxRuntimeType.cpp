/*
 * Gives each type an id from a counter shared by all constructions, keeps its own copies of the
 * class and library names, and answers ancestry questions by following parent pointers, which it
 * does not own.
 */
#include "kxRuntimeType.h"
#include "kxMemory.h"
#include "kxTraceBuffer.h"

namespace {
unsigned nextTypeId = 0;
}

namespace kx {

RuntimeType::RuntimeType(const RuntimeType* parent, const char* className, KXCreateCB createCB, const char* dllName)
    : _id(nextTypeId++)
{
    KX_TRACE("RuntimeType::RuntimeType( )");
    // The id is already taken here, so a bad type uses one up too.
    if (!className) {
        return;
    }
    _name = Memory::duplicateString(className, KX_MEMORY_FATAL_RETURN_NULL);
    _dllName = Memory::duplicateString(dllName, KX_MEMORY_FATAL_RETURN_NULL);
    _parent = parent;
    _createCB = createCB;
}

RuntimeType::~RuntimeType()
{
    KX_TRACE("RuntimeType::~RuntimeType( )");
    Memory::freeMemory(_name);
    Memory::freeMemory(_dllName);
}

bool RuntimeType::isDerivedFrom(const RuntimeType* type) const
{
    KX_TRACE("RuntimeType::isDerivedFrom( )");
    if (!type) {
        return false;
    }
    const RuntimeType* ancestor = this;
    while (ancestor && ancestor != type) {
        ancestor = ancestor->_parent;
    }
    return ancestor;
}
} // namespace kx
