// Saves and loads a tree of 200,000 text values, against Boost's binary archive of the same property tree.

#include "BestTime.h"
#include "kxBinaryTreeNode.h"
#include "TestFiles.h"

#include <boost/archive/binary_iarchive.hpp>
#include <boost/archive/binary_oarchive.hpp>
#include <boost/property_tree/ptree.hpp>
#include <boost/property_tree/ptree_serialization.hpp>
#include <boost/serialization/string.hpp>

// Both trees get the same 2,000 groups of 100 tagged values before any timing starts. The load
// comparison reads the files that the save comparison left, so the two must stay in this order.
int main()
{
    using boost::property_tree::ptree;
    kx::BinaryTreeNode ours(kx::TreeNode::WRITE_MODE);
    ptree theirs;
    for (int group = 0; group < 2000; ++group) {
        const std::string name = "module" + std::to_string(group);
        kx::TreeNode* const ourGroup = ours.addChild(name.c_str());
        ptree& theirGroup = theirs.add_child(name, ptree());
        for (int i = 0; i < 100; ++i) {
            // The largest product is 1999 * 99 = 197,901, well within an int.
            const std::string tag = "field" + std::to_string(i), value = "value " + std::to_string(group * i);
            ourGroup->addChild(value.c_str(), tag.c_str());
            // The tag holds no dot, which ptree would take as a path separator, so each value
            // becomes a direct child as in our tree.
            theirGroup.add(tag, value);
        }
    }

    const std::string ourFile = scratchFile("ours"), theirFile = scratchFile("theirs");
    compareTimes(
        "save 200,000 values", "Boost", [&] { ours.writeToFile(ourFile.c_str()); },
        [&] {
            std::ofstream stream(theirFile, std::ios::binary);
            boost::archive::binary_oarchive(stream) << theirs;
        });
    compareTimes(
        "load them", "Boost", [&] { kx::BinaryTreeNode(kx::TreeNode::READ_MODE).readFromFile(ourFile.c_str()); },
        [&] {
            std::ifstream stream(theirFile, std::ios::binary);
            ptree loaded;
            // The loaded tree dies inside the timed call, as our temporary node does, so both
            // sides pay for destruction.
            boost::archive::binary_iarchive(stream) >> loaded;
        });
}
