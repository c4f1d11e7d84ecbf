#include "ORVAFieldSynchronizer.h"

ORVAFieldSynchronizer::ORVAFieldSynchronizer(QObject*, ORVAField* first, ORVAField* second)
    : _first(first), _second(second)
{
    _observer.observe(first, [this, first] { fieldChanged(first); });
    _observer.observe(second, [this, second] { fieldChanged(second); });
}

ORVAFieldSynchronizer::~ORVAFieldSynchronizer()
{
    if (_deleted) {
        *_deleted = true;
    }
}

void ORVAFieldSynchronizer::fieldChanged(ORVAField* field)
{
    ORVAField* const other = field == _first ? _second : _first;
    if (_copying || !other) {
        return;
    }
    bool deleted = false;
    _deleted = &deleted;
    _copying = true;
    other->copyChange(field, this);
    if (deleted) {
        return;
    }
    _copying = false;
    _deleted = nullptr;
}
