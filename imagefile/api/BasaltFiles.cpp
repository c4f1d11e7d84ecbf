/*
 * Flat functions that make, query and delete file handles. The three makers test their arguments
 * and then create a handle for a name, a C stream or a set of the caller's procedures. The others
 * check the handle against the register of living objects before they use it.
 */
#include "BasaltfileHandleCFile.h"
#include "BasaltfileHandleProc.h"

static bool isAccessMode(int mode)
{
    return mode == kBasaltaccessRead || mode == kBasaltaccessWrite;
}

int BasaltnewFileByName(Basalthandle* file, const char* name, int accessMode)
{
    if (!file || !name || !*name || !isAccessMode(accessMode)) {
        return kBasalterrInvalidParameter;
    }
    // The handle is stored after the constructor has finished, so the caller's variable keeps its
    // old value if that throws.
    return Basaltguard([&] {
        *file = new BasaltfileHandleName(name, accessMode);
        return 0;
    });
}

int BasaltnewFileByCFile(Basalthandle* file, FILE* stream, int accessMode)
{
    if (!file || !stream || !isAccessMode(accessMode)) {
        return kBasalterrInvalidParameter;
    }
    return Basaltguard([&] {
        *file = new BasaltfileHandleCFile(stream, accessMode);
        return 0;
    });
}

int BasaltnewFileByProc(
    Basalthandle* file, void* user, BasaltopenProc open, BasaltreadProc read, BasaltwriteProc write,
    BasaltseekProc seek, BasalttellProc tell, BasaltcloseProc close, int accessMode)
{
    if (!file || !isAccessMode(accessMode)) {
        return kBasalterrInvalidParameter;
    }
    return Basaltguard([&] {
        *file = new BasaltfileHandleProc({user, open, read, write, seek, tell, close}, accessMode);
        return 0;
    });
}

int BasaltcloseDeleteFile(Basalthandle file)
{
    // Must come before the delete: a null pointer, a handle deleted earlier or an object of
    // another class ends here with an error.
    if (const int error = BasaltbaseClass::check(file, BasaltbaseClass::FileHandle)) {
        return error;
    }
    delete file;
    return 0;
}

int BasaltgetFileStatus(Basalthandle file)
{
    // The cast is valid only after this check. A bad handle gives 0, as the return value has no
    // room for an error code.
    const bool isFile = BasaltbaseClass::check(file, BasaltbaseClass::FileHandle) == 0;
    return isFile ? static_cast<BasaltfileHandleBase*>(file)->getStatus() : 0;
}

int BasaltgetFileAccessMode(Basalthandle file)
{
    // A bad handle gives 0, the same as a file that has been closed.
    const bool isFile = BasaltbaseClass::check(file, BasaltbaseClass::FileHandle) == 0;
    return isFile ? static_cast<BasaltfileHandleBase*>(file)->getAccessMode() : 0;
}
