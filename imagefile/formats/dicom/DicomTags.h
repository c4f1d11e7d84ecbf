#pragma once

#include "BasaltrootPath.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dctk.h"

#include <string>
#include <vector>

/// The tags of a DICOM file as the image file library wants them. A tag's id is its group and element in one number.
/// A step of a path is the id of a sequence and the number of one of its items, from 0.
namespace DicomTags {

/// How the values of a tag are stored. `formatType` is the value representation, its first letter in the low byte.
struct Type
{
    int type;
    int bits;
    int formatType;
};
Type typeOf(DcmEVR vr);

inline int idOf(const DcmObject& object)
{
    return int(uint32_t(object.getGTag()) << 16 | object.getETag());
}

/// The data sets of a directory: that of the file has one more for its group 0002. Empty when there is no such item.
std::vector<DcmItem*> itemsOf(DcmFileFormat& file, const BasaltrootPath* path);
std::vector<DcmElement*> elementsOf(const std::vector<DcmItem*>& items);
/// Null when there is none.
DcmElement* find(const std::vector<DcmItem*>& items, int id);

/// The stored bytes with numbers in the machine's order and texts without padding. False when they cannot be had.
bool readValue(DcmElement& element, std::string& bytes);

} // namespace DicomTags
