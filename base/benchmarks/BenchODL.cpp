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
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Generates module trees, writes them as text, XML and binary files and compares how fast each
// form is read, then how fast a child is found by name among 5, 50 or 500. A race runs its
// contenders in turns, each run in a forked child that hands back time and memory through shared
// memory. What a run builds therefore dies with its child, and the parent's variables stay empty
// for the next. The files are also made in children, and have to be there before the race that
// reads them.
constexpr int rounds = 9;
constexpr int definitionFiles = 5000;

/// Modules with fields, as networks and definition files have them.
class TreeGenerator
{
public:
    // A module makes 54 nodes: itself, name, internal with two children, fields, and twelve fields
    // of four nodes each. The 31,000 modules of the large network come to 1,674,000.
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

    // The fixed seed gives the same trees at each start, so results of different runs can be
    // compared.
    std::mt19937 _random{1};
};

/// The same tree with the values as attributes.
void addXml(const ORVATree* tree, pugi::xml_node parent)
{
    for (const ORVATree* child : tree->children()) {
        pugi::xml_node node = parent.append_child(child->getName().toUtf8().constData());
        // pugixml copies the text, so the temporary QByteArray may go at the end of the line.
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
    // readBinary passes the same "/data" when it reads the file back.
    tree->writeToBinaryFile(name + ".bin", "/data");
    pugi::xml_document xml;
    addXml(tree, xml.append_child("root"));
    xml.save_file(qPrintable(name + ".xml"));
}

void check(bool ok, const char* what)
{
    // qFatal ends the process, so a failure in a forked child reaches the parent as a status other
    // than 0, which inChild checks in turn.
    if (!ok) {
        qFatal("%s failed", what);
    }
}

ORVATreePtr readText(const QString& file, int mode)
{
    ORVAODLParser parser(mode);
    check(parser.parseORVAODL(file), "reading text");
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

/// A tree from a binary file makes the text of a value when it is first asked for.
void unpackValues(const ORVATree* tree)
{
    tree->getValue();
    std::for_each(tree->children().begin(), tree->children().end(), unpackValues);
}

struct Contender
{
    const char* name;
    /// Does the work and keeps what it made, so that freeing it is not measured.
    std::function<void()> run;
};

struct Measure
{
    double milliseconds = 0;
    long megabytes = 0;
    // Compares the time alone, so the memory printed with the median is that of the median run,
    // not a median of its own.
    bool operator<(const Measure& other) const { return milliseconds < other.milliseconds; }
};

/// Leaves the memory of this process as it is.
void inChild(const std::function<void()>& work)
{
    const pid_t child = fork();
    if (child == 0) {
        work();
        // _exit does not flush stdio, so whatever is still in the buffer is written here. It skips
        // the destructors as well, so nothing that belongs to the parent, such as the temporary
        // directory, is cleaned up by the child.
        std::fflush(stdout);
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    check(status == 0, "a child process");
}

long peakMegabytes()
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    // Linux counts ru_maxrss in kilobytes: 204,800 become 200 MB.
    return usage.ru_maxrss / 1024;
}

/// In a process of its own, as at a start: nobody finds memory that an earlier round has left.
Measure measure(const Contender& contender)
{
    // Mapped once and shared, so what the child writes can be read by the parent; an ordinary
    // variable would change only in the child's copy.
    static auto* const shared = static_cast<Measure*>(
        mmap(nullptr, sizeof(Measure), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    inChild([&] {
        // The peak can only rise. The difference is how far the run pushed it up, and 0 if the run
        // stayed below what the child had reached before.
        const long before = peakMegabytes();
        QElapsedTimer timer;
        timer.start();
        contender.run();
        *shared = {double(timer.nsecsElapsed()) * 1e-6, peakMegabytes() - before};
    });
    return *shared;
}

/// Runs them in turns, so that whatever else the machine does falls on all alike.
void race(const char* title, const std::vector<Contender>& contenders)
{
    std::vector<std::vector<Measure>> measures(contenders.size());
    for (int round = 0; round < rounds; ++round) {
        for (size_t i = 0; i < contenders.size(); ++i) {
            measures[i].push_back(measure(contenders[i]));
        }
    }
    std::printf("%s\n", title);
    for (size_t i = 0; i < contenders.size(); ++i) {
        std::sort(measures[i].begin(), measures[i].end());
        // Of nine sorted runs this is the fifth, with four on either side.
        const Measure& median = measures[i][rounds / 2];
        std::printf(
            "  %-20s median %8.2f ms  best %8.2f ms  at most %4ld MB", contenders[i].name, median.milliseconds,
            measures[i].front().milliseconds, median.megabytes);
        // Only contenders further up are compared, whose runs are sorted by now. Above 1 means
        // faster: 300 ms there and 100 ms here print 3.00.
        for (size_t other = 0; other < i; ++other) {
            std::printf(
                "  %5.2f times as fast as %s", measures[other][rounds / 2].milliseconds / median.milliseconds,
                contenders[other].name);
        }
        std::printf("\n");
    }
}

void readLargeNetwork(const QString& directory)
{
    const QString name = directory + "/network";
    // Made in a child, so the memory for a tree of this size is not left behind in the process
    // that the measured children are forked from.
    inChild([&] {
        const ORVATreePtr tree = new ORVATree("root");
        TreeGenerator generator;
        for (int i = 0; i < 31000; ++i) {
            generator.addModule(tree);
        }
        writeFiles(tree, name);
        std::printf(
            "%d nodes: text %lld MB, XML %lld MB, binary %lld MB\n", tree->deepCount(),
            QFile(name + ".odl").size() / 1000000, QFile(name + ".xml").size() / 1000000,
            QFile(name + ".bin").size() / 1000000);
    });
    // The lambdas fill the child's copies of these, so each run starts with an empty document and
    // no tree.
    pugi::xml_document xml;
    ORVATreePtr tree;
    race(
        "One large network", {{"pugixml", [&] { check(xml.load_file(qPrintable(name + ".xml")), "reading XML"); }},
                              {"text", [&] { tree = readText(name + ".odl", ORVAODLParser::KeepVariables); }},
                              {"binary", [&] { tree = readBinary(name + ".bin"); }},
                              {"binary, values used", [&] { unpackValues(tree = readBinary(name + ".bin")); }}});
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
            writeFiles(tree, QString("%1/%2").arg(directory).arg(i));
            all->mergeTreeWithTagName(tree, QString());
        }
        all->writeToBinaryFile(directory + "/all.bin", "/data");
    });
    // Made before the race, so no contender pays for the 5,000 slots.
    std::vector<pugi::xml_document> documents(definitionFiles);
    std::vector<ORVATreePtr> trees(definitionFiles);
    const auto fileName = [&](int i, const char* extension) {
        return QString("%1/%2%3").arg(directory).arg(i).arg(extension);
    };
    race(
        "5000 definition files",
        {{"pugixml",
          [&] {
              for (int i = 0; i < definitionFiles; ++i) {
                  check(documents[size_t(i)].load_file(qPrintable(fileName(i, ".xml"))), "reading XML");
              }
          }},
         {"text",
          [&] {
              for (int i = 0; i < definitionFiles; ++i) {
                  trees[size_t(i)] = readText(fileName(i, ".odl"), ORVAODLParser::ExpandVariables);
              }
          }},
         {"binary, all in one", [&] { trees[0] = readBinary(directory + "/all.bin"); }}});
}

void findChildren(int count)
{
    const ORVATreePtr tree = new ORVATree("root");
    pugi::xml_document document;
    pugi::xml_node xml = document.append_child("root");
    std::vector<QString> names;
    std::vector<QByteArray> xmlNames;
    std::vector<const QString*> constNames;
    // The three lists share their index, so that the contenders search for the same child at the
    // same step.
    for (int i = 0; i < count; ++i) {
        names.push_back(QString("tagName%1").arg(i));
        xmlNames.push_back(names.back().toUtf8());
        constNames.push_back(ORVATree::constString(names.back()));
        tree->addTree(names.back());
        xml.append_child(xmlNames.back().constData());
    }
    constexpr size_t searches = 1000000;
    // Turns a single lookup into a run of a million. Steps of 7 visit all the children out of
    // order, as 7 shares no factor with 5, 50 or 500: with 5 the order is 0, 2, 4, 1, 3.
    const auto searching = [size = size_t(count)](auto find) {
        return [=] {
            for (size_t i = 0; i < searches; ++i) {
                check(find(i * 7 % size), "finding a child");
            }
        };
    };
    race(
        qPrintable(QString("%1 searches for one of %2 children").arg(searches).arg(count)),
        {{"pugixml child()", searching([&](size_t i) { return !xml.child(xmlNames[i].constData()).empty(); })},
         {"findLocal", searching([&](size_t i) { return tree->findLocal(names[i]); })},
         {"constFindLocal", searching([&](size_t i) { return tree->constFindLocal(constNames[i]); })}});
}

} // namespace

int main()
{
    // Line by line, so that no finished line is still in the buffer at a fork; a child would print
    // its copy again.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    QTemporaryDir directory;
    readLargeNetwork(directory.path());
    readDefinitions(directory.path());
    for (int count : {5, 50, 500}) {
        findChildren(count);
    }
}
