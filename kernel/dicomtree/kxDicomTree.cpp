#include "kxDicomTree.h"

#include "kxModuleLibrary.h"

#include <algorithm>
#include <regex>

namespace kx {

KX_CLASS_SOURCE(DicomTreeImagePropertyExtension)

KX_MODULE_LIBRARY(KXDicomTreeImagePropertyExtension)
{
    DicomTreeImagePropertyExtension::initClass();
}

namespace {

bool areEqualTrees(const Tagwood::Tree& tree, const Tagwood::Tree& other)
{
    const auto tags = tree.getTags(Tagwood::ALL_TAGS);
    const auto otherTags = other.getTags(Tagwood::ALL_TAGS);
    return std::equal(
        tags->begin(), tags->end(), otherTags->begin(), otherTags->end(),
        [](const auto& one, const auto& two) { return *one.second == *two.second; });
}
} // namespace

bool DicomTreeImagePropertyExtension::operator==(const ImagePropertyExtension& other) const
{
    const auto* same = dynamic_cast<const DicomTreeImagePropertyExtension*>(&other);
    return same && _fileName == same->_fileName &&
           (_tree == same->_tree || (_tree && same->_tree && areEqualTrees(*_tree, *same->_tree)));
}

ImagePropertyExtension* DicomTreeImagePropertyExtension::clone() const
{
    return new DicomTreeImagePropertyExtension(*this);
}

boost::shared_ptr<const Tagwood::Tree> getDicomTreeFromImagePropertyExtension(const ImagePropertyExtension* extension)
{
    const auto* dicom = dynamic_cast<const DicomTreeImagePropertyExtension*>(extension);
    return dicom ? dicom->getDicomTagTree() : boost::shared_ptr<const Tagwood::Tree>();
}

bool getTagIdByATString(const std::string& text, Tagwood::TagId& id)
{
    static const std::regex pattern("\\(?(?:0x)?([0-9a-f]{4}),?(?:0x)?([0-9a-f]{4})\\)?", std::regex::icase);
    std::smatch parts;
    if (!std::regex_match(text, parts, pattern)) {
        return false;
    }
    id = Tagwood::TagId(parts.str(1) + ',' + parts.str(2));
    return true;
}
} // namespace kx
