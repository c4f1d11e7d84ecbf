#include "DicomTags.h"

namespace DicomTags {

Type typeOf(DcmEVR vr)
{
    // Bytes or words: the file doesn't say, and words are the default.
    const DcmVR valid(vr == EVR_ox || vr == EVR_px ? EVR_OW : DcmVR(vr).getValidEVR());
    const char* const name = valid.getValidVRName();
    const int code = name[0] | name[1] << 8;
    switch (valid.getEVR()) {
    case EVR_US:
    case EVR_AT:
    case EVR_OW:
        return {kBasalttagUnsigned, 16, code};
    case EVR_SS:
        return {kBasalttagSigned, 16, code};
    case EVR_UL:
        return {kBasalttagUnsigned, 32, code};
    case EVR_SL:
        return {kBasalttagSigned, 32, code};
    case EVR_FL:
    case EVR_OF:
        return {kBasalttagFloat, 32, code};
    case EVR_FD:
    case EVR_OD:
        return {kBasalttagFloat, 64, code};
    default:
        return {valid.isaString() ? kBasalttagText : kBasalttagUnsigned, 8, code};
    }
}

std::vector<DcmItem*> itemsOf(DcmFileFormat& file, const BasaltrootPath* path)
{
    if (!path || path->getLength() == 0) {
        return {file.getMetaInfo(), file.getDataset()};
    }
    DcmItem* item = file.getDataset();
    for (int i = 0; i < path->getLength(); ++i) {
        const BasaltrootPath::PathEntry& step = (*path)[i];
        DcmElement* const sequence = find({item}, step.first);
        if (!sequence || sequence->ident() != EVR_SQ || step.second < 0) {
            return {};
        }
        item = static_cast<DcmSequenceOfItems*>(sequence)->getItem(static_cast<unsigned long>(step.second));
        if (!item) {
            return {};
        }
    }
    return {item};
}

std::vector<DcmElement*> elementsOf(const std::vector<DcmItem*>& items)
{
    std::vector<DcmElement*> elements;
    for (DcmItem* const item : items) {
        for (DcmObject* object = nullptr; (object = item->nextInContainer(object));) {
            elements.push_back(static_cast<DcmElement*>(object));
        }
    }
    return elements;
}

DcmElement* find(const std::vector<DcmItem*>& items, int id)
{
    const DcmTagKey key(Uint16(uint32_t(id) >> 16), Uint16(id));
    for (DcmItem* const item : items) {
        DcmElement* element = nullptr;
        if (item->findAndGetElement(key, element).good()) {
            return element;
        }
    }
    return nullptr;
}

bool readValue(DcmElement& element, std::string& bytes)
{
    const Uint32 length = element.getLengthField();
    bytes.clear();
    if (element.ident() == EVR_SQ || element.ident() == EVR_pixelSQ || length > INT32_MAX) {
        return false;
    }
    bytes.resize(length);
    if (length != 0 && element.getPartialValue(&bytes[0], 0, length).bad()) {
        return false;
    }
    if (typeOf(element.getVR()).type == kBasalttagText) {
        bytes.erase(bytes.find_last_not_of(std::string(" \0", 2)) + 1);
    }
    return true;
}

} // namespace DicomTags
