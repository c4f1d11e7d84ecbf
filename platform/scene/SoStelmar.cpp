#include "SoStelmar.h"

#include <cstdlib>

void SoStelmar::init()
{
    // The scene graph's own reader of texture pictures corrupts the heap over damaged files. Qt reads them instead.
    setenv("COIN_SIMAGE_LIBNAME", "none", 1);
}
