/*
 * Checks the DICOM reader and writer on sample files and on files made on the spot, with DCMTK as
 * the judge of what a file holds. One expectSame() walks a DCMTK data set beside the tree that was
 * read, the other walks two trees, and both descend into sequences. Tests of readSimilar() keep
 * one reader over many files and compare it with fresh readers or known names. Further tests cover
 * character sets, complaints about damaged input, failed writing, and a series folded into one
 * tree and taken apart again. Tests that set a logging handler or a file size limit put it back,
 * as both outlast a test.
 */
#include "TestFiles.h"

#include "TagwoodException.h"
#include "TagwoodReader.h"
#include "TagwoodStructuredMF.h"
#include "TagwoodUtils.h"
#include "TagwoodWriter.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dcpxitem.h"
#include "dcmtk/dcmdata/dctk.h"

#include <cstring>
#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <random>
#include <sstream>
#include <thread>

#include <zlib.h>

#include <csignal>
#include <sys/resource.h>

using namespace Tagwood;
namespace fs = std::filesystem;

namespace {

std::vector<std::string> dicomFiles()
{
    return dicomSamples("dicom/offis/tests/data");
}

// Makes a new reader for each call, so nothing carries over from an earlier file. That makes it
// the yardstick for readSimilar().
boost::shared_ptr<Message> read(const std::string& file, bool headerOnly = false, bool utf8 = false)
{
    const auto reader = Reader::create(Dict::singleton(nullptr));
    return reader->readMessage(IOParameter::create(file, false, headerOnly, utf8));
}

void write(const std::string& file, const boost::shared_ptr<Message>& message)
{
    Writer::create(Dict::singleton(nullptr))->writeMessage(IOParameter::create(file, true, true, true), message);
}

// The value as one run of bytes. Compressed pixel data have an undefined length and lie in items,
// which are joined in order, the offset table first: items of 0, 10 and 6 bytes give 16 bytes.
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
            // An item is no DcmPixelData itself, so this call takes the plain way below and goes
            // no deeper.
            bytes += bytesOf(*item);
        }
        return bytes;
    }
    std::string bytes(element.getLengthField(), '\0');
    // An empty element has nothing to copy and stays an empty string.
    if (!bytes.empty()) {
        element.getPartialValue(bytes.data(), 0, Uint32(bytes.size()), nullptr, EBO_LittleEndian);
    }
    return bytes;
}

// Joins the values without anything between them, so it doesn't matter how the tag divides them:
// values of 4 and 6 bytes match an element of 10.
std::string bytesOf(const Tag& tag)
{
    std::string bytes;
    for (unsigned i = 0; i < tag.numberOfValues(); ++i) {
        bytes.append(reinterpret_cast<const char*>(tag.getValue(i).data()), tag.getValueSize(i));
    }
    return bytes;
}

/// Every element with the value that DCMTK shows for it.
void expectSame(DcmItem& item, const Tree& tree, const std::string& where)
{
    // Null asks for the first element, and null comes back after the last. Only what DCMTK has is
    // looked up; tags that the tree has beyond that go unnoticed here.
    for (DcmObject* object = nullptr; (object = item.nextInContainer(object));) {
        DcmElement& element = static_cast<DcmElement&>(*object);
        const TagId id(element.getGTag(), element.getETag());
        SCOPED_TRACE(where + id.toString());
        const boost::shared_ptr<const Tag> tag = tree.getTag(id, ALL_TAGS);
        // A failed ASSERT leaves only this call; the loop of an outer call goes on with its next
        // item.
        ASSERT_TRUE(tag);
        if (element.ident() == EVR_SQ) {
            DcmSequenceOfItems& sequence = static_cast<DcmSequenceOfItems&>(element);
            // Must hold before the loop, which uses one index for both sides.
            ASSERT_EQ(tag->numberOfSequenceItems(), sequence.card());
            for (unsigned i = 0; i < sequence.card(); ++i) {
                expectSame(*sequence.getItem(i), *tag->sequenceItems()[i], where + id.toString());
            }
            continue;
        }
        const std::string vr = DcmVR(element.getVR()).getValidVRName();
        const bool isKnown = isValidVrStr(vr);
        // EVR_xs means that DCMTK left open whether the number is US or SS. The reader decides
        // that from the pixels, so the two may rightly differ.
        if (isKnown && element.getVR() != EVR_xs) {
            EXPECT_EQ(toString(tag->info().vr()), vr);
        }
        if (isType(tag->info().vr(), VRC_BINARY) || tag->info().vr() == OF || tag->info().vr() == OL) {
            // Comparing inside EXPECT_TRUE keeps whole images out of the failure message.
            EXPECT_TRUE(bytesOf(*tag) == bytesOf(element));
        } else if (tag->info().vr() == FL || tag->info().vr() == FD) {
            ASSERT_EQ(tag->numberOfValues(), element.getVM());
            for (unsigned i = 0; i < tag->numberOfValues(); ++i) {
                Float64 number = 0;
                Float32 single = 0;
                // DCMTK gives no Float64 for an FL element, so the single is asked for next. Each
                // float fits a double exactly, which is why the comparison needs no tolerance.
                if (element.getFloat64(number, i).bad() && element.getFloat32(single, i).good()) {
                    number = single;
                }
                EXPECT_EQ(tag->toDouble(i), number);
            }
        } else {
            OFString text;
            // OFFalse keeps DCMTK from trimming the values, so padding counts in the comparison.
            // Several values come as one text with backslashes between them.
            element.getOFStringArray(text, OFFalse);
            EXPECT_EQ(tag->toString(), std::string(text.c_str()));
        }
    }
}

