#pragma once

#include "ORVANetworkExport.h"

#include <QObject>

class ORVAModule;

/// Base of the objects whose slots are the functions of the script language "qt". The module is its parent.
class ORVANETWORK_EXPORT ORVAQtCommandHandler : public QObject
{
    Q_OBJECT

public:
    explicit ORVAQtCommandHandler(ORVAModule* module);

protected:
    ORVAModule* _module;
};
