#pragma once

#include "kxBaseOp.h"
#include "kxPages.h"

namespace kx {

/// Answers questions for images by asking modules: first what an image is like, then for its pages.
class ImageRequest
{
public:
    static int updateProperties(BaseOp* module, int output);
    static int getTile(
        BaseOp* module, int output, const SubImgBox& box, int dataType, void** buffer, const TScaleShiftData& mapping);
    static int processAllPages(BaseOp& module, int output, int gridInput, const SubImgBox& box);
    /// Whether a tile can be had without any calculation.
    static bool isTileCached(BaseOp& module, int output, const SubImgBox& box);

private:
    class PageJob;
    struct InputState
    {
        const PagedImg* image;
        unsigned generation;
    };
    /// Where voxels go.
    struct Tile
    {
        SubImgBox box;
        int dataType;
        void* voxels;
    };

    static bool isAsItWas(const BaseOp& module, const std::vector<InputState>& inputs);
    static int calculateProperties(BaseOp& module, int output);
    /// Gives the pages, computed where they are missing.
    static int
    getPages(BaseOp& module, int output, const std::vector<ImageVector>& positions, std::vector<PageUse>& pages);
    static bool chooseNext(BaseOp& module, int output, std::vector<ImageVector>& missing);
    static int
    computePages(BaseOp& module, int output, std::vector<ImageVector> positions, std::vector<PageUse>& pages);
    static PageUse createBlock(const SubImg& subImg);
    static int getInputs(BaseOp& module, std::vector<PageJob>& jobs, bool isLastUse);
    static int fillTiles(
        BaseOp& module, int output, const std::vector<Tile>& tiles, const TScaleShiftData& mapping, bool isLastUse);
    static SubImgBox pageBox(const PagedImg& image, const ImageVector& position);
    static KXint64 pageNumber(const PagedImg& image, const ImageVector& position);
    static SubImgBox pagesOf(const PagedImg& image, const SubImgBox& region);
    template <class Visitor> static int forEachPage(const PagedImg& image, const SubImgBox& region, Visitor visit);
    template <class Filter, class Visitor>
    static int forPagesInUse(BaseOp& module, int output, const SubImgBox& region, Filter isWanted, Visitor visit);
    template <class Work> static void share(size_t count, int mostThreads, Work work);
};

} // namespace kx
