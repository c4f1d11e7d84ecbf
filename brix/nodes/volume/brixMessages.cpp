#include "brixMessages.h"

#include "kxErrorOutput.h"

#include <iostream>
#include <utility>

void brixReportError(const std::string& message)
{
    kx::KXErrorOutput.printAndNotify(KX_ERROR, "KX", "Function=", "SoBrix", message, "", __FILE__, __LINE__);
}

brixErrorListener::brixErrorListener() : _previous(std::cerr.rdbuf(this)) {}

brixErrorListener::~brixErrorListener()
{
    finish();
}

std::string brixErrorListener::finish()
{
    if (_previous) {
        std::cerr.rdbuf(std::exchange(_previous, nullptr));
    }
    const std::lock_guard lock(_mutex);
    return _text.substr(0, _text.find_last_not_of('\n') + 1);
}

int brixErrorListener::overflow(int character)
{
    const std::lock_guard lock(_mutex);
    _text += char(character);
    return traits_type::not_eof(character);
}
