#pragma once

#include "kxBaseOp.h"
#include "kxPages.h"

namespace kx {

/// Answers questions for images by asking modules: first what an image is like, then for one page after another.
class ImageRequest
{
public:
    static int updateProperties(BaseOp* module, int output);
    static int getTile(BaseOp* module, int output, const SubImgBox& box, int dataType, void** buffer, const TScaleShiftData& mapping);
    static int processAllPages(BaseOp& module, int output, int gridInput, const SubImgBox& box);
    /// Whether a tile can be had without any calculation.
    static bool isTileCached(BaseOp& module, int output, const SubImgBox& box);

private:
    class PageJob;

    static int calculateProperties(BaseOp& module, int output);
    static int getPage(BaseOp& module, int output, const ImageVector& pagePosition, PageUse& page);
    static int getInput(BaseOp& module, int input, const SubImg& out, int output, SubImg& in, PageUse& lent);
    static SubImgBox pageBox(const PagedImg& image, const ImageVector& pagePosition);
    static KXint64 pageNumber(const PagedImg& image, const ImageVector& pagePosition);
    template <class Visitor> static int forEachPage(const PagedImg& image, const SubImgBox& region, Visitor visit);
};

}
