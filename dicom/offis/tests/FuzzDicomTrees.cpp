// Feeds damaged data to everything that reads tag trees from outside: DICOM files and both serialized forms.
//
//     cmake --preset fuzz && ninja -C build/fuzz FuzzDicomTrees
//     build/fuzz/fuzzers/FuzzDicomTrees -make-seeds=FOLDER dicom/offis/tests/data/*.dcm
//     build/fuzz/fuzzers/FuzzDicomTrees -max_total_time=600 FOLDER

#include "TagwoodException.h"
#include "TagwoodReader.h"
#include "TagwoodStructuredMF.h"
#include "TagwoodWriter.h"

#include <boost/make_shared.hpp>

#include <cstring>
#include <fstream>
#include <sstream>

#include <sys/mman.h>
#include <unistd.h>

using namespace Tagwood;

namespace {

/// What the rest of the data is; the first byte says it.
enum class Form { Records, Text, File, FileAsUTF8, Count };

/// A file in memory, for those who want a name.
class MemoryFile
{
public:
    // The name leads to the open descriptor, so the object must outlive whoever opens the file by
    // that name.
    MemoryFile(const void* data, size_t size) : _file(memfd_create("fuzz", 0))
    {
        // A short write would test other bytes than the fuzzer handed over and make its findings
        // impossible to repeat, so the process ends.
        if (write(_file, data, size) != ssize_t(size)) {
            abort();
        }
    }
    ~MemoryFile() { close(_file); }
    std::string name() const { return "/proc/self/fd/" + std::to_string(_file); }

private:
    // Owned by this object; closing it gives the memory back.
    const int _file;
};

// The flag fills the last two arguments, so the UTF-8 form also leaves out pixel data. The two
// file forms thus take different ways through the reader.
boost::shared_ptr<Message> readFile(const std::string& name, bool utf8)
{
    return Reader::create(Dict::singleton(nullptr))->readMessage(IOParameter::create(name, false, utf8, utf8));
}

// Lets exceptions out; the caller wraps the call in tryTo(). Text is parsed straight from memory,
// while the other forms need a file name.
boost::shared_ptr<Message> readAs(Form form, const uint8_t* data, size_t size)
{
    const auto message = boost::make_shared<Message>();
    if (form == Form::Text) {
        // The size is given because damaged data may hold zeros, which would otherwise end the
        // string.
        std::istringstream stream(std::string(reinterpret_cast<const char*>(data), size));
        message->fromStream(stream);
        return message;
    }
    const MemoryFile file(data, size);
    if (form != Form::Records) {
        return readFile(file.name(), form == Form::FileAsUTF8);
    }
    Tagwood_Serialization::FileSource source(file.name());
    message->deserializeX(source);
    return message;
}

// Swallows only Exception, the proper answer to bad data. Anything else escapes to the fuzzer and
// counts as a finding. Wrapping each operation on its own lets the next ones run after one has
// failed.
template <typename Work> void tryTo(const Work& work)
{
    try {
        work();
    } catch (const Exception&) {
    }
}

void useTree(const Tree& tree)
{
    const auto tags = tree.getTags(ALL_TAGS);
    for (const auto& entry : *tags) {
        const Tag& tag = *entry.second;
        tryTo([&] { tag.toString(); });
        tryTo([&] { tag.toDouble(0); });
        tryTo([&] { tag.copy()->toDateTime(0); });
        tryTo([&] { tag.compare(*tag.copy(), 0.1); });
        if (tag.isSequence()) {
            for (const auto& item : tag.sequenceItems()) {
                // Items may be null, so they are tested before the descent.
                if (item) {
                    useTree(*item);
                }
            }
        }
    }
}

void useMessage(Message& message)
{
    const boost::shared_ptr<Tree> tree = message.tags();
    if (!tree) {
        return;
    }
    useTree(*tree);
    // The layout works on the message's own tree. Conversion and writing below get it as these
    // calls left it, even if one of them threw halfway.
    tryTo([&] {
        StructuredMF layout(tree);
        layout.frameIndexForGridPosition(0, 0, 0);
        layout.extractTagTreeForGridPosition(1, 0, 0, StructuredMF::MERGED_COPY);
        layout.normalizeTagStructure(0.1, true);
    });
    tryTo([&] { message.convertToCharacterSet("ISO_IR 192"); });
    const MemoryFile file("", 0);
    tryTo([&] {
        const auto parameters = IOParameter::create(file.name(), true, true, true);
        Writer::create(Dict::singleton(nullptr))->writeMessage(parameters, boost::make_shared<Message>(message));
    });
}

/// Each DICOM file in all forms.
int makeSeeds(const std::string& folder, int count, char** files)
{
    for (int i = 0; i < count; ++i) {
        std::ostringstream dicom;
        dicom << std::ifstream(files[i], std::ios::binary).rdbuf();
        const boost::shared_ptr<Message> message = readFile(files[i], true);
        std::ostringstream text;
        message->toStream(text);
        const std::string records = folder + "/records";
        {
            // The block ends the sink before the file is read back; otherwise bytes could still be
            // missing.
            Tagwood_Serialization::FileSink sink(records);
            message->serializeX(sink);
        }
        std::ostringstream recordBytes;
        recordBytes << std::ifstream(records, std::ios::binary).rdbuf();
        unlink(records.c_str());
        // In the order of Form, because the index becomes the first byte of the seed. Seed 0-2
        // starts with byte 2, and 2 % 4 picks Form::File again.
        const std::string forms[] = {recordBytes.str(), text.str(), dicom.str(), dicom.str()};
        for (int form = 0; form < int(Form::Count); ++form) {
            std::ofstream(folder + "/seed" + std::to_string(i) + '-' + std::to_string(form), std::ios::binary)
                << char(form) << forms[form];
        }
    }
    return 0;
}
} // namespace

// Runs once before fuzzing. With the option first, the files start at argument 2: a program name,
// the option and two files make argc 4 and a count of 2. The exit keeps fuzzing from starting.
extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv)
{
    const char* const option = "-make-seeds=";
    if (*argc > 1 && strncmp((*argv)[1], option, strlen(option)) == 0) {
        exit(makeSeeds((*argv)[1] + strlen(option), *argc - 2, *argv + 2));
    }
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    if (size) {
        // Any first byte gives a valid form: 6 % 4 is 2, a file. Empty input has no such byte and
        // is passed over.
        tryTo([&] { useMessage(*readAs(Form(*data % int(Form::Count)), data + 1, size - 1)); });
    }
    return 0;
}
