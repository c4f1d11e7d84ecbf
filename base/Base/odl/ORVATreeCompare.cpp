#include "ORVATreeCompare.h"

bool ORVATreeCompare::operator()(const ORVATree* a, const ORVATree* b) const
{
    if (!_modulesLast) {
        return a->getValue() < b->getValue();
    }
    if (!a->isModule()) {
        return b->isModule();
    }
    return b->isModule() && a->getValue() < b->getValue();
}