/// But for what writing makes anew: group 0002, and lengths of groups.
void expectSame(const Tree& tree, const Tree& other, const std::string& where)
{
    // Starting at group 0003 is what leaves out group 0002.
    const TagId first(0x0003, 0);
    const TagId last(0xffff, 0xffff);
    const auto ids = tree.tagIds(first, last, ALL_TAGS);
    // Equal counts, together with finding each tag below, rule out additional tags in the other
    // tree. Lengths of groups still count here, though their values are passed over.
    EXPECT_EQ(ids->size(), other.tagIds(first, last, ALL_TAGS)->size()) << where;
    for (const TagId& id : *ids) {
        SCOPED_TRACE(where + id.toString());
        const auto tag = tree.getTag(id, ALL_TAGS);
        const auto counterpart = other.getTag(id, ALL_TAGS);
        // Comes before the counterpart is tested or used.
        if (id.elementId() == 0) {
            continue;
        }
        ASSERT_TRUE(counterpart);
        EXPECT_EQ(toString(tag->info().vr()), toString(counterpart->info().vr()));
        if (!tag->isSequence()) {
            // Sequences don't get here; they are compared item by item below, so that the trace
            // names the nested tag that differs.
            EXPECT_TRUE(*tag == *counterpart);
            continue;
        }
        ASSERT_EQ(tag->numberOfSequenceItems(), counterpart->numberOfSequenceItems());
        for (unsigned i = 0; i < tag->numberOfSequenceItems(); ++i) {
            expectSame(*tag->sequenceItems()[i], *counterpart->sequenceItems()[i], where + id.toString());
        }
    }
}

class DicomFiles : public testing::TestWithParam<std::string>
{
};

// DCMTK is the judge both ways: what it can't load, the reader must refuse with an Exception as
// well.
TEST_P(DicomFiles, HoldWhatDcmtkShows)
{
    DcmFileFormat format;
    if (format.loadFile(GetParam().c_str()).bad()) {
        EXPECT_THROW(read(GetParam()), Exception);
        return;
    }
    const boost::shared_ptr<Message> message = read(GetParam());
    // The calls below find each DCMTK element in the tree, so an equal count means that the tree
    // has no others at its top level. With 8 elements of meta information and 120 in the data set
    // it must hold 128.
    EXPECT_EQ(message->tags()->tagsSize(), format.getMetaInfo()->card() + format.getDataset()->card());
    expectSame(*format.getMetaInfo(), *message->tags(), "");
    expectSame(*format.getDataset(), *message->tags(), "");
    // The short way, without pixel data and with texts converted, must cope with the same files.
    EXPECT_NO_THROW(read(GetParam(), true, true));
}

TEST_P(DicomFiles, SurviveWritingAndReading)
{
    boost::shared_ptr<Message> message;
    // Whether a refusal is right is for the test above to say; here such a file only has nothing
    // to write.
    try {
        message = read(GetParam());
    } catch (const Exception&) {
        GTEST_SKIP();
    }
    const std::string copy = scratchFile("copy.dcm");
    write(copy, message);
    const boost::shared_ptr<Message> again = read(copy);
    // The writer has to keep the transfer syntax and the character set, not only the tags.
    EXPECT_EQ(again->syntax(), message->syntax());
    EXPECT_EQ(again->specificCharacterSet(), message->specificCharacterSet());
    expectSame(*message->tags(), *again->tags(), "");
}

