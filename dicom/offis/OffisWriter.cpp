#include "OffisWriter.h"

#include "OffisDict.h"
#include "OffisLog.h"
#include "OffisOutput.h"
#include "OffisVr.h"
#include "TagwoodException.h"
#include "TagwoodUnicode.h"

#include "dcmtk/dcmdata/dcostrmf.h"
#include "dcmtk/dcmdata/dcpxitem.h"
#include "dcmtk/dcmdata/dctk.h"
#include "dcmtk/dcmdata/dcwcache.h"

#include <boost/make_shared.hpp>

#include <cstring>
#include <memory>

namespace Tagwood_OFFIS {

using namespace Tagwood;

namespace {

void check(const OFCondition& condition, const char* method)
{
    if (condition.bad()) {
        throw Exception(method, condition.text());
    }
}

/// The bytes of all values in a row, where DCMTK can read them as numbers.
class Numbers
{
public:
    Numbers(const Tag& tag, size_t width)
    {
        size_t size = 0;
        for (uint32_t i = 0; i < tag.numberOfValues(); ++i) {
            size += tag.getValueSize(i);
        }
        if (size % width) {
            throw Exception("OffisWriter::writeMessage", "values are shorter than their type");
        }
        _numbers.resize((size + 7) / 8);
        _count = static_cast<unsigned long>(size / width);
        char* at = reinterpret_cast<char*>(_numbers.data());
        for (uint32_t i = 0; i < tag.numberOfValues(); ++i) {
            const Value& value = tag.getValue(i);
            if (!value.isNull()) {
                memcpy(at, value.data(), value.size());
            }
            at += value.size();
        }
    }

    template <typename Number> const Number* as() const { return reinterpret_cast<const Number*>(_numbers.data()); }
    unsigned long count() const { return _count; }

private:
    std::vector<uint64_t> _numbers;
    unsigned long _count = 0;
};

/// Turns tags into DCMTK's elements.
class TagsToElements
{
public:
    TagsToElements(const IOParameter& parameters, const std::string& characterSet, E_TransferSyntax syntax)
        : _parameters(parameters), _characterSet(characterSet), _syntax(syntax)
    {
    }

    void fill(DcmFileFormat& file, const Tree& tree);

private:
    void fillItem(DcmItem& item, const Tree& tree);
    void setCharacterSet(DcmItem& item) const;
    void insert(DcmItem& item, const TagId& id, const Tag& tag);
    DcmEVR evrOf(const TagId& id, const Tag& tag) const;
    void putItems(DcmElement& element, const Tag& tag);
    void putFragments(DcmPixelData& pixelData, const Tag& tag) const;
    OFCondition putValues(DcmElement& element, const Tag& tag) const;

