/*
 * Reads a DICOM file into a Message. parseDicom() fills a DcmFileFormat, then ElementsToTags walks
 * through the meta information and the data set and recurses into sequences to build trees of
 * tags. readMessage() takes the whole file, while readSimilar() parses only what differs from an
 * earlier file and completes the tree with that file's tags. Both go through read(), which puts
 * the file name into the exceptions it throws.
 */
#include "OffisReader.h"

#include "OffisDict.h"
#include "OffisHeader.h"
#include "OffisInput.h"
#include "OffisLog.h"
#include "OffisTexts.h"
#include "OffisVr.h"
#include "TagwoodException.h"
#include "TagwoodUnicode.h"

#include "dcmtk/dcmdata/dcfcache.h"
#include "dcmtk/dcmdata/dcpxitem.h"
#include "dcmtk/dcmdata/dctk.h"

#include <boost/make_shared.hpp>

namespace Tagwood_OFFIS {

using namespace Tagwood;

namespace {

TagId idOf(const DcmObject& object)
{
    return TagId(object.getGTag(), object.getETag());
}

/// Elements or items of a container, which it finds in constant time only in this order.
template <typename Visitor> void forEach(DcmObject& container, const Visitor& visit)
{
    for (DcmObject* object = nullptr; (object = container.nextInContainer(object));) {
        visit(*object);
    }
}

/// Turns DCMTK's elements into tags.
class ElementsToTags
{
public:
    ElementsToTags(const IOParameter& parameters, const boost::shared_ptr<const Dict>& dict, SharedInfos& infos)
        : _parameters(parameters), _dict(dict), _infos(infos)
    {
    }

    void convertDataSet(DcmFileFormat& file, Message& message);

private:
    void convertItem(DcmItem& item, Tree& tree, OffisTexts& texts);
    void convertNested(DcmItem& item, Tree& tree, OffisTexts& texts);
    boost::shared_ptr<Tag> convertElement(DcmElement& element, OffisTexts& texts);
    void convertSequence(DcmSequenceOfItems& sequence, Tag& tag, OffisTexts& texts);
    void convertText(DcmElement& element, Tag& tag, OffisTexts& texts);
    void convertBytes(DcmElement& element, Tag& tag);
    void convertPixelData(DcmPixelData& pixelData, Tag& tag);
    void copyBytes(DcmElement& element, Uint32 offset, Uint32 size, Value& value);