// GoogleTest wants unique names without dots or dashes. The index keeps a-b.dcm and a_b.dcm apart,
// which otherwise become the same. For data/liver_rle.dcm at index 7 the name is
// dataliver_rle_dcm7.
std::string testName(const testing::TestParamInfo<std::string>& info)
{
    const fs::path file = info.param;
    std::string name = file.parent_path().filename().string() + file.filename().string();
    for (char& c : name) {
        if (!isalnum(c)) {
            c = '_';
        }
    }
    return name + std::to_string(info.index);
}

// The samples are listed when the tests are registered, so each file is a test of its own and can
// fail or be skipped alone.
INSTANTIATE_TEST_SUITE_P(All, DicomFiles, testing::ValuesIn(dicomFiles()), testName);

std::string testFile(const std::string& name)
{
    return sourceFolder() + ("/dicom/offis/tests/data/" + name);
}

TEST(DicomTexts, BecomeUTF8)
{
    const std::pair<const char*, const char*> names[] = {
        {"chrArab", "قباني^لنزار"},
        {"chrFren", "Buc^Jérôme"},
        {"chrFrenMulti", "Buc^Jérôme"},
        {"chrGerm", "Äneas^Rüdiger"},
        {"chrGreek", "Διονυσιος"},
        {"chrH31", "Yamada^Tarou=山田^太郎=やまだ^たろう"},
        {"chrH32", "ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎=やまだ^たろう"},
        {"chrHbrw", "שרון^דבורה"},
        {"chrI2", "Hong^Gildong=洪^吉洞=홍^길동"},
        {"chrJapMulti", "やまだ^たろう"},
        {"chrJapMultiExplicitIR6", "やまだ^たろう"},
        {"chrKoreanMulti", "김희중"},
        {"chrRuss", "Люкceмбypг"},
        {"chrX1", "Wang^XiaoDong=王^小東="},
        {"chrX2", "Wang^XiaoDong=王^小东="},
    };
    // The text and both character set names must change together: a tree with converted texts that
    // still named the old set would be decoded wrongly later on.
    for (const auto& [file, name] : names) {
        const boost::shared_ptr<Message> message = read(testFile(file + std::string(".dcm")), true, true);
        EXPECT_EQ(message->tags()->getTag("PatientName", ALL_TAGS)->toString(), name);
        EXPECT_EQ(message->specificCharacterSet(), "ISO_IR 192");
        EXPECT_EQ(message->specifiedCharacterSet(), "ISO_IR 192");
    }
    for (const char* file : {"chrSQEncoding.dcm", "chrSQEncoding1.dcm"}) { // the item's own set, and the file's
        const boost::shared_ptr<Message> message = read(testFile(file), true, true);
        const auto item = message->tags()->getTag("RequestedProcedureCodeSequence", ALL_TAGS)->sequenceItems()[0];
        EXPECT_EQ(item->getTag("PatientName", ALL_TAGS)->toString(), "ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎=やまだ^たろう");
    }
}

// Writes the raw bytes with DCMTK, which doesn't convert them, and reads them back as UTF-8. In
// the fourth case ESC $ B starts two-byte Japanese, so ";3" and "ED" become 山 and 田; ESC ( B
// returns to ASCII, and the byte e9 is still é because the upper half kept Latin-1.
TEST(DicomTexts, AreReadInEverySetOrReported)
{
    const struct
    {
        // Goes into the file as it stands; a backslash separates several sets, and the first may
        // be empty.
        const char* characterSet;
        const char* stored;
        // U+FFFD stands where bytes have no meaning in the set. In UTF-8 the byte e9 opens a
        // longer sequence, so at the end of the text it can't be a letter.
        const char* name;
    } cases[] = {
        {"ISO 2022 IR 100", "M\xfcller^J\xf6rg", "Müller^Jörg"},
        {"ISO 2022 IR 144", "\xb8\xd2\xd0\xdd", "Иван"},
        {"ISO 2022 IR 149", "\033$)C\xc8\xab^\033$)C\xb1\xe6\xb5\xbf", "홍^길동"},
        {"ISO 2022 IR 100\\ISO 2022 IR 87", "M\xfcller=\033$B;3ED\033(B^\xe9", "Müller=山田^é"},
        {"ISO 2022 IR 100\\ISO 2022 IR 87", "\033$B;3\033-A^\033$BED\033-A", "山^田"},
        {"ISO 2022 IR 100\\ISO 2022 IR 144", "\033-L\xb8^\xe9", "И^é"},
        {"\\ISO 2022 IR 87\\ISO 2022 IR 159", "\033$(Dl?\033$B30\033(B", "鷗外"},
        {"GB18030", "\x81\x5c\x81\x30\x8a\x31", "乗ä"},
        {"ISO IR 100", "\xe9t\xe9", "été"},
        {"ISO_IR 192", "\xc3\xa9t\xe9", "ét\ufffd"},
        {"Klingon", "t\xe9", "t\ufffd"},
    };
    // Static, because the handler below captures nothing and could not reach a local variable.
    static std::string log;
    Tagwood_Utils::setLoggingHandler([](std::string message, int) { log += message; });
    const std::string name = scratchFile("name.dcm");
    for (const auto& one : cases) {
        DcmFileFormat file;
        file.getDataset()->putAndInsertString(DCM_SpecificCharacterSet, one.characterSet);
        file.getDataset()->putAndInsertString(DCM_PatientName, one.stored);
        ASSERT_TRUE(file.saveFile(name.c_str(), EXS_LittleEndianExplicit).good());
        // Emptied after saving and right before reading, so that only this case's complaints
        // count.
        log.clear();
        EXPECT_EQ(read(name, true, true)->tags()->getTag("PatientName", ALL_TAGS)->toString(), one.name);
        // The log must name the tag exactly when a character was lost: no silent loss, and no
        // complaint about texts that came through whole.
        EXPECT_EQ(log.find("PatientName") != log.npos, std::strstr(one.name, "\ufffd") != nullptr) << one.name;
    }
    Tagwood_Utils::setLoggingHandler(nullptr);
}

