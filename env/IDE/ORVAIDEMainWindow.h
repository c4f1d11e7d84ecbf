#pragma once

#include "ORVAIDEExport.h"

#include <QMainWindow>

/// The window of the network editor.
class ORVAIDE_EXPORT ORVAIDEMainWindow : public QMainWindow
{
    Q_OBJECT
public:
    ORVAIDEMainWindow();
};
