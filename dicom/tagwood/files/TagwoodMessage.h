#pragma once

#include "TagwoodTransferSyntax.h"
#include "TagwoodTree.h"

namespace Tagwood {

/// A tag tree with the encoding and the character set that go with it: what readers give and writers take.
class TAGWOOD_EXPORT Message : public Tagwood_Serialization::Serializable, public Tagwood_Serialization::Deserializable
{
public:
    Message();
    Message(const std::string& characterSet, TransferSyntax syntax);
    Message(const Message& other);
    /// Copies the other's tree; without one this message keeps its own.
    Message& operator=(const Message& other);

    TransferSyntax syntax() const { return _syntax; }
    /// Null when the tree may only be read.
    boost::shared_ptr<Tree> tags() { return _tags; }
    boost::shared_ptr<const Tree> tags() const { return _constTags; }
    void setTags(boost::shared_ptr<Tree> tags);
    void setTags(boost::shared_ptr<const Tree> tags);
    /// Of the file that was read, also where the tree goes without them.
    bool hasPixels() const { return _hasPixels; }
    void setHasPixels(bool hasPixels) { _hasPixels = hasPixels; }

    /// What the tree's own tag (0008,0005) says; conversions don't change it.
    std::string specifiedCharacterSet() const;
    /// The character set of the tree's texts.
    std::string specificCharacterSet();
    /// Converts between ISO_IR 6, ISO_IR 100 and ISO_IR 192; throws for others and changes nothing then.
    void convertToCharacterSet(const std::string& characterSet);

    void toStream(std::ostream& stream) const;
    void fromStream(std::istream& stream);
    void serializeX(Tagwood_Serialization::Sink& sink) const override;
    void deserializeX(Tagwood_Serialization::Source& source) override;

private:
    std::string _characterSet;
    TransferSyntax _syntax = IMPLICIT_LITTLE_ENDIAN;
    bool _hasPixels = false;
    boost::shared_ptr<Tree> _tags;
    boost::shared_ptr<const Tree> _constTags;
};
} // namespace Tagwood
