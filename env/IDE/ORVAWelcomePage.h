#pragma once

#include "ORVAIDEExport.h"

#include <QWidget>

class ORVAIDEMainWindow;
class QVBoxLayout;

/// What a new session begins with: examples to try, the networks worked on last, and a way to start.
class ORVAIDE_EXPORT ORVAWelcomePage : public QWidget
{
    Q_OBJECT
public:
    explicit ORVAWelcomePage(ORVAIDEMainWindow* mainWindow);

private:
    void addExamples(QVBoxLayout* layout);
    void addRecentFiles(QVBoxLayout* layout);

    ORVAIDEMainWindow* _mainWindow;
};
