#include "ORVAFieldObserver.h"

#include "ORVAField.h"

ORVAFieldObserver::ORVAFieldObserver() = default;

ORVAFieldObserver::~ORVAFieldObserver()
{
    clear();
}

void ORVAFieldObserver::observe(ORVAField* field, std::function<void()> reaction)
{
    if (field) {
        _observations.push_back({field, std::move(reaction)});
        field->addObserver(&_observations.back(), fieldChangedCB);
    }
}

void ORVAFieldObserver::clear()
{
    for (Observation& observation : _observations) {
        if (observation.field) {
            observation.field->removeObserver(&observation);
        }
    }
    _observations.clear();
}

void ORVAFieldObserver::fieldChangedCB(void* observation, ORVAField*)
{
    // A copy, since the reaction may end its own observation.
    const std::function<void()> reaction = static_cast<Observation*>(observation)->reaction;
    reaction();
}
