#pragma once

#include "ORVAIDEExport.h"

#include <memory>
#include <QObject>
#include <QPointer>
#include <utility>

class ORVAModule;
class ORVANetwork;

/// The modules that belong to no network of the user.
///
/// One has the application's state in its fields, which panels and scripts reach by name everywhere ("globalStatus").
/// The other is the module "ORVAGlobalModules" of the database: its fields and the preference variables of the same
/// names stay in step.
class ORVAIDE_EXPORT ORVAGlobalModules : public QObject
{
    Q_OBJECT
public:
    ORVAGlobalModules();
    ~ORVAGlobalModules() override;

private:
    void syncPreferences();
    void updateCacheFields();
    void setField(const char* name, const QString& value);

    std::unique_ptr<ORVANetwork> _network;
    QPointer<ORVAModule> _state;
    QPointer<ORVAModule> _preferences;
    /// Size and limit in kilobytes, as the fields have them.
    std::pair<int, int> _shownCache{-1, -1};
};
