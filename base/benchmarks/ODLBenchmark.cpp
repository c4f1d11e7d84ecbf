// How fast trees of the definition language are read and searched, next to pugixml with the same tree as XML.

#include "ORVAODLParser.h"
#include "ORVATree.h"

#include <QDataStream>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QTemporaryDir>
#include <QTextStream>

#include <algorithm>
#include <cstdio>
#include <functional>
#include <pugixml.hpp>
#include <random>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Generates module trees, stores them as text, XML and binary files and compares how fast these
// are loaded and how fast children are found by name. Unlike the making of the files, the timed
// runs happen in this process: a contender leaves its result in variables of the function that
// started the race, and its clear function frees them after the clock has been read. Where memory
// is asked for, it is measured apart, in a forked child for each contender, before the first timed
// round.
constexpr int rounds = 9;
constexpr int definitionFiles = 5000;

/// Modules with fields, as networks and definition files have them.
class TreeGenerator
{
public:
    // Adds 54 nodes: six for the module with its name, frame and groups, and four for each of the
    // twelve fields. Three modules, as in a definition file here, make 162.
    void addModule(ORVATree* parent)
    {
        ORVATree* const module = parent->addTree("module", "Module" + number(2000));
        module->addTree("name", "Instance" + number(100000));
        ORVATree* const internal = module->addTree("internal");
        internal->addTree("frame", QString("%1 %2 128 64").arg(number(4000), number(4000)));
        internal->addTree("moduleGUIWindowActive", _random() % 2 ? "yes" : "no");
        ORVATree* const fields = module->addTree("fields");
        for (int i = 0; i < 12; ++i) {
            ORVATree* const field = fields->addTree("field", "field" + number(300));
            field->addTree("type", _random() % 2 ? "Float" : "String");
            field->addTree("value", value());
            field->addTree("tooltip", "What the field with the number " + number(10000) + " is for");
        }
    }

private:
    QString number(uint end) { return QString::number(_random() % end); }
    QString value()
    {
        switch (_random() % 4) {
        case 0:
            return number(1000);
        case 1:
            return number(1000) + "." + number(1000);
        case 2:
            return "/data/images/series" + number(5000) + ".tif";
        default:
            return _random() % 2 ? "TRUE" : "FALSE";
        }
    }

    // Seeded with a constant, so a new generator makes the same sequence of modules again.
    std::mt19937 _random{1};
};

/// The same tree with the values as attributes.
void addXml(const ORVATree* tree, pugi::xml_node parent)
{
    // Starts with the children, so the root's own name and value are not copied; writeFiles gives
    // the XML a root of its own.
    for (const ORVATree* child : tree->children()) {
        pugi::xml_node node = parent.append_child(child->getName().toUtf8().constData());
        node.append_attribute("value") = child->getValue().toUtf8().constData();
        addXml(child, node);
    }
}

void writeFiles(const ORVATree* tree, const QString& name)
{
    QFile text(name + ".odl");
    text.open(QIODevice::WriteOnly);
    QTextStream stream(&text);
    tree->writeToTextStream(ORVATree::Utf8, stream, true);
    stream.flush();
    // The same "/data" goes into readFromDataStream in readBinary.
    tree->writeToBinaryFile(name + ".bin", "/data");
    pugi::xml_document xml;
    addXml(tree, xml.append_child("root"));
    xml.save_file(qPrintable(name + ".xml"));
}

void check(bool ok, const char* what)
{
    if (!ok) {
        qFatal("%s failed", what);
    }
}

ORVATreePtr readText(const QString& file, int mode)
{
    ORVAODLParser parser(mode);
    check(parser.parseORVAODL(file), "reading text");
    // The tree is held by the pointer returned and outlives the parser, whose end still falls into
    // the measured time.
    return parser.getTree();
}

ORVATreePtr readBinary(const QString& file)
{
    QFile device(file);
    device.open(QIODevice::ReadOnly);
    QDataStream stream(&device);
    const ORVATreePtr tree = new ORVATree("root");
    check(tree->readFromDataStream(stream, "/data"), "reading binary");
    return tree;
}

