#include "YTImageSize.h"

#include "SoGlobalTraceBuffer.h"

#include <iostream>

YTImageSize::YTImageSize(int64_t all) : x(all), y(all), z(all), c(all), t(all), u(all) {}

void YTImageSize::print() const
{
    SO_TRACE("YTImageSize.cpp:YTImageSize::print");
    std::cout << "x " << x << " y " << y << " z " << z << " c " << c << " t " << t << " u " << u << std::endl;
}