// Both readings leave the texts unconverted. The UTF-8 name at the end therefore comes from the
// file itself and not from a conversion while reading.
TEST(DicomTexts, AreWrittenWithTheirCharacterSet)
{
    const std::string copy = scratchFile("texts.dcm");
    const boost::shared_ptr<Message> message = read(testFile("chrFren.dcm"));
    EXPECT_EQ(message->specificCharacterSet(), "ISO_IR 100");
    message->convertToCharacterSet("ISO_IR 192");
    write(copy, message);
    const boost::shared_ptr<Message> again = read(copy);
    EXPECT_EQ(again->specifiedCharacterSet(), "ISO_IR 192");
    EXPECT_EQ(again->tags()->getTag("PatientName", ALL_TAGS)->toString(), "Buc^Jérôme");
}

TEST(DicomReader, LeavesOutWhatIsNotAskedFor)
{
    const std::string file = testFile("liver_rle.dcm");
    const TagId pixelData(0x7fe0, 0x0010);
    EXPECT_TRUE(read(file)->tags()->hasTag(pixelData, ALL_TAGS));
    EXPECT_FALSE(read(file, true)->tags()->hasTag(pixelData, ALL_TAGS));
    const auto parameters = IOParameter::create(file, false, false, false);
    // Set before reading, since the reader takes its limits from the parameters. The one tag that
    // remains shows that the rest of the data set is left out, and group 0002 too.
    parameters->tagId_Interval() = {TagId::create(0x0010, 0), TagId::create(0x0010, 0x0020)};
    const auto message = Reader::create(Dict::singleton(nullptr))->readMessage(parameters);
    EXPECT_EQ(message->tags()->tagsSize(), 1u);
}

/// All that a reading gives: the tags or the complaint, and the log.
template <class Reading> std::string outcomeOf(const Reading& reading)
{
    // Static for the sake of the handler, which captures nothing. It therefore still holds the
    // previous outcome and is emptied first.
    static std::ostringstream outcome;
    outcome.str("");
    Tagwood_Utils::setLoggingHandler([](std::string message, int level) { outcome << level << message << '\n'; });
    try {
        const boost::shared_ptr<Message> message = reading();
        message->toStream(outcome);
        // If the reader still shared this tree with what it keeps for the next file, emptying it
        // would show in the next outcome.
        message->tags()->tags().clear(); // the tree is the caller's
    } catch (const Exception& exception) {
        // Added to the log lines that came before, so a failed reading is compared with its
        // complaint and its warnings.
        outcome << exception.toString();
    }
    Tagwood_Utils::setLoggingHandler(nullptr);
    return outcome.str();
}

