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
    class Plan;
    struct InputState
    {
        const PagedImg* image;
        unsigned generation;
    };

    static bool isAsItWas(const BaseOp& module, const std::vector<InputState>& inputs);
    static int calculateProperties(BaseOp& module, int output);
    static Page* findPage(const PagedImg& image, KXint64 number);
    /// Gives the pages. Those that are missing it plans, or computes them where the module allows too few threads.
    static int getPages(
        BaseOp& module, int output, const std::vector<ImageVector>& positions, Plan& plan, std::vector<PageUse>& pages);
    static bool canStayInUse(const PagedImg& image, const SubImgBox& region);
    static int getInputs(BaseOp& module, std::vector<PageJob>& jobs, Plan& plan);
    static int finishSteps(Plan& plan, size_t few);
    static int finishInputs(Plan& plan, std::vector<PageJob>& jobs);
    template <class Work> static int finish(Plan& plan, size_t count, Work work);
    static size_t numPagesWithInputs(BaseOp& module, int output, const SubImgBox& page, size_t wanted);
    template <class Keep>
    static int
    runJobs(BaseOp& module, const PagedImg& image, unsigned generation, std::vector<PageJob>& jobs, Keep keep);
    static SubImgBox pageBox(const PagedImg& image, const ImageVector& position);
    static KXint64 pageNumber(const PagedImg& image, const ImageVector& position);
    template <class Visitor> static int forEachPage(const PagedImg& image, const SubImgBox& region, Visitor visit);
    template <class Visitor>
    static int forPagesInUse(BaseOp& module, int output, const SubImgBox& region, Visitor visit);
    template <class Work> static void share(size_t count, int mostThreads, Work work);
};

} // namespace kx
