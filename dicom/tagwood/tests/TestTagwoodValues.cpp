#include "TagwoodException.h"
#include "TagwoodTree.h"
#include "TagwoodUtils.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

#include <clocale>
#include <cmath>

using namespace Tagwood;

namespace {

// Run in a German locale as well, like programs whose user interface takes over the system's locale.
const bool hasLocale = setlocale(LC_ALL, "");

Tag tagOf(Vr vr)
{
    return Tag(TagInfo(TagId(0x0010, 0x1000), "Name", vr, Multiplicity(1, 1)));
}

template <typename... Values> Tag tagOf(Vr vr, const Values&... values)
{
    Tag tag = tagOf(vr);
    (tag.addValue(values), ...);
    return tag;
}

template <typename Work> std::string complaintOf(const Work& work)
{
    try {
        work();
    } catch (const Exception& exception) {
        return exception.method() + ": " + exception.description();
    }
    return "nothing";
}

TEST(TagwoodException, TellsItsCauses)
{
    const Exception inner("Value::allocate", "out of memory");
    const Exception outer(Exception(inner, "Tag::copy"), "Tree::copy", "no room");
    EXPECT_EQ(
        outer.toString(), "in Tree::copy because of no room\ncaused by in Tag::copy because of \n"
                          "caused by in Value::allocate because of out of memory\n");
}

TEST(TagId, ReadsItsText)
{
    const std::pair<const char*, uint32_t> texts[] = {
        {"(0028,0010)", 0x00280010},
        {"28, 0x10 ", 0x00280010},
        {"(,0020)", 0x00000020},
        {"12345,FFFE", 0x2345fffe},
    };
    for (const auto& [text, id] : texts) {
        EXPECT_EQ(TagId(text).rawId(), id) << text;
    }
    EXPECT_EQ(complaintOf([] { TagId("00280010"); }), "TagId::TagId: cannot convert to tagid tidstr was 00280010");
    EXPECT_THROW(TagId("1,2,3"), Exception);
    EXPECT_EQ(TagId(0xfffe, 0xe000).toString(), "(fffe,e000)");
}

TEST(TagId, IsANumberAndAKey)
{
    TagId id(0x0008, 0xffff);
    const TagId next(0x0009, 0x0000);
    EXPECT_TRUE(id < next && next.isPrivate() && !id.isPrivate());
    EXPECT_TRUE(id == 0x0008ffffu);
    EXPECT_EQ(unsigned(id) + 1, next.rawId());
    id.rawId() = 0x00100010;
    EXPECT_EQ(id, TagId(0x0010, 0x0010));
}

TEST(Vr, BelongsToClasses)
{
    const auto classesOf = [](Vr vr) {
        std::string classes;
        for (int type = VRC_STRING; type <= VRC_TAG + 1; ++type) {
            classes += isType(vr, VRCType(type)) ? '1' : '.';
        }
        return classes;
    };
    // STRING DATE DATETIME TIME, FLOAT DOUBLE SEQUENCE INT, UINT SHORT USHORT BINARY, TAG
    EXPECT_EQ(classesOf(DT), "1111..........");
    EXPECT_EQ(classesOf(IS), "1...11.1......");
    EXPECT_EQ(classesOf(US), "....11.11.1...");
    EXPECT_EQ(classesOf(AT), "....11..1...1.");
    EXPECT_EQ(classesOf(OL), "..............");
    EXPECT_EQ(Tagwood::toVr("UN"), UN);
    EXPECT_THROW(Tagwood::toVr("ae"), Exception);
    EXPECT_EQ(Tagwood_Utils::toVr("ae"), UN);
    EXPECT_EQ(Tagwood::toString(Vr(40)), "UN");
}

TEST(Value, KeepsWhatFits)
{
    for (const uint32_t size : {3u, 40u}) { // with and without memory of its own
        Value value(size);
        EXPECT_EQ(value.size(), size);
        value.data()[size - 1] = 7;
        value.setSize(2);
        value.setSize(size);
        EXPECT_EQ(value.data()[size - 1], 7);
        const Value copy = value;
        EXPECT_EQ(copy, value);
        value.setSize(size + 60);
        EXPECT_EQ(value.data()[size - 1], 0);
        EXPECT_NE(copy, value);
        value.setSize(0);
        EXPECT_TRUE(value.isNull() && !value.data());
    }
}

TEST(Dates, AreReadAndWritten)
{
    const std::pair<const char*, const char*> times[] = {
        {"101530.25", "101530.25"}, {"1015", "101500"}, {"10:15:30", "101530"}, {"10", "100000"},
        {"93015", "093015"},        {"", "000000"},     {"235959", "235959"},   {"101530.000001", "101530.000001"},
    };
    for (const auto& [text, written] : times) {
        EXPECT_EQ(Tagwood_Utils::toString(Tagwood_Utils::toTime(text)), written) << text;
    }

    const std::pair<const char*, const char*> dateTimes[] = {
        {"20080920101530.5+0100", "20080920101530.5"}, {"2008092010", "20080920100000"}, {"2008", "20080000000000"},
        {"20080920-0500", "20080920000000"},           {"", "00000000000000"},
    };
    for (const auto& [text, written] : dateTimes) {
        EXPECT_EQ(Tagwood_Utils::toString(Tagwood_Utils::toDateTime(text)), written) << text;
    }
    EXPECT_EQ(Tagwood_Utils::toString(Tagwood_Utils::toDate("2008.09.20")), "20080920");
}

TEST(Tag, ReadsAndWritesNumbers)
{
    const std::string position = "-123.456789";
    EXPECT_EQ(tagOf(DS, position).toDouble(0), -123.456789);
    EXPECT_EQ(tagOf(DS, -123.456789).toString(0), position);
    EXPECT_EQ(tagOf(DS, 0.1f).toString(0), "0.1");
    EXPECT_EQ(tagOf(DS, 1.0 / 3).toString(0).size(), 16u);
    EXPECT_NEAR(tagOf(DS, -1e-7 / 3).toDouble(0), -1e-7 / 3, 1e-16);
    EXPECT_THROW(tagOf(DS, std::nan("")), Exception);
    EXPECT_EQ(tagOf(DS, std::string(" 1.5e2x\\.5\\\\0x10\\inf")).toString(), " 1.5e2x\\.5\\\\0x10\\inf");
    const Tag odd = tagOf(DS, std::string(" 1.5e2x\\.5\\\\0x10\\inf"));
    const double numbers[] = {150, 0.5, 0, 0, 0};
    for (unsigned i = 0; i < 5; ++i) {
        EXPECT_EQ(odd.toDouble(i), numbers[i]);
    }

    EXPECT_EQ(tagOf(IS, std::string(" 42abc")).toInt(0), 42);
    EXPECT_EQ(tagOf(IS, std::string("99999999999")).toInt(0), INT32_MAX);
    EXPECT_EQ(tagOf(IS, 16777217).toDouble(0), 16777217);
    EXPECT_EQ(tagOf(US, 70000).toUInt(0), 4464u);
    EXPECT_EQ(tagOf(SL, -2.7f).toInt(0), -2);
    EXPECT_EQ(tagOf(UL, -2.7f).toUInt(0), 4294967294u);
    EXPECT_EQ(tagOf(UL, std::string("4294967295")).toString(0), "4294967295");
    EXPECT_EQ(tagOf(FD, 1234567.0).toString(0), "1.23457e+06");
    EXPECT_EQ(tagOf(FL, std::string("0.5")).toFloat(0), 0.5f);

    const Tag pointer = tagOf(AT, TagId(0x0028, 0x0010).toString());
    EXPECT_EQ(pointer.toUInt(0), 0x00100028u);
    EXPECT_EQ(pointer.toString(0), "(0028,0010)");
}

TEST(Tag, SplitsTextsButLongOnes)
{
    const std::string two = "A\\B";
    EXPECT_EQ(tagOf(LO, two).numberOfValues(), 2u);
    EXPECT_EQ(tagOf(LT, two).numberOfValues(), 1u);
    Tag tag = tagOf(LO, std::string("A"));
    tag.addValue();
    tag.addValue(std::string("B"));
    EXPECT_EQ(tag.toString(), "A\\\\B");
    EXPECT_EQ(tag.getValueSize(0), 2u);
}

TEST(Tag, ReadsAndWritesDates)
{
    Tag dateTime = tagOf(DT, DateTime(Date(2008, 9, 20), Time(10, 15, 30, 250)));
    dateTime.setValue(Date(2009, 1, 2), 0);
    EXPECT_EQ(dateTime.toString(0), "20090102101530.25");
    EXPECT_EQ(dateTime.toTime(0).fraction, 0.25);
    EXPECT_THROW(dateTime.addValue(Date(2009, 1, 2)), Exception);
    EXPECT_TRUE(dateTime.isNull(1));
    EXPECT_EQ(tagOf(DA, Date(2008, 9, 20)).toDate(0).day, 20);
}

TEST(Tag, RefusesWhatItCannotGive)
{
    const std::string badIndex = "Tag::rangeChecking: index out of range";
    const std::string badType = "Tag::typeChecking: illegal type";
    EXPECT_EQ(complaintOf([] { tagOf(IS, 1, 2).toInt(5); }), badIndex);
    EXPECT_EQ(complaintOf([] { tagOf(DS, 1.0, 2.0).toInt(5); }), badType);
    EXPECT_EQ(complaintOf([] { tagOf(DS, 1.0, 2.0).toUInt(5); }), badIndex);
    EXPECT_EQ(
        complaintOf([] { tagOf(OB).addValue(std::string("x")); }),
        "Tag::addValue: VR of UN,OB,OW,SQ are not supported for strings");
    Tag null = tagOf(SS);
    null.addValue();
    EXPECT_EQ(complaintOf([&] { null.toShort(0); }), "nullChecking: ");
    null.addValue().setSize(1);
    EXPECT_THROW(null.toShort(1), Exception);
    EXPECT_THROW(null.toString(), Exception);
    Tag pointer = tagOf(AT);
    EXPECT_THROW(pointer.addValue(5u), Exception);
    EXPECT_TRUE(pointer.isNull(0));
}

TEST(Tag, Compares)
{
    const auto order = [](const Tag& one, const Tag& other, double tolerance = 0) {
        const int result = one.compare(other, tolerance);
        return result < 0 ? -1 : result > 0;
    };
    EXPECT_EQ(order(tagOf(US, 3, 4), tagOf(US, 3, 5)), -1);
    EXPECT_EQ(order(tagOf(US, 3, 4), tagOf(US, 3)), 1);
    EXPECT_EQ(order(tagOf(DS, 100.0), tagOf(FD, 101.0), 0.01), 0);
    EXPECT_EQ(order(tagOf(DS, 100.0), tagOf(FD, 101.0), 0.001), -1);
    EXPECT_EQ(order(tagOf(IS, 0), tagOf(UL, 4294967295u)), 1);
    EXPECT_EQ(order(tagOf(LO, std::string("ABC")), tagOf(LO, std::string("ABD"))), -1);

    EXPECT_TRUE(tagOf(FD, 1.0).isEqual(tagOf(FD, 1.05), 0.1));
    EXPECT_FALSE(tagOf(FD, 1.0).isEqual(tagOf(FD, 1.05), 0.01));
    EXPECT_FALSE(Tag(TagInfo(TagId(), "", SQ, {})).isEqual(Tag(TagInfo(TagId(), "", UN, {})), 0));
    EXPECT_FALSE(tagOf(IS, std::string("1")).isEqual(tagOf(IS, std::string("01")), 1));
}

TEST(Tag, CopiesAndComparesItems)
{
    Tag sequence = tagOf(SQ);
    sequence.addSequenceItem(boost::make_shared<Tree>());
    sequence.sequenceItems()[0]->addTag(boost::make_shared<Tag>(tagOf(US, 1)));
    sequence.addSequenceItem();
    const boost::shared_ptr<Tag> copy = sequence.copy();
    EXPECT_TRUE(copy->isSequenceItemNull(1));
    EXPECT_EQ(*copy, sequence);
    copy->sequenceItems()[0]->addTag(boost::make_shared<Tag>(tagOf(US, 2)));
    EXPECT_NE(*copy, sequence);
    EXPECT_EQ(sequence.sequenceItems()[0]->getTag(TagId(0x0010, 0x1000), ALL_TAGS)->toInt(0), 1);
    copy->dropSequenceItem(0);
    EXPECT_EQ(copy->numberOfSequenceItems(), 2u);
    EXPECT_NE(*copy, sequence);
    EXPECT_THROW(tagOf(LO).addSequenceItem(boost::make_shared<Tree>()), Exception);
}

TEST(Utils, SplitAndPick)
{
    using namespace Tagwood_Utils;
    EXPECT_EQ(split("a..b", '.', false), (std::list<std::string>{"a", "", "b"}));
    EXPECT_EQ(split("a..b", '.', true), (std::list<std::string>{"a", "b"}));
    EXPECT_EQ(split("", '.', false).size(), 1u);
    EXPECT_TRUE(split("", '.', true).empty());
    EXPECT_EQ(digitsOnly("1.2a-3F", true), "12a3F");
    EXPECT_EQ(beforeFractionPart("12.5.7") + '|' + afterFractionPart("12.5.7"), "12.5|7");
    EXPECT_EQ(toDouble("0.5"), 0.5);
    EXPECT_EQ(Tagwood_Utils::toString(0.5), "0.5");
}
} // namespace
