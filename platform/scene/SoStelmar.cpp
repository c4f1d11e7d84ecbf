#include "SoStelmar.h"

#include <cstdlib>

void SoStelmar::init()
{
    // The scene graph loads its reader of texture images by a name that only development packages install.
    setenv("COIN_SIMAGE_LIBNAME", "libsimage.so.20", 0);
}