/// It takes over what it can from the file before, which must never show.
TEST(DicomReader, ReadsSimilarFilesLikeAnyOther)
{
    const std::string name = scratchFile("similar.dcm");
    // Both ways of reading use this one path, because complaints name the file and would otherwise
    // differ.
    const auto parameters = IOParameter::create(name, false, true, true);
    // Lives through all files, damaged ones included, so that anything wrongly kept from one of
    // them shows in a later one.
    const auto reader = Reader::create(Dict::singleton(nullptr));
    std::vector<std::string> files = dicomFiles();
    files.push_back(scratchFile("newer.dcm"));
    DcmFileFormat newer;
    // Adding the representation to the element number gives each of the five empty elements a tag
    // of its own.
    for (const DcmEVR vr : {EVR_OV, EVR_SV, EVR_UC, EVR_UR, EVR_UV}) {
        ASSERT_TRUE(newer.getDataset()->insertEmptyElement(DcmTag(0x0013, Uint16(0x1000 + vr), vr)).good());
    }
    newer.getDataset()->putAndInsertString(DcmTag(0x0040, 0xe010, EVR_UR), "https://example.org/images");
    newer.getDataset()->putAndInsertString(DCM_SOPClassUID, UID_CTImageStorage);
    newer.getDataset()->putAndInsertString(DCM_SOPInstanceUID, "1.2");
    newer.getDataset()->putAndInsertUint16Array(DCM_PixelData, std::vector<Uint16>(8).data(), 8);
    ASSERT_TRUE(newer.saveFile(files.back().c_str(), EXS_LittleEndianExplicit).good());

    // Starts from its default seed, so each run damages the same bytes and a failure can be
    // repeated.
    std::minstd_rand random;
    int numDamaged = 0;
    for (const std::string& file : files) {
        const std::string whole = contentOf(file);
        // Rounds 0 and 3 leave the file as it is, 1 and 4 change one byte, 2 and 5 change two, and
        // round 5 also cuts the file. Whole files thus follow damaged ones.
        for (int i = 0; i < 6; ++i) {
            std::string bytes = whole;
            for (int change = 0; change < i % 3; ++change) {
                // Spares the 128 bytes of preamble and the four letters behind it, and stays
                // within the first 4000 bytes. In a file of 1000 bytes the place is 132 + 0..867,
                // thus 132 to 999. The file must be longer than 132 bytes, or the remainder has no
                // proper divisor.
                bytes[132 + random() % (std::min<size_t>(bytes.size(), 4000) - 132)] = char(random());
            }
            // The new length lies between 0 and one less than the old, so the file may even become
            // empty.
            bytes.resize(i == 5 ? random() % bytes.size() : bytes.size());
            // The temporary stream closes at the end of this statement, before either reader opens
            // the file.
            std::ofstream(name, std::ios::binary) << bytes;
            const std::string expected = outcomeOf([&] { return read(name, true, true); });
            ASSERT_TRUE(outcomeOf([&] { return reader->readSimilar(parameters); }) == expected) << file << ' ' << i;
            // Counted so that the check after the loops can tell that failures were compared at
            // all and not just good files.
            numDamaged += expected.find("cannot read") != std::string::npos;
        }
    }
    EXPECT_GT(numDamaged, 0);
}

/// Two patients whose names are the same bytes.
TEST(DicomReader, ReadsTheTextsOfSimilarFilesInTheirOwnCharacterSets)
{
    const auto parameters = IOParameter::create(scratchFile("set.dcm"), false, true, true);
    const auto reader = Reader::create(Dict::singleton(nullptr));
    // The byte c4 is Ä in Latin-1 and Ф in the Cyrillic set. The file without a set comes right
    // after the Cyrillic one: a reader that kept the old set, or the old text for the same bytes,
    // would show Ф again.
    const std::pair<const char*, const char*> names[] = {
        {"ISO_IR 100", "\u00c4"}, {"ISO_IR 144", "\u0424"}, {nullptr, "\u00c4"}};
    for (const auto& [characterSet, name] : names) {
        DcmFileFormat file;
        if (characterSet) {
            file.getDataset()->putAndInsertString(DCM_SpecificCharacterSet, characterSet);
        }
        file.getDataset()->putAndInsertString(DCM_PatientName, "\xc4");
        file.getDataset()->putAndInsertString(DCM_SOPClassUID, UID_CTImageStorage);
        file.getDataset()->putAndInsertString(DCM_SOPInstanceUID, "1.2");
        ASSERT_TRUE(file.saveFile(parameters->fileName().c_str(), EXS_LittleEndianExplicit).good());
        const auto tag = reader->readSimilar(parameters)->tags()->getTag("PatientName", ALL_TAGS);
        EXPECT_EQ(tag->toString(), name) << (characterSet ? characterSet : "none");
    }
}

