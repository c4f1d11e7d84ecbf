#pragma once

#include "kxVector.h"

namespace kx {

/// The region between two corners, both of which belong to it. It is empty where `last` lies before `first`.
template <class intT> class TSubImgBox
{
public:
    TVector<intT> first;
    TVector<intT> last{-1};

    TSubImgBox() = default;
    TSubImgBox(const TVector<intT>& firstCorner, const TVector<intT>& lastCorner) : first(firstCorner), last(lastCorner)
    {
    }

    bool operator==(const TSubImgBox& other) const { return first == other.first && last == other.last; }
    bool operator!=(const TSubImgBox& other) const { return !(*this == other); }

    bool isEmpty() const
    {
        return last.x < first.x || last.y < first.y || last.z < first.z || last.c < first.c || last.t < first.t ||
               last.u < first.u;
    }

    TVector<intT> getExtent() const { return isEmpty() ? TVector<intT>() : last - first + 1; }

    bool contains(const TSubImgBox& other) const
    {
        return TVector<intT>::componentMin(first, other.first) == first &&
               TVector<intT>::componentMax(last, other.last) == last;
    }

    static TSubImgBox intersect(const TSubImgBox& a, const TSubImgBox& b)
    {
        KX_TRACE("TSubImgBox<intT>::intersect( )");
        return {TVector<intT>::componentMax(a.first, b.first), TVector<intT>::componentMin(a.last, b.last)};
    }
};

using SubImgBox = TSubImgBox<KXint64>;

} // namespace kx
