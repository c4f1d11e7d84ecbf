#include "ORVAFieldOwner.h"

#include "ORVAField.h"

ORVAFieldOwner::ORVAFieldOwner(QObject* parent) : QObject(parent) {}

ORVAFieldOwner::~ORVAFieldOwner()
{
    // Fields that are still children die after this object's own part and must not call it any more.
    for (ORVAField* field : findChildren<ORVAField*>(QString(), Qt::FindDirectChildrenOnly)) {
        field->setOwner(nullptr);
    }
}

void ORVAFieldOwner::fieldDisconnected(ORVAField*) {}

void ORVAFieldOwner::fieldDisconnecting(ORVAField*) {}

void ORVAFieldOwner::fieldConnected(ORVAField*) {}

#include "moc_ORVAFieldOwner.cpp"
