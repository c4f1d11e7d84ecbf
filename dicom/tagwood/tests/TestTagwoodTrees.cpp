#include "TagwoodDump.h"
#include "TagwoodException.h"
#include "TagwoodMessage.h"
#include "TagwoodReader.h"
#include "TagwoodUnicode.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

#include <fstream>
#include <sstream>

using namespace Tagwood;

namespace {

const TagId modality(0x0008, 0x0060);
const TagId patientName(0x0010, 0x0010);
const TagId instanceNumber(0x0020, 0x0013);

boost::shared_ptr<Tag> makeTag(const TagId& id, Vr vr, const std::string& text)
{
    const auto tag = boost::make_shared<Tag>(TagInfo(id, "", vr, Multiplicity(1, 1)));
    tag->addValue(text);
    return tag;
}

std::string idsOf(const Tree& tree, TagSelector selector)
{
    std::string text;
    const auto ids = tree.tagIds(selector);
    const auto tags = tree.getTags(selector);
    EXPECT_EQ(ids->size(), tags->size());
    for (const TagId& id : *ids) {
        text += id.toString();
    }
    return text;
}

/// Knows one attribute.
class SmallDict : public Dict
{
public:
    std::string transferSyntaxText(TransferSyntax) const override { return "Text"; }
    TagInfo tagInfo(const std::string& name) const override
    {
        if (name != "PatientName") {
            throw Exception("SmallDict::tagInfo");
        }
        return TagInfo(patientName, name, PN, Multiplicity(1, 1));
    }
    TagInfo tagInfo(const TagId& id) const override
    {
        if (id != patientName) {
            throw Exception("SmallDict::tagInfo");
        }
        return tagInfo(std::string("PatientName"));
    }
    bool containsTagId(const TagId& id) const override { return id == patientName; }
    bool containsTagName(const std::string& name) const override { return name == "PatientName"; }
    void postInitialize() const override { ++initializations; }

    static void registerOne() { setSingleton(boost::make_shared<SmallDict>()); }
    static inline int initializations = 0;
};

/// The root has modality and name, the child number and name, the grandchild nothing.
class Trees : public testing::Test
{
protected:
    Trees()
    {
        root->addTag(makeTag(modality, CS, "MR"));
        root->addTag(makeTag(patientName, PN, "Root"));
        child = boost::make_shared<Tree>(root);
        child->addTag(makeTag(patientName, PN, "Child"));
        child->addTag(makeTag(instanceNumber, IS, "1"));
        grandchild = boost::make_shared<Tree>(child);
    }

