#include "TestFolders.h"

#include "TagwoodException.h"
#include "TagwoodReader.h"
#include "TagwoodWriter.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcpxitem.h"
#include "dcmtk/dcmdata/dctk.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using namespace Tagwood;
namespace fs = std::filesystem;

namespace {

/// Small files of this test, and large ones where this machine has them.
std::vector<std::string> dicomFiles()
{
    const fs::path source = sourceFolder();
    std::vector<std::string> files;
    for (const fs::path& folder : {source / "platform/dicom/tests/data", source / "../shared/data/dicom",
                                   source / "../../shared/data/dicom"}) {
        if (!fs::exists(folder))
            continue;
        for (const auto& entry : fs::recursive_directory_iterator(folder))
            if (entry.path().extension() == ".dcm")
                files.push_back(entry.path());
    }
    if (const char* more = getenv("ORVANE_MORE_DICOM"))
        for (const auto& entry : fs::recursive_directory_iterator(more))
            if (entry.is_regular_file())
                files.push_back(entry.path());
    return files;
}

boost::shared_ptr<Message> read(const std::string& file, bool headerOnly = false, bool utf8 = false)
{
    const auto reader = Reader::create(Dict::singleton(nullptr));
    return reader->readMessage(IOParameter::create(file, false, headerOnly, utf8));
}

void write(const std::string& file, const boost::shared_ptr<Message>& message)
{
    Writer::create(Dict::singleton(nullptr))->writeMessage(IOParameter::create(file, true, true, true), message);
}

std::string bytesOf(DcmElement& element)
{
    DcmPixelData* pixelData = dynamic_cast<DcmPixelData*>(&element);
    if (pixelData && pixelData->getLengthField() == DCM_UndefinedLength) {
        E_TransferSyntax syntax = EXS_Unknown;
        const DcmRepresentationParameter* parameter = nullptr;
        DcmPixelSequence* items = nullptr;
        pixelData->getOriginalRepresentationKey(syntax, parameter);
        pixelData->getEncapsulatedRepresentation(syntax, parameter, items);
        std::string bytes;
        for (unsigned long i = 0; i < items->card(); ++i) {
            DcmPixelItem* item = nullptr;
            items->getItem(item, i);
            bytes += bytesOf(*item);
        }
        return bytes;
    }
    std::string bytes(element.getLengthField(), '\0');
    if (!bytes.empty())
        element.getPartialValue(bytes.data(), 0, Uint32(bytes.size()), nullptr, EBO_LittleEndian);
    return bytes;
}

std::string bytesOf(const Tag& tag)
{
    std::string bytes;
    for (unsigned i = 0; i < tag.numberOfValues(); ++i)
        bytes.append(reinterpret_cast<const char*>(tag.getValue(i).data()), tag.getValueSize(i));
    return bytes;
}

/// Every element with the value that DCMTK shows for it.
void expectSame(DcmItem& item, const Tree& tree, const std::string& where)
{
    for (DcmObject* object = nullptr; (object = item.nextInContainer(object));) {
        DcmElement& element = static_cast<DcmElement&>(*object);
        const TagId id(element.getGTag(), element.getETag());
        SCOPED_TRACE(where + id.toString());
        const boost::shared_ptr<const Tag> tag = tree.getTag(id, ALL_TAGS);
        ASSERT_TRUE(tag);
        if (element.ident() == EVR_SQ) {
            DcmSequenceOfItems& sequence = static_cast<DcmSequenceOfItems&>(element);
            ASSERT_EQ(tag->numberOfSequenceItems(), sequence.card());
            for (unsigned i = 0; i < sequence.card(); ++i)
                expectSame(*sequence.getItem(i), *tag->sequenceItems()[i], where + id.toString());
            continue;
        }
        const std::string vr = DcmVR(element.getVR()).getValidVRName();
        const bool isKnown = isValidVrStr(vr);
        if (isKnown && element.getVR() != EVR_xs) {
            EXPECT_EQ(toString(tag->info().vr()), vr);
        }
        if (isType(tag->info().vr(), VRC_BINARY) || tag->info().vr() == OF || tag->info().vr() == OL) {
            EXPECT_TRUE(bytesOf(*tag) == bytesOf(element));
        } else if (tag->info().vr() == FL || tag->info().vr() == FD) {
            ASSERT_EQ(tag->numberOfValues(), element.getVM());
            for (unsigned i = 0; i < tag->numberOfValues(); ++i) {
                Float64 number = 0;
                Float32 single = 0;
                if (element.getFloat64(number, i).bad() && element.getFloat32(single, i).good())
                    number = single;
                EXPECT_EQ(tag->toDouble(i), number);
            }
        } else {
            OFString text;
            element.getOFStringArray(text, OFFalse);
            EXPECT_EQ(tag->toString(), std::string(text.c_str()));
        }
    }
}

/// But for what writing makes anew: group 0002, and lengths of groups.
void expectSame(const Tree& tree, const Tree& other, const std::string& where)
{
    const TagId first(0x0003, 0);
    const TagId last(0xffff, 0xffff);
    const auto ids = tree.tagIds(first, last, ALL_TAGS);
    EXPECT_EQ(ids->size(), other.tagIds(first, last, ALL_TAGS)->size()) << where;
    for (const TagId& id : *ids) {
        SCOPED_TRACE(where + id.toString());
        const auto tag = tree.getTag(id, ALL_TAGS);
        const auto counterpart = other.getTag(id, ALL_TAGS);
        if (id.elementId() == 0)
            continue;
        ASSERT_TRUE(counterpart);
        EXPECT_EQ(toString(tag->info().vr()), toString(counterpart->info().vr()));
        if (!tag->isSequence()) {
            EXPECT_TRUE(*tag == *counterpart);
            continue;
        }
        ASSERT_EQ(tag->numberOfSequenceItems(), counterpart->numberOfSequenceItems());
        for (unsigned i = 0; i < tag->numberOfSequenceItems(); ++i)
            expectSame(*tag->sequenceItems()[i], *counterpart->sequenceItems()[i], where + id.toString());
    }
}

class DicomFiles : public testing::TestWithParam<std::string>
{
};

TEST_P(DicomFiles, HoldWhatDcmtkShows)
{
    DcmFileFormat format;
    if (format.loadFile(GetParam().c_str()).bad()) {
        EXPECT_THROW(read(GetParam()), Exception);
        return;
    }
    const boost::shared_ptr<Message> message = read(GetParam());
    EXPECT_EQ(message->tags()->tagsSize(), format.getMetaInfo()->card() + format.getDataset()->card());
    expectSame(*format.getMetaInfo(), *message->tags(), "");
    expectSame(*format.getDataset(), *message->tags(), "");
}

TEST_P(DicomFiles, SurviveWritingAndReading)
{
    boost::shared_ptr<Message> message;
    try {
        message = read(GetParam());
    } catch (const Exception&) {
        GTEST_SKIP();
    }
    const std::string copy = testing::TempDir() + "copy.dcm";
    write(copy, message);
    const boost::shared_ptr<Message> again = read(copy);
    EXPECT_EQ(again->syntax(), message->syntax());
    EXPECT_EQ(again->specificCharacterSet(), message->specificCharacterSet());
    expectSame(*message->tags(), *again->tags(), "");
}

std::string testName(const testing::TestParamInfo<std::string>& info)
{
    std::string name = fs::path(info.param).parent_path().filename().string() + fs::path(info.param).filename().string();
    for (char& c : name)
        if (!isalnum(c))
            c = '_';
    return name + std::to_string(info.index);
}

INSTANTIATE_TEST_SUITE_P(All, DicomFiles, testing::ValuesIn(dicomFiles()), testName);
} // namespace
