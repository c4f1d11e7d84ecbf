#pragma once

#include "ORVAFieldsExport.h"

#include <QPointer>

#include <functional>
#include <list>

class ORVAField;

/// Runs functions when fields change, for as long as it lives. It is a member of the object that reacts.
///
/// Field or observer may go first, also from inside a reaction.
class ORVAFIELDS_EXPORT ORVAFieldObserver
{
public:
    ORVAFieldObserver();
    ~ORVAFieldObserver();
    ORVAFieldObserver(const ORVAFieldObserver&) = delete;
    ORVAFieldObserver& operator=(const ORVAFieldObserver&) = delete;

    /// Adds to the fields that are observed already. A null field is ignored.
    void observe(ORVAField* field, std::function<void()> reaction);
    /// Ends all observations.
    void clear();

private:
    struct Observation
    {
        QPointer<ORVAField> field;
        std::function<void()> reaction;
    };

    static void fieldChangedCB(void* observation, ORVAField* field);

    /// The fields know them by their addresses.
    std::list<Observation> _observations;
};
