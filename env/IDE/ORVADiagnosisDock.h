#pragma once

#include "ORVAIDEExport.h"

#include <QDockWidget>

/// The diagnosis console of the main window, with all messages since the start.
class ORVAIDE_EXPORT ORVADiagnosisDock : public QDockWidget
{
    Q_OBJECT
public:
    explicit ORVADiagnosisDock(QWidget* parent);
};
