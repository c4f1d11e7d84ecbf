/*
 * Keeps a tag tree together with the character set and transfer syntax that go with it, converts
 * its texts, and writes and reads the three in two stream formats. Both tree pointers refer to the
 * same tree: _constTags serves all reading, while _tags is set only when the tree may be changed,
 * which a conversion needs. The setTags() overloads keep the pair in step.
 */
#include "TagwoodMessage.h"

#include "TagwoodException.h"
#include "TagwoodRecords.h"
#include "TagwoodUnicode.h"
#include "TagwoodUtils.h"

#include <boost/make_shared.hpp>

#include <istream>

using Tagwood_Serialization::RecordType;

namespace Tagwood {

namespace {

const TagId specificCharacterSetId(0x0008, 0x0005);

bool isConvertible(const std::string& characterSet)
{
    return characterSet == Tagwood_Unicode::defaultCharacterSet() ||
           characterSet == Tagwood_Unicode::isoLatin1CharacterSet() ||
           characterSet == Tagwood_Unicode::UTF8CharacterSet();
}

// Takes 64 bits so that the range is checked before the number is narrowed. Both -1 and
// JPEG_2000_MC + 1 give INVALID_TRANSFER_SYNTAX.
TransferSyntax syntaxOf(int64_t number)
{
    return number >= 0 && number <= JPEG_2000_MC ? TransferSyntax(number) : INVALID_TRANSFER_SYNTAX;
}
} // namespace

Message::Message() : _characterSet(Tagwood_Unicode::defaultCharacterSet()) {}

Message::Message(const std::string& characterSet, TransferSyntax syntax) : _characterSet(characterSet), _syntax(syntax)
{
}

Message::Message(const Message& other) : Serializable(), Deserializable()
{
    *this = other;
}

Message& Message::operator=(const Message& other)
{
    // Otherwise the tree would be replaced by a copy of itself, and pointers got from tags() would
    // no longer lead to the message's tree.
    if (this == &other) {
        return *this;
    }
    _characterSet = other._characterSet;
    _syntax = other._syntax;
    _hasPixels = other._hasPixels;
    if (other._constTags) {
        setTags(other._constTags->copy());
    }
    return *this;
}

void Message::setTags(boost::shared_ptr<Tree> tags)
{
    // Has to come before the swap, which leaves the former tree in the parameter.
    _constTags = tags;
    _tags.swap(tags);
}

void Message::setTags(boost::shared_ptr<const Tree> tags)
{
    _constTags.swap(tags);
    _tags.reset();
}

std::string Message::specifiedCharacterSet() const
{
    const boost::shared_ptr<const Tag> tag =
        _constTags ? _constTags->getTag(specificCharacterSetId, ALL_TAGS) : boost::shared_ptr<const Tag>();
    return tag ? tag->toString() : std::string();
}

std::string Message::specificCharacterSet()
{
    // An empty name means that it isn't known yet. Once filled it isn't looked up again; it stays
    // empty when the tree names no set.
    if (_characterSet.empty()) {
        _characterSet = specifiedCharacterSet();
    }
    return _characterSet;
}

void Message::convertToCharacterSet(const std::string& characterSet)
{
    if (!_tags || specificCharacterSet() == characterSet) {
        return;
    }
    const std::string from = _characterSet.empty() ? Tagwood_Unicode::defaultCharacterSet() : _characterSet;
    // Both names are checked before the tree is touched. Equal names have returned above, so even
    // an unsupported set passes when the texts already have it.
    for (const std::string& set : {from, characterSet}) {
        if (!isConvertible(set)) {
            throw Exception("Message::convertToCharacterSet", "UNSUPPORTED CHARACTERSET " + set);
        }
    }
    _tags->convertCharacterSet(from, characterSet);
    _characterSet = characterSet;
}

void Message::toStream(std::ostream& stream) const
{
    Tagwood_Utils::toStream(stream, _characterSet);
    Tagwood_Utils::toStream(stream, int(_syntax));
    Tagwood_Utils::toStream(stream, bool(_constTags));
    if (_constTags) {
        _constTags->toStream(stream);
    }
}

void Message::fromStream(std::istream& stream)
{
    *this = Message();
    // Assigning an empty message leaves the tree in place, so both pointers are cleared here.
    _tags.reset();
    _constTags.reset();
    std::string characterSet;
    int syntax = INVALID_TRANSFER_SYNTAX;
    bool holdsTags = false;
    Tagwood_Utils::fromStream(stream, characterSet);
    Tagwood_Utils::fromStream(stream, syntax);
    Tagwood_Utils::fromStream(stream, holdsTags);
    if (holdsTags) {
        const auto tags = boost::make_shared<Tree>();
        tags->fromStream(stream);
        setTags(tags);
    }
    _characterSet = characterSet;
    _syntax = syntaxOf(syntax);
}

void Message::serializeX(Tagwood_Serialization::Sink& sink) const
{
    // Unlike toStream(), this format has no flag for a missing tree.
    if (!_constTags) {
        throw Exception("Message::serializeX", "the message has no tags");
    }
    Tagwood_Serialization::writeBuffered(sink, [this](Tagwood_Serialization::Sink& buffer) {
        writeText(buffer, _characterSet);
        writeRecord(buffer, RecordType::Enumeration, _syntax);
        _constTags->serializeX(buffer);
    });
}

void Message::deserializeX(Tagwood_Serialization::Source& source)
{
    _characterSet = readText(source);
    _syntax = syntaxOf(readRecord(source, RecordType::Enumeration));
    const auto tags = boost::make_shared<Tree>();
    setTags(tags);
    tags->deserializeX(source);
}
} // namespace Tagwood