    const IOParameter& _parameters;
    const std::string& _characterSet;
    const E_TransferSyntax _syntax;
    int _depth = 0;
};

void TagsToElements::fill(DcmFileFormat& file, const Tree& tree)
{
    DcmDataset& dataSet = *file.getDataset();
    const auto tags = tree.getTags(ALL_TAGS);
    for (const auto& entry : *tags) {
        if (!_parameters.process(entry.second->info())) {
            continue;
        }
        insert(
            entry.first.groupId() == 0x0002 ? static_cast<DcmItem&>(*file.getMetaInfo()) : dataSet, entry.first,
            *entry.second);
    }
    setCharacterSet(dataSet);
}

void TagsToElements::setCharacterSet(DcmItem& item) const
{
    // Data sets in the default character set need no element for it.
    DcmElement* present = nullptr;
    if (_characterSet != Tagwood_Unicode::defaultCharacterSet()) {
        check(item.putAndInsertString(DCM_SpecificCharacterSet, _characterSet.c_str()), "OffisWriter::setCharacterSet");
    } else if (item.findAndGetElement(DCM_SpecificCharacterSet, present).good() && present->ident() == EVR_CS) {
        check(present->putString(""), "OffisWriter::setCharacterSet");
    }
}

void TagsToElements::fillItem(DcmItem& item, const Tree& tree)
{
    const auto tags = tree.getTags(ALL_TAGS);
    for (const auto& entry : *tags) {
        insert(item, entry.first, *entry.second);
    }
}

/// Representations that Tagwood lacks are written again where the dictionary tells them.
DcmEVR TagsToElements::evrOf(const TagId& id, const Tag& tag) const
{
    const Vr vr = tag.info().vr();
    if (vr != UN && vr != UT) {
        return evrFrom(vr);
    }
    const DcmEVR known = DcmTag(id.groupId(), id.elementId()).getEVR();
    const uint32_t width = known == EVR_OD || known == EVR_OV || known == EVR_SV || known == EVR_UV ? 8 : 1;
    const bool isNewer = vr == UN ? width == 8 : known == EVR_UC || known == EVR_UR;
    return isNewer && tag.getValueSize() % width == 0 ? known : evrFrom(vr);
}

void TagsToElements::insert(DcmItem& item, const TagId& id, const Tag& tag)
{
    try {
        DcmElement* made = nullptr;
        const DcmTag dcmTag(id.groupId(), id.elementId(), DcmVR(evrOf(id, tag)));
        check(DcmItem::newDicomElementWithVR(made, dcmTag), "OffisWriter::insert");
        std::unique_ptr<DcmElement> element(made);
        DcmPixelData* pixelData = id == pixelDataId ? dynamic_cast<DcmPixelData*>(made) : nullptr;
        if (tag.isSequence()) {
            putItems(*element, tag);
        } else if (pixelData && (tag.numberOfValues() > 1 || (_depth == 0 && DcmXfer(_syntax).isEncapsulated()))) {
            putFragments(*pixelData, tag);
        } else if (tag.numberOfValues()) {
            check(putValues(*element, tag), "OffisWriter::insert");
        }
        check(item.insert(element.get(), OFTrue), "OffisWriter::insert");
        element.release();
    } catch (const Exception& exception) {
        throw Exception(exception, "OffisWriter::writeMessage", "cannot write " + id.toString());
    }
}

void TagsToElements::putItems(DcmElement& element, const Tag& tag)
{
    if (++_depth > 256) {
        throw Exception("OffisWriter::putItems", "sequences are nested deeper than 256 levels");
    }
    DcmSequenceOfItems& sequence = static_cast<DcmSequenceOfItems&>(element);
    for (const boost::shared_ptr<Tree>& tree : tag.sequenceItems()) {
        if (!tree) {
            throw Exception("OffisWriter::putItems", "an item is null");
        }
        auto item = std::make_unique<DcmItem>();
        fillItem(*item, *tree);
        check(sequence.append(item.get()), "OffisWriter::putItems");
        item.release();
    }
    --_depth;
}

void TagsToElements::putFragments(DcmPixelData& pixelData, const Tag& tag) const
{
    if (!DcmXfer(_syntax).isEncapsulated()) {
        throw Exception(
            "OffisWriter::putFragments",
            std::string("compressed pixel data do not go with ") + DcmXfer(_syntax).getXferName());
    }
    auto sequence = std::make_unique<DcmPixelSequence>(DcmTag(DCM_PixelData, EVR_OB));
    for (uint32_t i = 0; i < tag.numberOfValues(); ++i) {
        auto item = std::make_unique<DcmPixelItem>(DcmTag(DCM_PixelItemTag, EVR_OB));
        const Value& value = tag.getValue(i);
        if (!value.isNull()) {
            check(item->putUint8Array(value.data(), value.size()), "OffisWriter::putFragments");
        }
        check(sequence->insert(item.get()), "OffisWriter::putFragments");
        item.release();
    }
    pixelData.putOriginalRepresentation(_syntax, nullptr, sequence.release());
}

OFCondition TagsToElements::putValues(DcmElement& element, const Tag& tag) const
{
    const auto put = [&](size_t width, auto method, auto number) {
        const Numbers numbers(tag, width);
        return (element.*method)(numbers.as<decltype(number)>(), numbers.count());
    };
    switch (element.getVR()) {
    case EVR_SS:
        return put(2, &DcmElement::putSint16Array, Sint16());
    case EVR_US:
    case EVR_OW:
        return put(2, &DcmElement::putUint16Array, Uint16());
    case EVR_AT:
        return put(4, &DcmElement::putUint16Array, Uint16());
    case EVR_SL:
        return put(4, &DcmElement::putSint32Array, Sint32());
    case EVR_UL:
    case EVR_OL:
        return put(4, &DcmElement::putUint32Array, Uint32());
    case EVR_FL:
    case EVR_OF:
        return put(4, &DcmElement::putFloat32Array, Float32());
    case EVR_FD:
    case EVR_OD:
        return put(8, &DcmElement::putFloat64Array, Float64());
    case EVR_OB:
    case EVR_UN:
        return put(1, &DcmElement::putUint8Array, Uint8());
    case EVR_OV:
    case EVR_UV: {
        const Numbers numbers(tag, 8);
        return static_cast<DcmUnsigned64bitVeryLong&>(element).putUint64Array(numbers.as<Uint64>(), numbers.count());
    }
    case EVR_SV: {
        const Numbers numbers(tag, 8);
        return static_cast<DcmSigned64bitVeryLong&>(element).putSint64Array(numbers.as<Sint64>(), numbers.count());
    }
    default: {
        const std::string text = tag.toString();
        return element.putString(text.data(), Uint32(text.size()));
    }
    }
}

/// The identifier of the transfer syntax. One that the enumeration lacks stands in the data set itself.
std::string syntaxIdentifier(const Message& message)
{
    const E_TransferSyntax syntax = xferFrom(message.syntax());
    if (syntax != EXS_Unknown) {
        return DcmXfer(syntax).getXferID();
    }
    const boost::shared_ptr<const Tag> tag = message.tags()->getTag(transferSyntaxId, ALL_TAGS);
    return tag && tag->numberOfValues() ? tag->toString(0) : std::string();
}

/// Syntaxes that DCMTK doesn't know are explicit little endian ones with compressed pixels.
E_TransferSyntax encodingOf(const std::string& identifier)
{
    const E_TransferSyntax known = DcmXfer(identifier.c_str()).getXfer();
    return known == EXS_Unknown ? EXS_JPEG2000 : known;
}

OFCondition writeFormat(DcmFileFormat& format, DcmOutputStream& stream, const std::string& syntax)
{
    const E_TransferSyntax encoding = encodingOf(syntax);
    E_FileWriteMode mode = EWM_updateMeta;
    if (syntax != DcmXfer(encoding).getXferID()) {
        const OFCondition condition = format.validateMetaInfo(encoding, mode);
        if (condition.bad()) {
            return condition;
        }
        DcmMetaInfo& metaInfo = *format.getMetaInfo();
        metaInfo.putAndInsertString(DCM_TransferSyntaxUID, syntax.c_str());
        metaInfo.computeGroupLengthAndPadding(EGL_withGL, EPD_noChange, EXS_LittleEndianExplicit, EET_UndefinedLength);
        mode = EWM_dontUpdateMeta;
    }
    DcmWriteCache cache;
    format.transferInit();
    const OFCondition condition =
        format.write(stream, encoding, EET_UndefinedLength, &cache, EGL_recalcGL, EPD_noChange, 0, 0, 0, mode);
    format.transferEnd();
    if (condition.bad()) {
        return condition;
    }
    stream.flush();
    return stream.status();
}
} // namespace

void OffisWriter::writeMessage(
    const boost::shared_ptr<const IOParameter>& parameters, boost::shared_ptr<Message> message)
{
    const std::string name = parameters->fileName();
    const auto fail = [&name](const std::string& why) {
        throw Exception("OffisWriter::writeMessage", "cannot write " + name + ": " + why);
    };
    const Message& constMessage = *message;
    if (!constMessage.tags()) {
        fail("the message has no tags");
    }
    const std::string syntax = syntaxIdentifier(constMessage);
    if (syntax.empty()) {
        fail("the message has no transfer syntax");
    }

    takeOverLog();
    DcmFileFormat format;
    TagsToElements(*parameters, message->specificCharacterSet(), encodingOf(syntax)).fill(format, *constMessage.tags());

    OffisOutput output(name);
    FILE* const file = output.openStream();
    DcmOutputFileStream stream(file); // closes it
    const OFCondition condition = writeFormat(format, stream, syntax);
    if (condition.bad()) {
        fail(condition.text());
    }
    output.commit(file);
}

boost::shared_ptr<Writer> OffisWriter::cloneForDict(const boost::shared_ptr<const Dict>& dict) const
{
    return boost::make_shared<OffisWriter>(dict);
}

void OffisWriter::registerPrototype()
{
    setPrototype(boost::make_shared<OffisWriter>());
}
} // namespace Tagwood_OFFIS
