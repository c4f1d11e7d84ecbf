// What one program writes into a file, another reads.

#include "expect.h"

#include <kxBinaryTreeNode.h>
#include <string>

int main()
{
    kx::BinaryTreeNode written(kx::TreeNode::WRITE_MODE);
    kx::TreeNode* const patient = written.addChild("patient");
    patient->addChild("Ada", "name");
    patient->addChild(71.5L, "weight");
    written.writeToFile("patient.tree");

    kx::BinaryTreeNode read(kx::TreeNode::READ_MODE);
    read.readFromFile("patient.tree");
    kx::TreeNode* found = nullptr;
    read.readChild(found, "patient");
    char* name = nullptr;
    found->readChild(name, "name");
    long double weight = 0;
    found->readChild(weight, "weight");
    EXPECT(name == std::string("Ada") && weight == 71.5L);
    found->deleteString(name);

    try {
        read.readFromFile("missing.tree");
        EXPECT(!"a missing file is read");
    } catch (const kx::BinaryTreeNodeException&) {
    }
}