    const boost::shared_ptr<Tree> root = boost::make_shared<Tree>();
    boost::shared_ptr<Tree> child;
    boost::shared_ptr<Tree> grandchild;
};

TEST_F(Trees, InheritTags)
{
    EXPECT_EQ(idsOf(*grandchild, ALL_TAGS), "(0008,0060)(0010,0010)(0020,0013)");
    EXPECT_EQ(idsOf(*grandchild, NON_ROOT_TAGS), "(0010,0010)(0020,0013)");
    EXPECT_EQ(idsOf(*grandchild, OWN_TAGS), "");
    EXPECT_EQ(idsOf(*root, NON_ROOT_TAGS), "");
    EXPECT_EQ(idsOf(*root, TagSelector(3)), "");
    EXPECT_EQ(grandchild->getTag(patientName, ALL_TAGS)->toString(), "Child");
    EXPECT_FALSE(grandchild->hasTag(modality, NON_ROOT_TAGS));
    EXPECT_FALSE(child->getTag_rw(modality));
    EXPECT_EQ(grandchild->root(), root);
    root->root().reset();
    EXPECT_TRUE(root->hasTag(modality, OWN_TAGS));
}

TEST_F(Trees, HideInheritedTags)
{
    child->removeTag(modality);
    child->removeTag(patientName); // its own and the root's
    EXPECT_EQ(idsOf(*grandchild, ALL_TAGS), "(0020,0013)");
    EXPECT_FALSE(child->hasTag(patientName, OWN_TAGS) || child->getTag_rw(patientName));
    EXPECT_EQ(child->tagsSize(), 3u);
    EXPECT_TRUE(root->hasTag(modality, ALL_TAGS));
    child->removeTag(modality);
    child->addTag(makeTag(modality, CS, "CT"));
    EXPECT_EQ(grandchild->getTag(modality, ALL_TAGS)->toString(), "CT");

    const auto target = boost::make_shared<Tree>();
    target->addTags(child);
    EXPECT_EQ(idsOf(*target, ALL_TAGS), "(0008,0060)(0020,0013)");
}

TEST_F(Trees, ShareOrCopyTags)
{
    const boost::shared_ptr<Tree> plain = child->copy();
    const boost::shared_ptr<Tree> merged = child->mergedCopy(ALL_TAGS);
    EXPECT_EQ(plain->parent(), root);
    EXPECT_FALSE(merged->hasParent());
    EXPECT_EQ(idsOf(*merged, OWN_TAGS), "(0008,0060)(0010,0010)(0020,0013)");
    EXPECT_EQ(idsOf(*child->copy(TagId(0x0008, 0), TagId(0x0010, 0xffff)), OWN_TAGS), "(0008,0060)(0010,0010)");
    const auto ids = boost::make_shared<Tree::TagIds>(Tree::TagIds{instanceNumber, modality, TagId(9, 9)});
    EXPECT_EQ(idsOf(*child->copy(ids), OWN_TAGS), "(0008,0060)(0020,0013)");

    const auto sharing = boost::make_shared<Tree>();
    const auto copying = boost::make_shared<Tree>();
    sharing->addTags(child);
    copying->setTags(child);
    child->getTag_rw(patientName)->setValue(std::string("New"), 0);
    EXPECT_EQ(sharing->getTag(patientName, ALL_TAGS)->toString(), "New");
    for (const auto& copy : {copying, plain, merged}) {
        EXPECT_EQ(copy->getTag(patientName, ALL_TAGS)->toString(), "Child");
    }
}

TEST_F(Trees, FindTagsByKeyword)
{
    EXPECT_FALSE(child->getTag("PatientName", ALL_TAGS));
    const auto sequence = boost::make_shared<Tag>(TagInfo(TagId(0x0040, 0x0100), "", SQ, Multiplicity(1, 1)));
    const auto item = boost::make_shared<Tree>();
    item->addTag(makeTag(patientName, PN, "Item"));
    sequence->addSequenceItem(item);
    sequence->addSequenceItem();
    child->addTag(sequence);
    child->setDict(boost::make_shared<SmallDict>());
    EXPECT_EQ(child->getTag("PatientName", ALL_TAGS)->toString(), "Child");
    EXPECT_EQ(item->getTag("PatientName", ALL_TAGS)->toString(), "Item");
    EXPECT_FALSE(child->hasTag("Unknown", ALL_TAGS) || root->hasDict());
}

TEST(Dictionary, IsLoadedOnDemand)
{
    class Loader : public Tagwood_Utils::LoadLibraryDelegate
    {
    public:
        void loadLibraries() override
        {
            ++loads;
            SmallDict::registerOne();
        }
        int loads = 0;
    };
    EXPECT_THROW(Dict::singleton(nullptr), Exception);
    EXPECT_THROW(Reader::create(boost::make_shared<SmallDict>()), Exception);
    Loader loader;
    EXPECT_EQ(Dict::singleton(&loader)->name(patientName), "PatientName");
    EXPECT_EQ(Dict::singleton(&loader)->vr(patientName), PN);
    EXPECT_EQ(loader.loads, 1);
    EXPECT_EQ(SmallDict::initializations, 1);
}

TEST(PrivateSlots, AreFoundReservedAndRemoved)
{
    const auto parent = boost::make_shared<Tree>();
    EXPECT_EQ(parent->getPrivateSlot(0x0029, "X"), 0x10);
    EXPECT_EQ(parent->getPrivateSlot(0x0029, "X"), 0x10);
    Tree tree(parent);
    const auto unreadable = boost::make_shared<Tag>(TagInfo(TagId(0x0029, 0x0011), "", OB, Multiplicity(1, 1)));
    unreadable->addValue().setSize(2);
    tree.addTag(unreadable);
    EXPECT_EQ(tree.getPrivateSlot(0x0029, "Y"), 0x12);
    EXPECT_EQ(tree.findPrivateSlot(0x0029, "X", false), 0x10);
    EXPECT_EQ(tree.findPrivateSlot(0x0029, "Z", false), 0);

    const std::pair<uint32_t, const char*> creators[] = {
        {0x00291010, "X"}, {0x00290010, "X"}, {0x00291234, "Y"}, {0x00290005, ""},
        {0x00290100, ""},  {0x00281010, ""},  {0x00295000, ""},
    };
    for (const auto& [id, creator] : creators) {
        EXPECT_EQ(tree.getPrivateCreator(TagId(id)), creator) << TagId(id).toString();
    }

    for (const uint32_t id : {0x00291000, 0x002910ff, 0x00291100}) {
        tree.addTag(makeTag(TagId(id), LO, "value"));
    }
    tree.removePrivateTags(0x0029, 0x100);
    tree.removePrivateTags(0x0029, 0x10);
    EXPECT_EQ(idsOf(tree, ALL_TAGS), "(0029,0011)(0029,0012)(0029,1100)");
    EXPECT_TRUE(parent->hasTag(TagId(0x0029, 0x0010), ALL_TAGS));
    for (unsigned slot = 0; slot < 0xf0; ++slot) {
        tree.getPrivateSlot(0x0031, std::to_string(slot));
    }
    EXPECT_EQ(tree.getPrivateSlot(0x0031, "one more"), 0);
}

TEST(Unicode, ConvertsTheThreeSets)
{
    using namespace Tagwood_Unicode;
    EXPECT_EQ(latin1ToUTF8("M\xfcller"), "M\xc3\xbcller");
    EXPECT_EQ(UTF8toLatin1("M\xc3\xbcller \xe2\x82\xac \xf0\x9f\x98\x80 \xa9"), "M\xfcller ? ? \xa9");
    EXPECT_THROW(UTF8toLatin1("M\xc3"), Exception);
    EXPECT_THROW(UTF8toLatin1("\xf0\x9f\x98"), Exception);
    EXPECT_THROW(toUTF8("\\ISO 2022 IR 87", "x"), Exception);
    std::string text = "\xe9";
    EXPECT_FALSE(convertCharacterSet("ISO_IR 100", "ISO_IR 6", text));
    EXPECT_TRUE(convertCharacterSet("ISO_IR 6", "ISO_IR 192", text));
    EXPECT_EQ(text, "\xc3\xa9");
}

TEST(Message, ConvertsAllTextsOrNone)
{
    const auto tree = boost::make_shared<Tree>();
    const auto item = boost::make_shared<Tree>();
    const auto sequence = boost::make_shared<Tag>(TagInfo(TagId(0x0040, 0x0100), "", SQ, Multiplicity(1, 1)));
    sequence->addSequenceItem(item);
    item->addTag(makeTag(patientName, PN, "\xc3\xa9"));
    tree->addTag(makeTag(modality, CS, "\xc3\xa9"));
    tree->addTag(makeTag(patientName, PN, "M\xc3\xbcller"));
    tree->addTag(sequence);
    Message message("ISO_IR 192", EXPLICIT_LITTLE_ENDIAN);
    message.setTags(tree);

    item->addTag(makeTag(instanceNumber, LO, "broken \xc3"));
    EXPECT_THROW(message.convertToCharacterSet("ISO_IR 100"), Exception);
    EXPECT_EQ(tree->getTag(patientName, ALL_TAGS)->toString(), "M\xc3\xbcller");
    EXPECT_EQ(message.specificCharacterSet(), "ISO_IR 192");

    item->removeTag(instanceNumber);
    message.convertToCharacterSet("ISO_IR 100");
    EXPECT_EQ(tree->getTag(patientName, ALL_TAGS)->toString(), "M\xfcller");
    EXPECT_EQ(item->getTag(patientName, ALL_TAGS)->toString(), "\xe9");
    EXPECT_EQ(tree->getTag(modality, ALL_TAGS)->toString(), "\xc3\xa9");
    EXPECT_EQ(message.specificCharacterSet(), "ISO_IR 100");

    EXPECT_THROW(message.convertToCharacterSet("ISO_IR 144"), Exception);
    EXPECT_EQ(message.specificCharacterSet(), "ISO_IR 100");
    Message copy = message;
    EXPECT_NE(copy.tags(), message.tags());
    message.setTags(boost::shared_ptr<const Tree>(tree));
    EXPECT_FALSE(message.tags());
    message.convertToCharacterSet("ISO_IR 192");
    EXPECT_EQ(message.specificCharacterSet(), "ISO_IR 100");
}

TEST(Message, ConvertsItemsFromTheirOwnCharacterSets)
{
    const TagId characterSet(0x0008, 0x0005);
    const struct
    {
        const char* set;
        const char* name;
        const char* convertedSet;
        const char* convertedName;
    } items[] = {
        {"ISO_IR 100", "\xe9", "ISO_IR 192", "\xc3\xa9"},
        {"ISO_IR 192", "\xc3\xa9", "ISO_IR 192", "\xc3\xa9"},
        {"ISO_IR 144", "\xb8", "ISO_IR 144", "\xb8"},
    };
    const auto tree = boost::make_shared<Tree>();
    const auto sequence = boost::make_shared<Tag>(TagInfo(TagId(0x0040, 0x0100), "", SQ, Multiplicity(1, 1)));
    tree->addTag(sequence);
    for (const auto& one : items) {
        const auto item = boost::make_shared<Tree>();
        item->addTag(makeTag(characterSet, CS, one.set));
        item->addTag(makeTag(patientName, PN, one.name));
        sequence->addSequenceItem(item);
    }
    Message message("ISO_IR 100", EXPLICIT_LITTLE_ENDIAN);
    message.setTags(tree);
    message.convertToCharacterSet("ISO_IR 192");
    for (unsigned i = 0; i < std::size(items); ++i) {
        const Tree& item = *sequence->sequenceItems()[i];
        EXPECT_EQ(item.getTag(characterSet, ALL_TAGS)->toString(), items[i].convertedSet);
        EXPECT_EQ(item.getTag(patientName, ALL_TAGS)->toString(), items[i].convertedName);
    }
}

/// Files are its own business, so only the filters count here.
class Filters : public IOParameter
{
public:
    explicit Filters(std::string fileName = "") : _fileName(std::move(fileName)) {}
    std::string fileName() const override { return _fileName; }
    bool isForWriting() const override { return true; }
    bool isHeaderOnly() const override { return false; }
    bool isUTF8() const override { return false; }
    boost::shared_ptr<IOParameter> cloneWith(std::string, bool, bool, bool) const override { return {}; }

private:
    std::string _fileName;
};

TEST(IOParameter, SelectsTags)
{
    const auto info = [](const TagId& id, Vr vr) { return TagInfo(id, "", vr, Multiplicity(1, 1)); };
    Filters filters;
    EXPECT_TRUE(filters.process(info(patientName, PN)));
    filters.vrs_ToIgnore() = {PN};
    EXPECT_FALSE(filters.process(info(patientName, PN)));
    filters.vrs_ToProcess() = {PN, DA};
    EXPECT_TRUE(filters.process(info(patientName, PN)));
    EXPECT_FALSE(filters.process(info(modality, CS)));
    filters.tagId_Interval() = {TagId::create(modality), TagId::create(patientName)};
    EXPECT_TRUE(filters.processTagId(modality));
    EXPECT_FALSE(filters.processTagId(patientName));
    const Filters copy = filters;
    filters.tagId_Interval().first->rawId() = 0;
    EXPECT_EQ(*copy.tagId_Interval().first, modality);
}

TEST(Dump, ShowsAMessage)
{
    class TextWriter : public Dump
    {
    public:
        TextWriter() : Dump(boost::make_shared<SmallDict>()) {}
        void writeMessage(const boost::shared_ptr<const IOParameter>&, boost::shared_ptr<Message>) override {}
        boost::shared_ptr<Writer> cloneForDict(const boost::shared_ptr<const Dict>&) const override { return {}; }
    };
    const auto tree = boost::make_shared<Tree>();
    const auto item = boost::make_shared<Tree>();
    const auto sequence = boost::make_shared<Tag>(TagInfo(TagId(0x0040, 0x0100), "Steps", SQ, Multiplicity(1, 2)));
    sequence->addSequenceItem(item);
    sequence->addSequenceItem(boost::make_shared<Tree>());
    item->addTag(makeTag(TagId(0x0041, 0x1001), US, "512"));
    item->getTag_rw(TagId(0x0041, 0x1001))->addValue();
    tree->addTag(makeTag(patientName, PN, "Eva"));
    tree->addTag(sequence);
    const auto message = boost::make_shared<Message>("ISO_IR 100", JPEG_2000);
    message->setTags(boost::shared_ptr<const Tree>(tree)); // as images give them
    const std::string file = scratchFile("dump.txt");
    TextWriter().write(boost::make_shared<Filters>(file), message);
    std::stringstream text;
    text << std::ifstream(file).rdbuf();
    EXPECT_EQ(
        text.str(), "Transfer Syntax: Text JPEG_2000\n"
                    "Specific Character Set: ISO_IR 100\n"
                    "(0010,0010) VR: PN VM: 1-1 PatientName\n"
                    "   1: 'Eva'\n"
                    "(0040,0100) VR: SQ VM: 1-2 Steps\n"
                    "   <<< 1\n"
                    "      (0041,1001) VR: US VM: 1-1 - non std. tag -\n"
                    "         1: 512\n"
                    "         2: NULL\n"
                    "   >>> 1\n"
                    "   <<< 2\n"
                    "   >>> 2\n");
    EXPECT_THROW(TextWriter().write(boost::make_shared<Filters>(""), message), Exception);
    EXPECT_THROW(TextWriter().write(boost::make_shared<Filters>("/dev/full"), message), Exception);
}
} // namespace