struct Contender {
    const char* name;
    /// Does the work and keeps what it made, so that freeing it is not measured.
    std::function<void()> run;
    std::function<void()> clear = [] {};
    std::vector<double> milliseconds{};

    // Needs sorted times and at least one of them; race sorts before it asks. With nine rounds
    // this is the fifth.
    double median() const { return milliseconds[milliseconds.size() / 2]; }
};

size_t residentMegabytes()
{
    QFile statm("/proc/self/statm");
    statm.open(QIODevice::ReadOnly);
    // The second number in statm is the resident size in pages. 25,600 pages of 4,096 bytes,
    // shifted by 20 bits, are 100 MB.
    return statm.readAll().split(' ')[1].toULongLong() * size_t(sysconf(_SC_PAGESIZE)) >> 20;
}

/// The allocator puts work with freed memory off until the next large request, which must not fall on the next
/// contender.
void settleFreedMemory()
{
    std::vector<char> large(100000);
    large.back() = 1;
}

/// Leaves the memory of this process as it is.
void inChild(const std::function<void()>& work)
{
    const pid_t child = fork();
    if (child == 0) {
        work();
        // _exit leaves stdio unflushed, so the rest of the buffer is written here. It skips
        // destructors too, which leaves the temporary directory to the parent.
        std::fflush(stdout);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    // A child that ends in qFatal has a status other than 0, so its failure ends the parent as
    // well.
    check(status == 0, "making the files");
}

/// Runs them in turns, so that whatever else the machine does falls on all alike.
void race(const char* title, std::vector<Contender> contenders, bool withMemory = false)
{
    std::printf("%s\n", title);
    for (const Contender& contender : contenders) {
        if (withMemory) {
            // What the run loads goes with the child, so the timed rounds below do not start with
            // its memory.
            inChild([&] {
                const size_t before = residentMegabytes();
                contender.run();
                std::printf("  %-20s takes %zu MB\n", contender.name, residentMegabytes() - before);
            });
        }
    }
    for (int round = 0; round < rounds; ++round) {
        for (Contender& contender : contenders) {
            QElapsedTimer timer;
            timer.start();
            contender.run();
            contender.milliseconds.push_back(double(timer.nsecsElapsed()) * 1e-6);
            contender.clear();
            settleFreedMemory();
        }
    }
    // The first contender is sorted in the first turn, so its median is right for the others. It
    // prints 1.00 itself; 50 ms against its 200 ms print 4.00.
    for (Contender& contender : contenders) {
        std::sort(contender.milliseconds.begin(), contender.milliseconds.end());
        std::printf("  %-20s median %8.2f ms  best %8.2f ms  speed of the first's %5.2f\n", contender.name,
                    contender.median(), contender.milliseconds.front(),
                    contenders.front().median() / contender.median());
    }
}

void readLargeNetwork(const QString& directory)
{
    const QString name = directory + "/network";
    // The tree is needed only for the files, and in a child it takes its memory with it.
    inChild([&] {
        const ORVATreePtr tree = new ORVATree("root");
        TreeGenerator generator;
        for (int i = 0; i < 31000; ++i) {
            generator.addModule(tree);
        }
        writeFiles(tree, name);
        std::printf("%d nodes: text %lld MB, XML %lld MB, binary %lld MB\n", tree->deepCount(),
                    QFile(name + ".odl").size() / 1000000, QFile(name + ".xml").size() / 1000000,
                    QFile(name + ".bin").size() / 1000000);
    });
    // Declared outside the lambdas, so a result lives from run to clear, where reset() or nullptr
    // lets it go.
    pugi::xml_document xml;
    ORVATreePtr tree;
    race("One large network",
         {{"pugixml", [&] { check(xml.load_file(qPrintable(name + ".xml")), "reading XML"); }, [&] { xml.reset(); }},
          {"text", [&] { tree = readText(name + ".odl", ORVAODLParser::KeepVariables); }, [&] { tree = nullptr; }},
          {"binary", [&] { tree = readBinary(name + ".bin"); }, [&] { tree = nullptr; }}},
         true);
}

void readDefinitions(const QString& directory)
{
    inChild([&] {
        const ORVATreePtr all = new ORVATree("root");
        TreeGenerator generator;
        for (int i = 0; i < definitionFiles; ++i) {
            const ORVATreePtr tree = new ORVATree("root");
            for (int module = 0; module < 3; ++module) {
                generator.addModule(tree);
            }
            // Tree 7 becomes 7.odl, 7.bin and 7.xml, the names that fileName puts together for
            // reading.
            writeFiles(tree, QString("%1/%2").arg(directory).arg(i));
            all->mergeTreeWithTagName(tree, QString());
        }
        all->writeToBinaryFile(directory + "/all.bin", "/data");
    });
    std::vector<pugi::xml_document> documents(definitionFiles);
    std::vector<ORVATreePtr> trees(definitionFiles);
    const auto clearTrees = [&] { std::fill(trees.begin(), trees.end(), nullptr); };
    const auto fileName = [&](int i, const char* extension) {
        return QString("%1/%2%3").arg(directory).arg(i).arg(extension);
    };
    race("5000 definition files",
         {{"pugixml",
           [&] {
               for (int i = 0; i < definitionFiles; ++i) {
                   check(documents[size_t(i)].load_file(qPrintable(fileName(i, ".xml"))), "reading XML");
               }
           },
           [&] {
               for (pugi::xml_document& document : documents) {
                   document.reset();
               }
           }},
          {"text",
           [&] {
               for (int i = 0; i < definitionFiles; ++i) {
                   trees[size_t(i)] = readText(fileName(i, ".odl"), ORVAODLParser::ExpandVariables);
               }
           },
           clearTrees},
          {"binary, all in one", [&] { trees[0] = readBinary(directory + "/all.bin"); }, clearTrees}});
}

void findChildren(int count)
{
    const ORVATreePtr tree = new ORVATree("root");
    pugi::xml_document document;
    pugi::xml_node xml = document.append_child("root");
    std::vector<QString> names;
    std::vector<QByteArray> xmlNames;
    std::vector<const QString*> constNames;
    // Entry i of the three lists is the same name in the form that each search takes.
    for (int i = 0; i < count; ++i) {
        names.push_back(QString("tagName%1").arg(i));
        xmlNames.push_back(names.back().toUtf8());
        constNames.push_back(ORVATree::constString(names.back()));
        tree->addTree(names.back());
        xml.append_child(xmlNames.back().constData());
    }
    const size_t size = size_t(count);
    constexpr size_t searches = 200000;
    size_t found = 0;
    race(qPrintable(QString("%1 searches for one of %2 children").arg(searches).arg(count)),
         {{"pugixml child()",
           [&] {
               // Steps of 7 reach each child, since 7 has no factor in common with 5, 50 or 500.
               // For 50 children the order is 0, 7, 14 and so on to 49, then 6.
               for (size_t i = 0; i < searches; ++i) {
                   found += !xml.child(xmlNames[i * 7 % size].constData()).empty();
               }
           }},
          {"findLocal",
           [&] {
               for (size_t i = 0; i < searches; ++i) {
                   found += tree->findLocal(names[i * 7 % size]) != nullptr;
               }
           }},
          {"constFindLocal", [&] {
               for (size_t i = 0; i < searches; ++i) {
                   found += tree->constFindLocal(constNames[i * 7 % size]) != nullptr;
               }
           }}});
    // Three contenders, nine rounds and 200,000 searches make 5,400,000 hits if none has failed.
    // The sum works because the timed runs are in this process; a forked child would count in its
    // own copy.
    check(found == 3 * rounds * searches, "finding children");
}

} // namespace

int main()
{
    // With whole lines written at once, no finished line waits in the buffer at a fork for a child
    // to print a second time.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    QTemporaryDir directory;
    readLargeNetwork(directory.path());
    readDefinitions(directory.path());
    for (int count : {5, 50, 500}) {
        findChildren(count);
    }
}
