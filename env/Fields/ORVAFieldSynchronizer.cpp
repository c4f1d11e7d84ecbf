/*
 * Keeps two fields in step by observing both and copying a change of one to the other. _copying
 * stops the copy from echoing back.
 */
#include "ORVAFieldSynchronizer.h"

ORVAFieldSynchronizer::ORVAFieldSynchronizer(QObject*, ORVAField* first, ORVAField* second)
    : _first(first), _second(second)
{
    first->addObserver(this, fieldChangedCB);
    second->addObserver(this, fieldChangedCB);
}

ORVAFieldSynchronizer::~ORVAFieldSynchronizer()
{
    if (_deleted) {
        *_deleted = true;
    }
    if (_first) {
        _first->removeObserver(this);
    }
    if (_second) {
        _second->removeObserver(this);
    }
}

void ORVAFieldSynchronizer::fieldChangedCB(void* user, ORVAField* field)
{
    static_cast<ORVAFieldSynchronizer*>(user)->fieldChanged(field);
}

void ORVAFieldSynchronizer::fieldChanged(ORVAField* field)
{
    ORVAField* const other = field == _first ? _second : _first;
    if (_copying || !other) {
        return;
    }
    bool deleted = false;
    // The destructor sets this local flag if copyChange() leads to the deletion of this object; no
    // member may be touched after that.
    _deleted = &deleted;
    _copying = true;
    other->copyChange(field, this);
    if (deleted) {
        return;
    }
    _copying = false;
    _deleted = nullptr;
}
