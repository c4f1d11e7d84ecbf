#include "BasaltmoduleEntry.h"

#include "BasaltmoduleDatabase.h"

#include <cstring>

#include <strings.h>

BasaltmoduleEntry::~BasaltmoduleEntry()
{
    BasaltmoduleDatabase::get().remove(*this);
}

int BasaltmoduleEntry::init()
{
    _isInitialized = true;
    return 0;
}

bool BasaltmoduleEntry::checkName(const char* name) const
{
    return strcasecmp(name, getName()) == 0;
}

bool BasaltmoduleEntry::checkAliasList(const char* name) const
{
    const char* alias = getAliasList();
    const size_t wanted = std::strlen(name);
    while (alias && *alias) {
        alias += std::strspn(alias, " ");
        const size_t length = std::strcspn(alias, " ");
        if (length != 0 && length == wanted && strncasecmp(alias, name, length) == 0) {
            return true;
        }
        alias += length;
    }
    return false;
}

int BasaltmoduleEntry::getTagName(int /*tag*/, const char** /*name*/) const
{
    return kBasalterrTagNotFound;
}

int BasaltmoduleEntry::getTagByName(const char* /*name*/, int* /*tag*/) const
{
    return kBasalterrTagNotFound;
}

int BasaltmoduleEntry::getDefaultTagType(int, int*, int*, int*, int*) const
{
    return kBasalterrTagNotFound;
}