    // This and the next two members are references, so the object must not outlive the
    // constructor's arguments; read() uses it as a temporary.
    const IOParameter& _parameters;
    const boost::shared_ptr<const Dict>& _dict;
    SharedInfos& _infos;
    // Lets DCMTK go on with the stream it has open when a value is fetched from the file piece by
    // piece.
    DcmFileCache _cache;
    bool _isSigned = false;
    bool _hasPixels = false;
    // 0 for the meta information and the data set themselves, one more within each sequence.
    int _depth = 0;
};

// Several values come as one string with backslashes between them. An element that is missing,
// empty or not of type CS gives an empty string.
std::string characterSetOf(DcmItem& item)
{
    DcmElement* element = nullptr;
    OFString text;
    // A value of unknown representation would come as hexadecimal digits.
    if (item.findAndGetElement(DCM_SpecificCharacterSet, element).good() && element->ident() == EVR_CS) {
        element->getOFStringArray(text);
    }
    return std::string(text.c_str(), text.size());
}

// Normally the syntax with which DCMTK read the data set, also when the meta information names
// none. If it names one that DCMTK does not know, the result is invalid instead of the syntax
// DCMTK fell back on.
TransferSyntax syntaxOf(DcmFileFormat& file)
{
    OFString uid;
    const bool isNamed = file.getMetaInfo()->findAndGetOFString(DCM_TransferSyntaxUID, uid).good() && !uid.empty();
    const bool isKnown = !isNamed || DcmXfer(uid.c_str()).getXfer() != EXS_Unknown;
    return isKnown ? syntaxFrom(file.getDataset()->getOriginalXfer()) : INVALID_TRANSFER_SYNTAX;
}

void ElementsToTags::convertDataSet(DcmFileFormat& file, Message& message)
{
    DcmDataset& dataSet = *file.getDataset();
    // Signedness and character set must be known before the first element is converted, since
    // convertElement() uses both.
    _isSigned = hasSignedPixels(dataSet);
    OffisTexts texts(characterSetOf(dataSet), _parameters.isUTF8());
    message = Message(texts.isToUTF8() ? Tagwood_Unicode::UTF8CharacterSet() : texts.characterSet(), syntaxOf(file));
    const auto tree = boost::make_shared<Tree>();
    tree->setDict(_dict);
    tree->tags().reserve(file.getMetaInfo()->card() + dataSet.card());
    convertItem(*file.getMetaInfo(), *tree, texts);
    convertItem(dataSet, *tree, texts);
    message.setTags(tree);
    // Only final now, because convertItem() sets it on the way.
    message.setHasPixels(_hasPixels);
}

void ElementsToTags::convertItem(DcmItem& item, Tree& tree, OffisTexts& texts)
{
    forEach(item, [&](DcmObject& object) {
        const TagId id = idOf(object);
        // Only at the top level: an icon within a sequence may have pixel data of its own, which
        // neither count as the pixels of the message nor are left out of a header.
        if (_depth == 0 && id.groupId() == pixelDataId.groupId()) {
            // Element 0 is the length of the group and no sign of pixels. Compressed data of
            // undefined length count, as their length field is not 0.
            _hasPixels |= id.elementId() != 0 && static_cast<DcmElement&>(object).getLengthField() != 0;
            if (_parameters.isHeaderOnly()) {
                return;
            }
        }
        try {
            if (const boost::shared_ptr<Tag> tag = convertElement(static_cast<DcmElement&>(object), texts)) {
                tree.addTag(id, tag);
            }
        } catch (const Exception& exception) {
            // Nested items pass through here too, so an error deep inside is wrapped once per
            // level, each time with the id at that level.
            throw Exception(exception, "ElementsToTags::convertItem", "cannot read " + id.toString());
        }
    });
}

void ElementsToTags::convertNested(DcmItem& item, Tree& tree, OffisTexts& texts)
{
    tree.setDict(_dict);
    tree.tags().reserve(item.card());
    const std::string own = characterSetOf(item);
    // An item without a character set takes that of the data around it. One with a different set
    // gets its own converter, which then holds for the items nested in it as well.
    if (own.empty() || own == texts.characterSet()) {
        convertItem(item, tree, texts);
    } else {
        OffisTexts ownTexts(own, texts.isToUTF8());
        convertItem(item, tree, ownTexts);
    }
}

boost::shared_ptr<Tag> ElementsToTags::convertElement(DcmElement& element, OffisTexts& texts)
{
    const TagId id = idOf(element);
    const boost::shared_ptr<const TagInfo> info = _infos.infoFor(id, vrFrom(representationOf(element, _isSigned)));
    // The filter works at the top level only; a sequence that passes it is converted with all its
    // contents.
    if (_depth == 0 && !_parameters.process(*info)) {
        return boost::shared_ptr<Tag>();
    }

    const auto tag = boost::make_shared<Tag>(info);
    if (element.ident() == EVR_SQ) {
        convertSequence(static_cast<DcmSequenceOfItems&>(element), *tag, texts);
    } else if (DcmPixelData* pixelData = id == pixelDataId ? dynamic_cast<DcmPixelData*>(&element) : nullptr) {
        convertPixelData(*pixelData, *tag);
    } else if (element.getLengthField() == 0) {
        // An empty element still becomes a tag, just without a value.
        return tag;
    } else if (id == characterSetId && info->vr() == CS && texts.isToUTF8()) {
        // The texts are converted, so the tag must name UTF-8 and not the set of the file. This
        // has to come before the branch for strings, which would copy the old name.
        tag->addValue(Tagwood_Unicode::UTF8CharacterSet());
    } else if (isType(info->vr(), VRC_STRING)) {
        convertText(element, *tag, texts);
    } else {
        convertBytes(element, *tag);
    }
    return tag;
}

void ElementsToTags::convertSequence(DcmSequenceOfItems& sequence, Tag& tag, OffisTexts& texts)
{
    // Limits the recursion through convertNested(), convertItem() and convertElement(): level 256
    // is still read, level 257 throws. The counter then stays raised, which does no harm because
    // the exception ends the whole conversion.
    if (++_depth > 256) {
        throw Exception("ElementsToTags::convertSequence", "sequences are nested deeper than 256 levels");
    }
    forEach(sequence, [&](DcmObject& item) {
        const auto tree = boost::make_shared<Tree>();
        convertNested(static_cast<DcmItem&>(item), *tree, texts);
        tag.addSequenceItem(tree);
    });
    --_depth;
}

// Adds one value that ends with a zero byte, so "AB" takes 3 bytes and an empty text 1.
void addText(Tag& tag, const char* text, size_t length)
{
    Value& value = tag.addValue();
    value.setSize(uint32_t(length + 1)); // all zero
    memcpy(value.data(), text, length);
}

void ElementsToTags::convertText(DcmElement& element, Tag& tag, OffisTexts& texts)
{
    const std::string text = texts.textOf(element, tag.info().isCodedString());
    const Vr vr = tag.info().vr();
    if (text.empty()) {
        return;
    }
    size_t start = 0;
    // In these types a backslash is an ordinary character, so the text stays one value. Elsewhere
    // it separates values, and empty ones are kept: A\\B gives "A", "" and "B", the last one being
    // added behind the loop.
    if (vr != LT && vr != ST && vr != UT) {
        for (size_t end; (end = text.find('\\', start)) != std::string::npos; start = end + 1) {
            addText(tag, &text[start], end - start);
        }
    }
    addText(tag, &text[start], text.size() - start);
}

void ElementsToTags::copyBytes(DcmElement& element, Uint32 offset, Uint32 size, Value& value)
{
    value.setSize(size);
    // An empty item of compressed pixel data, such as a table without offsets, ends here as a
    // value of size 0.
    if (size == 0) {
        return;
    }
    // The bytes come in little-endian order, whatever the order in the file.
    const OFCondition condition = element.getPartialValue(value.data(), offset, size, &_cache, EBO_LittleEndian);
    if (condition.bad()) {
        throw Exception("ElementsToTags::copyBytes", condition.text());
    }
}

void ElementsToTags::convertBytes(DcmElement& element, Tag& tag)
{
    const Uint32 length = element.getLengthField();
    // The mark for an undefined length is 0xffffffff, which would be taken for a real size below.
    if (length == DCM_UndefinedLength) {
        throw Exception("ElementsToTags::convertBytes", "the value has no length");
    }
    // Types not listed below, such as OB, OW and UN, keep all their bytes in one value. The length
    // must not be 0, or the loop would never advance; both callers see to that.
    Uint32 width = length;
    switch (tag.info().vr()) {
    case SS:
    case US:
        width = 2;
        break;
    case AT:
    case SL:
    case UL:
    case FL:
        width = 4;
        break;
    case FD:
        width = 8;
        break;
    default:
        break;
    }
    // Subtracting avoids an overflow near the upper limit, as offset never exceeds length. With 5
    // bytes of US, values start at 0 and 2, and the single byte left over is not copied.
    for (Uint32 offset = 0; length - offset >= width; offset += width) {
        copyBytes(element, offset, width, tag.addValue());
    }
}

/// Compressed pixel data have a value for each of their items, the first one being the table of offsets.
void ElementsToTags::convertPixelData(DcmPixelData& pixelData, Tag& tag)
{
    E_TransferSyntax syntax = EXS_Unknown;
    const DcmRepresentationParameter* parameter = nullptr;
    DcmPixelSequence* items = nullptr;
    pixelData.getOriginalRepresentationKey(syntax, parameter);
    // DCMTK takes a syntax that is newer than itself for an uncompressed one, but reads the items all the same.
    if (pixelData.getEncapsulatedRepresentation(syntax, parameter, items).bad() || !items) {
        // Uncompressed pixels are copied like other bytes; without any, the tag stays without a
        // value.
        if (pixelData.getLengthField()) {
            convertBytes(pixelData, tag);
        }
        return;
    }
    forEach(*items, [&](DcmObject& object) {
        DcmPixelItem& item = static_cast<DcmPixelItem&>(object);
        // An empty item gets a value too, so that the position of a value remains that of its
        // item.
        copyBytes(item, 0, item.getLengthField(), tag.addValue());
    });
}

/// Where a file is damaged: the last element that was found, in a sequence the innermost one of three levels.
std::string lastElement(DcmItem& item, int level = 0)
{
    if (item.card() == 0) {
        return std::string();
    }
    DcmElement* element = item.getElement(item.card() - 1);
    const std::string id = idOf(*element).toString();
    if (element->ident() != EVR_SQ || level == 3) {
        return id;
    }
    DcmSequenceOfItems& sequence = static_cast<DcmSequenceOfItems&>(*element);
    const std::string inner = sequence.card() ? lastElement(*sequence.getItem(sequence.card() - 1), level + 1) : "";
    // For element A in the second and last item of sequence S this gives "A in item 2 of S". If
    // that item has no element yet, S alone is named.
    return inner.empty() ? id : inner + " in item " + std::to_string(sequence.card()) + " of " + id;
}

std::string complaint(DcmFileFormat& file, const OFCondition& condition)
{
    // The meta information precedes the data set, so it tells the place only while the data set is
    // still empty.
    std::string where = lastElement(*file.getDataset());
    if (where.empty()) {
        where = lastElement(*file.getMetaInfo());
    }
    const char* const what = isCutShort(condition) ? "the file ends too early" : condition.text();
    return (where.empty() ? "" : " near " + where) + ": " + what;
}
} // namespace

OffisReader::OffisReader() : _infos(boost::make_shared<SharedInfos>()) {}

OffisReader::OffisReader(const boost::shared_ptr<const Dict>& dict, const boost::shared_ptr<SharedInfos>& infos)
    : Reader(dict), _infos(infos)
{
}

boost::shared_ptr<Message> OffisReader::readMessage(const boost::shared_ptr<const IOParameter>& parameters)
{
    // Must precede the parsing, so that DCMTK's remarks reach the handler.
    takeOverLog();
    return read(std::make_shared<OffisInput>(parameters->fileName()), *parameters);
}

boost::shared_ptr<Message>
OffisReader::read(const std::shared_ptr<DicomInput>& input, const IOParameter& parameters) const
{
    const std::string name = parameters.fileName();
    DcmFileFormat file;
    const OFCondition condition = parseDicom(input, file);
    if (condition.bad()) {
        throw Exception("OffisReader::readMessage", "cannot read " + name + complaint(file, condition));
    }
    const auto message = boost::make_shared<Message>();
    // ElementsToTags refers to this very pointer, so it needs a variable that lives through the
    // conversion.
    const boost::shared_ptr<const Dict> ownDict = dict();
    try {
        ElementsToTags(parameters, ownDict, *_infos).convertDataSet(file, *message);
    } catch (const Exception& exception) {
        throw Exception(exception, "OffisReader::readMessage", "cannot read " + name);
    }
    return message;
}

/// Most of a header is the same throughout a series, so only the rest goes through DCMTK.
boost::shared_ptr<Message> OffisReader::readSimilar(const boost::shared_ptr<const IOParameter>& parameters)
{
    takeOverLog();
    const auto input = std::make_shared<OffisInput>(parameters->fileName());
    const auto header = boost::make_shared<OffisHeader>(*input);
    // Without an earlier header there are no changes to go by, and the whole file is read below.
    const std::vector<DicomSpan> changes = _last ? header->changesFrom(*_last) : std::vector<DicomSpan>();
    // Held from here on because a failed attempt may have to take its remarks back. The others go
    // to the handler when this method is left, even by an exception.
    HeldRemarks remarks;
    boost::shared_ptr<Message> message;
    if (!changes.empty()) {
        try {
            message = read(std::make_shared<DicomExcerpt>(input, changes), *parameters);
            // So far the tree has only the changed elements; complete() merges them with the known
            // ones in the order of the file.
            message->setTags(header->complete(*message->tags(), *_last));
        } catch (const Exception&) {
            // Reading all of it tells what is wrong.
            message.reset();
            remarks.drop();
        }
    }
    if (!message) {
        message = read(input, *parameters);
    }
    // Remarks on a tag are due for each file that has it.
    if (header->isComparable() && remarks.isEmpty()) {
        // These include the tags taken over from the file before, so the next file can get them
        // from this header alone. When the condition fails, _last keeps the earlier header, whose
        // bytes and tags still belong together.
        header->setTags(message->tags()->tags());
        _last = header;
    }
    return message;
}

boost::shared_ptr<Reader> OffisReader::cloneForDict(const boost::shared_ptr<const Dict>& dict) const
{
    // The clone has no _last, so its first readSimilar() reads a whole file.
    return boost::make_shared<OffisReader>(dict, _infos);
}

void OffisReader::registerPrototype()
{
    setPrototype(boost::make_shared<OffisReader>());
}
} // namespace Tagwood_OFFIS
