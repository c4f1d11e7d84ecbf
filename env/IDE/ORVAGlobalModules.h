#pragma once

#include "ORVAIDEExport.h"

#include <memory>
#include <QObject>
#include <QPointer>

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

public slots:
    void showStatus(const QString& text);

private slots:
    void syncPreferences();
    void updateCacheFields();

private:
    void setField(const char* name, const QString& value);

    std::unique_ptr<ORVANetwork> _network;
    QPointer<ORVAModule> _state;
    QPointer<ORVAModule> _preferences;
};
