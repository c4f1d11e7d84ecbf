/*
 * Sets up the runtime types of the library's three classes.
 */
#include "kxBinaryTreeNode.h"
#include "kxModuleLibrary.h"

KX_MODULE_LIBRARY(KXBinaryTree)
{
    kx::BinaryNode::initClass();
    kx::BinaryTreeNode::initClass();
    kx::BinaryTreeNodeException::initClass();
}
