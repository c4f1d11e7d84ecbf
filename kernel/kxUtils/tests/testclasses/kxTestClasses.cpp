#include "kxBase.h"
#include "kxMemory.h"
#include "kxUtilsAPI.h"

// A kernel-side library as others write it: it registers its classes when it is loaded and removes them when it is
// unloaded.

namespace kx {

class Shape : public Base
{
    KX_CLASS(Shape, Base)
public:
    virtual int numCorners() const = 0;
    char* getPersistentState() const override { return Memory::duplicateString("shape", KX_MEMORY_RETURN_NULL); }
};

class Triangle : public Shape
{
    KX_CLASS(Triangle, Shape)
public:
    int numCorners() const override { return 3; }
};

class RightTriangle : public Triangle
{
    KX_CLASS(RightTriangle, kx::Triangle)
};

KX_ABSTRACT_CLASS_SOURCE(Shape)
KX_CLASS_SOURCE(Triangle)
KX_CLASS_SOURCE(RightTriangle)
} // namespace kx

// Stands for the kernel's answer.
extern "C" {
__attribute__((visibility("default"))) int isCurrentlyUnloadingLibrary = 0;
}

namespace {
struct LoadHook
{
    LoadHook()
    {
        kx::Runtime::setRecentlyLoadedDllName("kxTestClasses");
        KXCheckCPPAPILinkCompatibility(1, 8, 68, 23, "1.8.68.23.87", "kxTestClassesInit");
        kx::Shape::initClass();
        kx::Triangle::initClass();
        kx::RightTriangle::initClass();
    }
    ~LoadHook()
    {
        if (isCurrentlyUnloadingLibrary) {
            kx::Runtime::destroyRuntimeTypesOfDll("kxTestClasses");
        }
    }
} loadHook;
} // namespace
