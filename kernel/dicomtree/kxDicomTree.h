#pragma once

#include "KXDicomTreeImagePropertyExtensionExport.h"
#include "kxImagePropertyExtension.h"
#include "TagwoodTree.h"

namespace kx {

/// The DICOM data set that an image was read from.
///
/// Its readers look tags up by keyword and show texts: the tree has a dictionary, and its texts are UTF-8.
class KXDICOMTREEIMAGEPROPERTYEXTENSION_EXPORT DicomTreeImagePropertyExtension : public ImagePropertyExtension
{
    KX_CLASS(DicomTreeImagePropertyExtension, ImagePropertyExtension)
public:
    DicomTreeImagePropertyExtension() = default;
    DicomTreeImagePropertyExtension(boost::shared_ptr<const Tagwood::Tree> tree, std::string fileName)
        : _tree(std::move(tree)), _fileName(std::move(fileName))
    {
    }

    boost::shared_ptr<const Tagwood::Tree> getDicomTagTree() const { return _tree; }
    const std::string& getFileName() const { return _fileName; }

    bool operator==(const ImagePropertyExtension& other) const override;
    /// Shares the tree.
    ImagePropertyExtension* clone() const override;
    std::string getValueText() const override { return _fileName; }

private:
    boost::shared_ptr<const Tagwood::Tree> _tree;
    std::string _fileName;
};

/// Null for an extension of another type, and for null.
KXDICOMTREEIMAGEPROPERTYEXTENSION_EXPORT boost::shared_ptr<const Tagwood::Tree>
getDicomTreeFromImagePropertyExtension(const ImagePropertyExtension* extension);

/// Reads "(0010,0020)", also without parentheses, without comma or with 0x. False for any other text.
KXDICOMTREEIMAGEPROPERTYEXTENSION_EXPORT bool getTagIdByATString(const std::string& text, Tagwood::TagId& id);
} // namespace kx
