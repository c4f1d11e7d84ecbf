#include "ORVAModuleTreeTimeStamps.h"

#include "ORVATree.h"

ORVAModuleTreeTimeStamps::ORVAModuleTreeTimeStamps(ORVATree* tree)
{
    update(tree);
}

void ORVAModuleTreeTimeStamps::update(ORVATree* tree)
{
    clearFiles();
    addFile(tree->getFile());
    if (const ORVATree* external = tree->findLocal(QStringLiteral("externalDefinition"))) {
        addFile(external->getValue());
    }
}