/// What it takes from a file while somebody writes to it must not reach the next one.
TEST(DicomReader, ReadsSimilarFilesRightAfterOneThatChangesMeanwhile)
{
    // Both names have nine letters, so the two files have the same length and layout and can be
    // written over each other in place.
    const std::string patients[] = {"Smith^Ann", "Jones^Bob"};
    const std::string changing = scratchFile("changing.dcm");
    std::string contents[2];
    boost::shared_ptr<IOParameter> files[2];
    for (int i = 0; i < 2; ++i) {
        DcmFileFormat file;
        file.getDataset()->putAndInsertString(DCM_SOPClassUID, UID_CTImageStorage);
        file.getDataset()->putAndInsertString(DCM_SOPInstanceUID, "1.2");
        file.getDataset()->putAndInsertString(DCM_PatientName, patients[i].c_str());
        // More than the 32768 bytes of the window in DicomInput, so one filling of the window
        // can't hold the file, and the writer can strike between two.
        file.getDataset()->putAndInsertString(DCM_ImageComments, std::string(40000, 'x').c_str());
        const std::string name = scratchFile(patients[i]);
        ASSERT_TRUE(file.saveFile(name.c_str(), EXS_LittleEndianExplicit).good());
        contents[i] = contentOf(name);
        files[i] = IOParameter::create(name, false, true, true);
    }
    // The file must exist before the thread starts, since opening for both input and output
    // doesn't create one.
    std::ofstream(changing, std::ios::binary) << contents[0];
    std::atomic<bool> isDone{false};
    std::thread writer([&] {
        for (int i = 0; !isDone; ++i) {
            // Opening for input and output doesn't cut the file to nothing. It keeps its length
            // while its bytes change, and the reader may meet a mixture of both patients.
            std::fstream(changing, std::ios::binary | std::ios::in | std::ios::out) << contents[i % 2];
        }
    });
    const auto reader = Reader::create(Dict::singleton(nullptr));
    const auto changingFile = IOParameter::create(changing, false, true, true);
    int numWrong = 0;
    for (int i = 0; i < 1000; ++i) {
        // This result may show either patient and isn't looked at. What matters is what the reader
        // keeps from it for the next call.
        reader->readSimilar(changingFile);
        const auto tags = reader->readSimilar(files[i % 2])->tags();
        // This file stands still, so its own name must come: for i = 1 that is Jones^Bob. Failures
        // are only counted, and one check reports them after the thread has ended.
        numWrong += tags->getTag("PatientName", ALL_TAGS)->toString() != patients[i % 2];
    }
    // Must come before join(), which would otherwise wait forever for the writer's loop.
    isDone = true;
    writer.join();
    EXPECT_EQ(numWrong, 0);
}

// The same 16 bits mean -1000 with a sign and 64536 without, as 65536 - 1000 = 64536. Only the
// representation tells them apart, so a wrong choice shows in the number.
TEST(DicomReader, KnowsWhetherPixelValuesHaveASign)
{
    const std::string file = scratchFile("implicit.dcm");
    for (const int isSigned : {0, 1}) {
        const auto tree = boost::make_shared<Tree>();
        const auto add = [&tree](const char* name, Vr vr, int number) {
            TagInfo info = Dict::singleton(nullptr)->tagInfo(std::string(name));
            // Replaces what the dictionary says, as this tag may be either US or SS.
            info.setVr(vr);
            const auto tag = boost::make_shared<Tag>(info);
            tag->addValue(number);
            tree->addTag(tag);
        };
        add("PixelRepresentation", US, isSigned);
        add("SmallestImagePixelValue", isSigned ? SS : US, isSigned ? -1000 : 64536);
        const auto message = boost::make_shared<Message>();
        message->setTags(tree);
        write(file, message);
        const auto smallest = read(file)->tags()->getTag("SmallestImagePixelValue", ALL_TAGS);
        EXPECT_EQ(smallest->toInt(0), isSigned ? -1000 : 64536);
    }
}

// Gives the description of the failure, or "nothing" if the bytes could be read. A search for the
// expected words then fails and the test prints what came instead.
std::string complaintAbout(const std::string& name, const std::string& bytes)
{
    const std::string file = scratchFile(name);
    std::ofstream(file, std::ios::binary) << bytes;
    try {
        read(file);
    } catch (const Exception& exception) {
        return exception.description();
    }
    return "nothing";
}

TEST(DicomReader, SaysWhatIsWrongAndWhere)
{
    const std::string whole = contentOf(testFile("liver_rle.dcm"));
    // The last 100 bytes belong to the pixel data, so the complaint has to name that tag besides
    // the file.
    const std::string cut = complaintAbout("cut.dcm", whole.substr(0, whole.size() - 100));
    EXPECT_NE(cut.find("cut.dcm near (7fe0,0010): the file ends too early"), std::string::npos) << cut;
    // Here the packed stream itself breaks off, which must be reported as an early end as well.
    const std::string packed = complaintAbout("packed.dcm", contentOf(testFile("liver_deflate.dcm")).substr(0, 5000));
    EXPECT_NE(packed.find("the file ends too early"), std::string::npos) << packed;
    EXPECT_THROW(read("/nowhere.dcm"), Exception);
    EXPECT_THROW(read(scratchFile(".")), Exception);
}

