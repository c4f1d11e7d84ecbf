#pragma once

#include "ORVABaseExport.h"

#include <memory>
#include <QDateTime>

class ORVAModuleTreeTimeStamps;
class ORVATree;

/// One module definition in the module database, which owns it.
class ORVABASE_EXPORT ORVAModuleEntry
{
public:
    /// An entry that was not parsed comes from a cache: its tree holds the attributes of the definition only.
    ORVAModuleEntry(ORVATree* tree, bool parsed);
    ~ORVAModuleEntry();
    ORVAModuleEntry(const ORVAModuleEntry&) = delete;
    ORVAModuleEntry& operator=(const ORVAModuleEntry&) = delete;

    ORVATree* tree() const { return _tree; }
    /// Takes a newly parsed definition.
    void update(ORVATree* tree);

    bool isParsed() const { return _parsed; }
    bool needsUpdate() const;
    void setNeedsUpdate();

    /// False while the definition file is marked for reading again or no longer defines the module.
    bool isValid() const { return _valid; }
    void setIsValid(bool valid) { _valid = valid; }
    bool isVisibleToUser() const { return _visible && _valid; }
    /// Derives the visibility from the module's groups and the enabled groups.
    void updateVisiblity();

    QDateTime lastCreation() const { return _lastCreation; }
    void setLastCreation(const QDateTime& time) { _lastCreation = time; }

private:
    ORVATree* _tree = nullptr; // one counted reference
    std::unique_ptr<ORVAModuleTreeTimeStamps> _timeStamps;
    QDateTime _lastCreation;
    bool _parsed;
    bool _valid = false;
    bool _visible = false;
};
