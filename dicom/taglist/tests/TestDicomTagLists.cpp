#include "DicomTagList.h"
#include "TestFolders.h"

#include "dcmtk/config/osconfig.h"

#include "dcmtk/dcmdata/dctk.h"

#include <gtest/gtest.h>
#include <QTemporaryDir>

#include <cfloat>
#include <climits>
#include <clocale>

namespace {

/// As a Qt application does.
const char* const systemLocale = std::setlocale(LC_ALL, "");

constexpr int patientName = 0x00100010, patientId = 0x00100020, pixelData = 0x7FE00010;

TEST(DicomTag, textsAreReadByTheirRepresentation)
{
    const struct
    {
        const char *vr, *text, *result; // null when it is refused
    } cases[] = {
        {"US", "1\\ 2 ", "1\\2"},
        {"US", "70000", nullptr},
        {"US", "1\\", nullptr},
        {"SS", "", nullptr},
        {"SS", "-32768", "-32768"},
        {"SL", "99999999999", "2147483647"},
        {"UL", "99999999999", "4294967295"},
        {"FL", "1e39", nullptr},
        {"FD", "2.5\\1234567", "2.5\\1.23457e+06"},
        {"FD", "2,5", nullptr},
        {"AT", "( 10 , 2A )\\(8,5)", "(0010,002a)\\(0008,0005)"},
        {"AT", "(10,20", nullptr},
        {"LO", "a\\b", "a\\b"},
        {"OB", "1", nullptr},
        {"XY", "1", nullptr}};
    for (const auto& one : cases) {
        DicomTag tag(1, one.vr, nullptr);
        EXPECT_EQ(tag.setString(one.text), bool(one.result)) << one.vr << ' ' << one.text;
        EXPECT_EQ(tag.getString(), one.result ? one.result : "");
    }
}

TEST(DicomTag, numbers)
{
    DicomTag decimal(1, "DS", " +1.5\\-2e1\\");
    EXPECT_EQ(decimal.getNumValues(), 3);
    EXPECT_EQ(decimal.getDouble(0), 1.5);
    EXPECT_EQ(decimal.getDouble(1), -20);
    EXPECT_EQ(decimal.getDouble(2), DBL_MAX);
    EXPECT_TRUE(decimal.setDouble(2.5));
    EXPECT_EQ(decimal.getString(), "2.5");
    EXPECT_EQ(DicomTag(1, "IS", "7\\8").getInteger(1), 8);
    EXPECT_EQ(DicomTag(1, "IS", "7\\8").getInteger(5), INT_MAX);
    DicomTag word(1, "US", "3");
    EXPECT_FALSE(word.setInteger(-1) || word.setDouble(1));
    EXPECT_EQ(word.getInteger(0), 3);

    const auto order = [](const char* vr, const char* one, const char* other) {
        const DicomTag second(1, vr, other);
        return std::clamp(DicomTag(1, vr, one).compare(&second, 0.0001), -1, 1);
    };
    EXPECT_EQ(order("IS", "10", "9"), 1);
    EXPECT_EQ(order("IS", "100000", "100001"), -1);
    EXPECT_EQ(order("LO", "10", "9"), -1);
    EXPECT_EQ(order("UL", "4000000000", "1"), 1);
    EXPECT_EQ(order("FD", "1.00001", "1"), 0);
    EXPECT_EQ(order("DS", "1\\2", "1"), 1);
    EXPECT_EQ(order("DS", "-100.001", "-100"), 0);
    EXPECT_EQ(order("DS", "-1\\2", "-1\\1"), 1);
}

TEST(DicomTag, theDictionaryIsThereBeforeAnyFileIsRead)
{
    EXPECT_EQ(DicomTag::getKeyByName("PatientID"), patientId);
    EXPECT_EQ(DicomTag::getKeyByName("Nonsense"), 0);
    EXPECT_STREQ(DicomTag::getNameByKey(patientName), "PatientName");
    EXPECT_EQ(DicomTag::getVRByKey(patientName), "PN");
    EXPECT_EQ(DicomTag::getVRByKey(0x00091001), "??");
    EXPECT_EQ(DicomTag::getKeyByATString(" ( 10 , 20 ) "), patientId);
    EXPECT_EQ(DicomTag::getKeyByATString("(0010,0020) x"), 0);
}

TEST(DicomTagList, readsEveryTransferSyntax)
{
    const QTemporaryDir folder;
    const std::string path = folder.filePath("a.dcm").toStdString();
    for (const E_TransferSyntax syntax : {EXS_LittleEndianImplicit, EXS_LittleEndianExplicit, EXS_BigEndianExplicit}) {
        DcmFileFormat file;
        DcmDataset& set = *file.getDataset();
        const Uint16 pixels[] = {1, 2};
        set.putAndInsertString(DCM_PatientName, "M\xfcller");
        set.putAndInsertString(DCM_TextValue, std::string(70000, '\xe4').c_str());
        set.putAndInsertUint16(DCM_Rows, 258);
        set.putAndInsertFloat64(DCM_DiffusionBValue, 0.25);
        set.putAndInsertTagKey(DCM_FrameIncrementPointer, DCM_FrameTime);
        set.putAndInsertUint16Array(DCM_PixelData, pixels, 2);
        set.putAndInsertUint8Array(DcmTag(0x0029, 0x1010, EVR_OB), reinterpret_cast<const Uint8*>(pixels), 4);
        set.insertEmptyElement(DCM_DigitalSignaturesSequence);
        ASSERT_TRUE(file.saveFile(path.c_str(), syntax).good());

        const DicomTagList all(path.c_str(), 0, nullptr);
        ASSERT_EQ(all.getFilename(), path);
        EXPECT_EQ(all.byKey(patientName)->getString(), "Müller");
        EXPECT_EQ(all.byName("Rows")->getInteger(0), 258);
        EXPECT_EQ(all.byName("DiffusionBValue")->getString(), "0.25");
        EXPECT_EQ(all.byName("FrameIncrementPointer")->getString(), "(0018,1063)");
        EXPECT_EQ(all.byKey(pixelData)->getSize(), 0);
        EXPECT_EQ(all.byKey(0x00291010)->getSize(), 0);
        EXPECT_EQ(all.getKeyList().front(), int(0xFFFAFFFA));

        const DicomTagList some(path.c_str(), {pixelData, 0x00291010, DicomTag::getKeyByName("TextValue")});
        EXPECT_EQ(some.getNumTags(), 3);
        EXPECT_EQ(some.byKey(0x00291010)->getSize(), 4);
        EXPECT_EQ(some.byKey(pixelData)->getSize(), 4);
        EXPECT_EQ(some.byName("TextValue")->getSize(), 140000);
        EXPECT_EQ(DicomTagList(path.c_str(), std::vector<int>()).getNumTags(), 0);
    }
}

TEST(DicomTagList, namesBecomeUtf8)
{
    const std::pair<const char*, const char*> cases[] = {
        {"chrGerm", "Äneas^Rüdiger"},
        {"chrX1", "Wang^XiaoDong=王^小東="},
        {"chrRuss", "Люкceмбypг"},
        {"chrH31", "Yamada^Tarou=山田^太郎=やまだ^たろう"}};
    for (const auto& [file, name] : cases) {
        const std::string path = std::string(sourceFolder()) + "/dicom/offis/tests/data/" + file + ".dcm";
        EXPECT_EQ(DicomTagList(path.c_str(), 0, nullptr).byKey(patientName)->getString(), name);
    }
}

TEST(DicomTagList, aDerivedListHoldsOnlyItsChanges)
{
    auto* const parent = new DicomTagList;
    EXPECT_EQ(parent->getPatientIdName() + parent->getPatientsBirthDateAnon(), "PAT_00020060101");
    parent->addTag(patientId, "12 34");
    parent->addTag(patientName, "Doe^John");
    EXPECT_EQ(parent->getPatientIdName(), "Doe_John_12_34");
    EXPECT_EQ(parent->getPatientIdName(0, true), "Doe_12_34");
    EXPECT_EQ(parent->getPatientIdName(2), "Do_12");

    DicomTagList derived(parent);
    derived.deleteTag(patientName);
    derived.addTag(0x00100030, "19650412");
    EXPECT_EQ(derived.getPatientsBirthDateAnon(), "19650101");
    EXPECT_TRUE(parent->byKey(patientName) && !derived.byKey(patientName));
    EXPECT_FALSE(derived.byKey(patientId, DicomTagList::ChangedTags));
    EXPECT_EQ(derived.getKeyList(), (std::vector{patientId, 0x00100030}));
    EXPECT_EQ(derived.getKeyList(DicomTagList::ChangedTags, true), (std::vector{patientName, 0x00100030}));
    EXPECT_LT(derived.compare(parent, {patientId, patientName}, 0), 0);
}

} // namespace