/// Without the two bytes before and the four behind that zlib adds.
std::string deflated(const std::string& bytes)
{
    // Goes in as the room in the buffer and comes back as the length written. If that is 106, the
    // result is the 100 bytes from offset 2 on.
    uLongf size = compressBound(bytes.size());
    std::string packed(size, '\0');
    compress(
        reinterpret_cast<Bytef*>(packed.data()), &size, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size());
    return packed.substr(2, size - 6);
}

/// A few kilobytes of a deflated file hold more levels than any stack.
TEST(DicomReader, EndsDeepNesting)
{
    // Builds preamble, letters and group 0002 by hand. The length of the group covers the one
    // element behind it: 6 bytes of tag, representation name, 2 of length and the text, so 28 for
    // a text of 20. Lengths are put into a single byte, which is enough for such short texts.
    const auto header = [](const std::string& syntax) {
        const std::string element = std::string("\2\0\x10\0UI", 6) + char(syntax.size()) + '\0' + syntax;
        return std::string(128, '\0') + std::string("DICM\2\0\0\0UL\4\0", 12) + char(element.size()) +
               std::string(3, '\0') + element;
    };
    std::string nested;
    for (int level = 0; level < 100000; ++level) {
        // One level takes 20 bytes: 12 for a sequence and 8 for an item, both of undefined length.
        // Nothing is ever closed, so the limit on depth must strike before the reader finds the
        // end of the file. The size is given because of the zeros inside.
        nested += std::string("\x08\0\x40\x11SQ\0\0\xff\xff\xff\xff\xfe\xff\0\xe0\xff\xff\xff\xff", 20);
    }
    for (const std::string& file :
         {header(std::string("1.2.840.10008.1.2.1", 20)) + nested,
          header("1.2.840.10008.1.2.1.99") + deflated(nested)}) {
        const std::string complaint = complaintAbout("deep.dcm", file);
        EXPECT_NE(complaint.find("nested too deeply"), std::string::npos) << complaint;
    }
}

TEST(DicomWriter, ReportsFailures)
{
    const boost::shared_ptr<Message> message = read(testFile("liver_rle.dcm"));
    // This device opens like any file but refuses each write for lack of space, so the error comes
    // up only while writing. The next path can't even be opened.
    EXPECT_THROW(write("/dev/full", message), Exception);
    EXPECT_THROW(write("/nowhere/file.dcm", message), Exception);
    const std::string copy = scratchFile("failure.dcm");
    const auto uncompressed = boost::make_shared<Message>("ISO_IR 100", EXPLICIT_LITTLE_ENDIAN);
    // No tags have been set yet, and a message without them can't be written.
    EXPECT_THROW(write(copy, uncompressed), Exception);
    // Both messages now share one tree, which the change further down therefore reaches through
    // either.
    uncompressed->setTags(message->tags());
    EXPECT_THROW(write(copy, uncompressed), Exception); // its pixels are compressed
    // Adds a value of one byte to a tag with 16-bit numbers. This spoils the tree for good, so it
    // has to be the last case.
    message->tags()->getTag_rw(TagId(0x0028, 0x0010))->addValue().setSize(1);
    EXPECT_THROW(write(copy, message), Exception);
}

/// A limit on the size of files stands for a full disk.
TEST(DicomWriter, FailureLeavesTheOldFile)
{
    const boost::shared_ptr<Message> message = read(testFile("liver_rle.dcm"));
    // A folder of its own lets the last check count everything that the writer left behind.
    const std::string folder = scratchFile("full/");
    std::filesystem::create_directory(folder);
    std::ofstream(folder + "old.dcm") << "old";
    rlimit before;
    getrlimit(RLIMIT_FSIZE, &before);
    // Only the soft limit goes down. The hard one stays, or the old limit could not be set again.
    const rlimit small{1000, before.rlim_max};
    // By default this signal ends the process when a file outgrows the limit. Ignored, it leaves
    // the write to fail with an error that the writer can report.
    std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_THROW(write(folder + "old.dcm", message), Exception);
    EXPECT_THROW(write(folder + "new.dcm", message), Exception);
    // Holds for the whole process, so it is lifted before anything else writes.
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(contentOf(folder + "old.dcm"), "old");
    // Just old.dcm may be there: neither a partial new.dcm nor a temporary file.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
}

