#include "ORVAodlFileRead.h"

bool ORVAodlFileRead::put(uint8_t byte)
{
    if (eof()) {
        return false;
    }
    _bytes[_position++] = static_cast<char>(byte);
    return true;
}
