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
        ++_changesMeanwhile;
        _isSecondNewer |= field == _second;
        return;
    }
    bool deleted = false;
    _deleted = &deleted;
    _copying = true;
    _changesMeanwhile = 0;
    _isSecondNewer = false;
    other->copyChange(field, this);
    if (!deleted && _first && field == _second) {
        // One change is the copy itself. With another, a listener may have corrected the value.
        const bool mayDiffer = _changesMeanwhile > 1 || _first->validator();
        if (mayDiffer && _first->stringValue() != _second->stringValue()) {
            // It may have set either field.
            (_isSecondNewer ? _first : _second)->copyChange(_isSecondNewer ? _second : _first, this);
        }
    }
    if (deleted) {
        return;
    }
    _copying = false;
    _deleted = nullptr;
}
