#include "kxTestParams.h"

namespace kx {

TestParams::TestParams(const ImageVector& imgExt, const ImageVector& pageExt, int dataType, FillPattern pattern)
{
    set(imgExt, pageExt, dataType, pattern);
    const KXint64 mostPages = 512000;
    const KXint64 largeEnough = 128;
    const auto hasTooManyPages = [&] { return _imgExt.divCeil(_pageExt).componentProduct() > mostPages; };
    for (int axis = 0; axis < 6; ++axis) {
        KXint64& extent = _pageExt[axis];
        while (hasTooManyPages() && extent > 0 && extent < std::min(largeEnough, _imgExt[axis])) {
            extent *= 2;
        }
    }
}

void TestParams::set(const ImageVector& imgExt, const ImageVector& pageExt, int dataType, FillPattern pattern)
{
    _imgExt = imgExt;
    _pageExt = pageExt;
    _dataType = dataType;
    _fillPattern = pattern;
}

} // namespace kx