/// Copies of a file that differ by slice, by time point, and by both.
std::vector<std::string> madeSeries(int slices, int times)
{
    DcmFileFormat file;
    file.loadFile(testFile("chrFren.dcm").c_str());
    DcmDataset& data = *file.getDataset();
    std::vector<std::string> names;
    // Slices run fastest: with 15 slices, i = 32 is slice 2 at time 2. The series test relies on
    // this order when it takes file y * 15 + x for a place in the grid.
    for (int i = 0; i < slices * times; ++i) {
        data.putAndInsertString(DCM_SliceLocation, std::to_string(i % slices).c_str());
        data.putAndInsertString(DCM_AcquisitionNumber, std::to_string(i / slices).c_str());
        // Differs in each file, so at least one tag belongs to a single place in the grid.
        data.putAndInsertString(DCM_SOPInstanceUID, ("1.2." + std::to_string(i)).c_str());
        names.push_back(scratchFile("slice" + std::to_string(i)));
        file.saveFile(names.back().c_str(), EXS_LittleEndianExplicit);
    }
    return names;
}

/// All images of a series in one tree, as the import tool writes them.
TEST(Series, BecomesOneTreeAndComesBack)
{
    std::vector<std::string> files;
    for (const std::string& file : dicomFiles()) {
        if (file.find("mr-time-series") != std::string::npos) {
            files.push_back(file);
        }
    }
    // The real series counts only if it is complete, 15 slices at 10 times. Otherwise a made one
    // with the same grid takes its place.
    const bool isReal = files.size() == 150;
    if (!isReal) {
        files = madeSeries(15, 10);
    }

    const auto tree = boost::make_shared<Tree>();
    StructuredMF layout(tree, 15, 10, 0);
    // Reads the file anew each time, so the originals compared at the end can't have been changed
    // by the layout.
    const auto frame = [&files](unsigned x, unsigned y) { return read(files[y * 15 + x], false, true)->tags(); };
    for (unsigned y = 0; y < 10; ++y) {
        for (unsigned x = 0; x < 15; ++x) {
            layout.setGridPositionSpecificTags(frame(x, y), x, y, 0);
        }
    }
    // Has to come after all frames are in, since only then can it be known which values they
    // share.
    layout.normalizeTagStructure(0, true);
    // Without tags gathered in the shared tree the frames might still come back right, so this is
    // checked apart. Made files have fewer tags, hence the lower bound.
    EXPECT_GT(layout.extractSharedTagTree()->tagsSize(), isReal ? 100u : 20u);

    const std::string name = scratchFile("series");
    // The frames were read as UTF-8, so the message has to name that set.
    const auto message = boost::make_shared<Message>("ISO_IR 192", EXPLICIT_LITTLE_ENDIAN);
    message->setTags(tree);
    {
        // The block closes the sink and the text stream before the files are opened for reading.
        Tagwood_Serialization::FileSink sink(name);
        message->serializeX(sink);
        std::ofstream stream(name + ".txt");
        message->toStream(stream);
        write(name + ".dcm", message);
    }
    Message fromRecords;
    Tagwood_Serialization::FileSource source(name);
    fromRecords.deserializeX(source);
    Message fromText;
    std::ifstream stream(name + ".txt");
    fromText.fromStream(stream);
    const boost::shared_ptr<Message> fromDicom = read(name + ".dcm");

    // The tree in memory comes first: if it fails too, the layout is at fault and not one of the
    // three stored forms.
    for (Message* again : {message.get(), &fromRecords, &fromText, fromDicom.get()}) {
        // Gets nothing but the tree, so the extent of the grid must have been stored in it.
        const StructuredMF view(again->tags());
        ASSERT_EQ(view.getGridExtent(), layout.getGridExtent());
        for (unsigned y = 0; y < 10; ++y) {
            for (unsigned x = 0; x < 15; ++x) {
                // Joins the shared tags with those of this place, which should give the original
                // frame again.
                const auto extracted = view.extractTagTreeForGridPosition(x, y, 0, StructuredMF::MERGED_COPY);
                const auto original = frame(x, y);
                const auto ids = original->tagIds(ALL_TAGS);
                SCOPED_TRACE(files[y * 15 + x]);
                // Also compares the number of tags, so nothing may come in from other frames.
                expectSame(*original, *extracted, "");
                // The comparison above starts at group 0003. This loop takes in group 0002 as
                // well, but asks only whether each tag is there.
                for (const TagId& id : *ids) {
                    EXPECT_TRUE(extracted->hasTag(id, ALL_TAGS)) << id.toString();
                }
            }
        }
    }
}
} // namespace
