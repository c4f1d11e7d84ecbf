#include "WandLink.h"

namespace {
std::unique_ptr<WandLink> _wandLink;
}

WandLink::~WandLink() = default;

WandLink* WandLink::instance()
{
    return _wandLink.get();
}

void WandLink::install(std::unique_ptr<WandLink> link)
{
    _wandLink = std::move(link);
}
