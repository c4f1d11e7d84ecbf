#pragma once

#include "BasaltimageIO.h"
#include "BasaltrootPath.h"

/// A nested tag directory of an image that is being read.
class BasaltchildImageIO : public BasaltbaseClass
{
public:
    BasaltchildImageIO(Basalthandle parent, const BasaltrootPath& path)
        : BasaltbaseClass(ChildImageIO), _parent(parent), _parentSerial(serialOf(parent)), _path(path)
    {
    }
    const BasaltrootPath& path() const { return _path; }

    /// The image at the top of a child's parents, or the image itself; null when it no longer exists.
    static BasaltimageIO* imageOf(Basalthandle handle);

private:
    const Basalthandle _parent;
    const uint64_t _parentSerial;
    const BasaltrootPath _path;
};
