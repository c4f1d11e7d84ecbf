/*
 * Tests the two written forms of tags, trees and messages: binary records, which go through a Sink
 * and a Source, and text streams. Small objects are compared with their exact bytes, and a whole
 * message has to survive both round trips. The later tests feed cut, altered and deeply nested
 * input and expect an exception or a failed stream. Memory-backed sinks and sources serve nearly
 * all of this; the last test uses real files and devices.
 */
#include "TagwoodException.h"
#include "TagwoodMessage.h"
#include "TestFiles.h"

#include <gtest/gtest.h>

#include <boost/make_shared.hpp>

#include <cstring>
#include <sstream>

using namespace Tagwood;
using namespace Tagwood_Serialization;

namespace {

class MemorySink : public Sink
{
public:
    void writeX(const void* data, unsigned int size) override { bytes.append(static_cast<const char*>(data), size); }
    std::string bytes;
};

class MemorySource : public Source
{
public:
    explicit MemorySource(std::string bytes) : _bytes(std::move(bytes)) {}
    void readX(void* data, unsigned int size) override
    {
        // The position never passes the end, so the subtraction cannot wrap around, while adding
        // size to the position might. A read that is too long throws and moves nothing.
        if (size > _bytes.size() - _at) {
            throw Exception("MemorySource::readX");
        }
        memcpy(data, _bytes.data() + _at, size);
        _at += size;
    }
    void rewind() override { _at = 0; }

private:
    std::string _bytes;
    size_t _at = 0;
};

std::string recordOf(const Serializable& object)
{
    MemorySink sink;
    object.serializeX(sink);
    return sink.bytes;
}

template <typename Object> std::string streamOf(const Object& object)
{
    std::ostringstream stream;
    object.toStream(stream);
    return stream.str();
}

boost::shared_ptr<Tag> makeTag(uint32_t id, Vr vr, const std::string& text)
{
    const auto tag = boost::make_shared<Tag>(TagInfo(TagId(id), "Name", vr, Multiplicity(1, 3)));
    tag->addValue(text);
    return tag;
}

/// With a null value, a large one, and two items.
boost::shared_ptr<Message> makeMessage()
{
    const auto tree = boost::make_shared<Tree>();
    // The byte 0xfc is a u with diaeresis in ISO_IR 100, so the name is not plain ASCII.
    tree->addTag(makeTag(0x00100010, PN, "Eva\\\\M\xfcller"));
    tree->getTag_rw(TagId(0x00100010))->addValue();
    const auto pixels = boost::make_shared<Tag>(TagInfo(TagId(0x7fe00010), "PixelData", OW, Multiplicity(1, 1)));
    // The size is given because the bytes include a zero, at which a C string would end.
    pixels->addValue().setData(4, reinterpret_cast<const uint8_t*>("\xa5\x00\x0f\xff"));
    // 3 MiB lie above the 1 MiB up to which Value allocates directly, so both readers take their
    // path for large values.
    pixels->addValue().setSize(3 << 20);
    tree->addTag(pixels);
    const auto sequence = boost::make_shared<Tag>(TagInfo(TagId(0x00400100), "", SQ, Multiplicity(1, 1)));
    for (const char* text : {"1", "2"}) {
        const auto item = boost::make_shared<Tree>();
        item->addTag(makeTag(0x00200013, IS, text));
        sequence->addSequenceItem(item);
    }
    tree->addTag(sequence);
    const auto message = boost::make_shared<Message>("ISO_IR 100", JPEG_LS_LOSSLESS);
    message->setTags(tree);
    return message;
}

TEST(Records, HaveTheirBytes)
{
    // A record starts with its type in four bytes, lowest first; here type 2 and then the number
    // 0x00100020. The length of 8 has to be given, or the string would end at the first zero.
    EXPECT_EQ(recordOf(TagId(0x0010, 0x0020)), std::string("\x02\0\0\0\x20\0\x10\0", 8));
    EXPECT_EQ(recordOf(Value()), std::string("\x02\0\0\0\0\0\0\0\x02\0\0\0\0\0\0\0", 16));
    const std::string info = recordOf(TagInfo(TagId(0x00100020), "ab", LO, Multiplicity(1, 3)));
    // The text record has its length, 2, before the characters. The 7 is LO's place in the
    // enumeration. The parts add up to 8 + 10 + 8 + 4 + 8 + 8 = 46 bytes.
    EXPECT_EQ(
        info, std::string(
                  "\x02\0\0\0\x20\0\x10\0"
                  "\x09\0\0\0\x02\0\0\0ab"
                  "\x0f\0\0\0\x07\0\0\0"
                  "\x0a\0\0\0"
                  "\x02\0\0\0\x01\0\0\0"
                  "\x02\0\0\0\x03\0\0\0",
                  46));
    // Streams write each byte as two characters, high half first, as '0' plus the half's value; 10
    // becomes ':' and 15 '?'. The lowest byte leads: 0x0f gives "0?", 0xa5 gives ":5", and two
    // zero bytes follow.
    EXPECT_EQ(streamOf(TagId(0x0000a50f)), "0?:50000");
}

TEST(Records, AndStreamsBringTheMessageBack)
{
    const boost::shared_ptr<Message> message = makeMessage();
    Message fromRecord;
    MemorySource source(recordOf(*message));
    fromRecord.deserializeX(source);
    Message fromText;
    // The blank in front checks that reading copes with leading white space.
    std::istringstream stream(' ' + streamOf(*message));
    fromText.fromStream(stream);
    EXPECT_TRUE(stream);
    for (Message* read : {&fromRecord, &fromText}) {
        EXPECT_EQ(read->specificCharacterSet(), "ISO_IR 100");
        EXPECT_EQ(read->syntax(), JPEG_LS_LOSSLESS);
        EXPECT_EQ(read->tags()->tagsSize(), 3u);
        for (const auto& entry : message->tags()->tags()) {
            const boost::shared_ptr<const Tag> tag = read->tags()->getTag(entry.first, ALL_TAGS);
            ASSERT_TRUE(tag);
            EXPECT_TRUE(*tag == *entry.second);
            EXPECT_EQ(tag->info().name(), entry.second->info().name());
        }
    }
}

TEST(Records, HoldInheritedTagsAndStreamsRefuseThem)
{
    const auto parent = boost::make_shared<Tree>();
    parent->addTag(makeTag(0x00100010, PN, "Eva"));
    Tree child(parent);
    child.addTag(makeTag(0x00200013, IS, "1"));
    Tree read;
    MemorySource source(recordOf(child));
    read.deserializeX(source);
    // tagsSize counts own tags, so the inherited name has become one of the reader's own.
    EXPECT_EQ(read.tagsSize(), 2u);
    EXPECT_THROW(streamOf(child), Exception);
}

TEST(Records, TakeTagsInAnyOrder)
{
    // The head of a tree's record: a number, type 2, that says three tags follow. They come out of
    // order and with id 5 twice; the later one wins, which leaves two.
    std::string bytes("\x02\0\0\0\x03\0\0\0", 8);
    for (const auto& tag : {makeTag(5, LO, "old"), makeTag(3, LO, "first"), makeTag(5, LO, "new")}) {
        bytes += recordOf(*tag);
    }
    MemorySource source(bytes);
    Tree tree;
    tree.deserializeX(source);
    EXPECT_EQ(tree.tagsSize(), 2u);
    EXPECT_EQ(tree.getTag(TagId(5), ALL_TAGS)->toString(), "new");
}

/// Every cut and every lying size ends in an exception or a failed stream, and takes little memory.
TEST(Records, SurviveDamage)
{
    const auto small = boost::make_shared<Message>(*makeMessage());
    // Without the 3 MiB value the loops below, which read the message again for every offset, stay
    // fast.
    small->tags()->removeTag(TagId(0x7fe00010));
    const std::string record = recordOf(*small);
    const std::string text = streamOf(*small);
    // Stops short of the full size, since the whole record is valid.
    for (size_t size = 0; size < record.size(); ++size) {
        MemorySource source(record.substr(0, size));
        EXPECT_THROW(Message().deserializeX(source), Exception);
    }
    for (size_t size = 0; size < text.size(); ++size) {
        std::istringstream stream(text.substr(0, size));
        Message().fromStream(stream);
        EXPECT_FALSE(stream);
    }
    for (size_t at = 0; at + 4 <= record.size(); ++at) {
        std::string damaged = record;
        // Read as a number, lowest byte first, this is 0xfffffff0, nearly 4 GiB. Where it hits a
        // size, the reader must not allocate that much; where it hits a text, reading may succeed.
        // So nothing is expected but that no other exception gets out.
        damaged.replace(at, 4, "\xf0\xff\xff\xff");
        MemorySource source(damaged);
        try {
            Message().deserializeX(source);
        } catch (const Exception&) {
        }
        damaged = text;
        // Takes the first 8 characters, which stand for the bytes 0f ff ff ff and thus for
        // 0xffffff0f.
        damaged.replace(at, 8, "0?????????", 8);
        std::istringstream stream(damaged);
        Message().fromStream(stream);
    }
}

TEST(Records, EndDeepNesting)
{
    auto tree = boost::make_shared<Tree>();
    // Both writers must give up somewhere before 300 levels.
    for (int level = 0; level < 300; ++level) {
        const auto sequence = boost::make_shared<Tag>(TagInfo(TagId(0x00400100), "", SQ, Multiplicity(1, 1)));
        sequence->addSequenceItem(tree);
        tree = boost::make_shared<Tree>();
        tree->addTag(sequence);
    }
    EXPECT_THROW(recordOf(*tree), Exception);
    EXPECT_THROW(streamOf(*tree), Exception);

    // As a file could have it: a tree with one sequence with one item with ...
    const std::string one("\x02\0\0\0\x01\0\0\0", 8);
    // The record of a sequence without items ends with its item count, 8 bytes long. The loop cuts
    // that off and puts a count of one in its place. The record is pieced together by hand because
    // the writer refuses such depth.
    const std::string sequence = recordOf(Tag(TagInfo(TagId(0x00400100), "", SQ, Multiplicity(1, 1))));
    std::string record;
    for (int level = 0; level < 100000; ++level) {
        record += one + sequence.substr(0, sequence.size() - one.size()) + one;
    }
    MemorySource source(record);
    EXPECT_THROW(Tree().deserializeX(source), Exception);
}

TEST(Files, ReportFailures)
{
    const std::string name = scratchFile("message.bin");
    const boost::shared_ptr<Message> message = makeMessage();
    {
        // The block destroys the sink, and so finishes the file, before it is opened for reading.
        FileSink sink(name);
        message->serializeX(sink);
    }
    FileSource source(name);
    Message read;
    read.deserializeX(source);
    // The message has used up the file, so one more read must fail.
    EXPECT_THROW(TagId().deserializeX(source), Exception);
    source.rewind();
    // Reads into a message that is already filled. The equal records show that nothing is left
    // over or doubled.
    read.deserializeX(source);
    EXPECT_EQ(recordOf(read), recordOf(*message));
    source.rewind();
    EXPECT_THROW(TagId().deserializeX(source), Exception); // a text record comes first

    EXPECT_THROW(FileSink("/nowhere/message.bin"), Exception);
    EXPECT_THROW(FileSource("/nowhere/message.bin"), Exception);
    // On Linux this device opens normally and fails each write for lack of space, so the error has
    // to come out of serializeX.
    FileSink full("/dev/full");
    EXPECT_THROW(message->serializeX(full), Exception);
    // A sequence that has dropped an item can no longer be written, nor can a message fresh from
    // its default constructor.
    message->tags()->getTag_rw(TagId(0x00400100))->dropSequenceItem(0);
    EXPECT_THROW(recordOf(*message), Exception);
    EXPECT_THROW(recordOf(Message()), Exception);
}
} // namespace
