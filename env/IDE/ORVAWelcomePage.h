#pragma once

#include "ORVAIDEExport.h"

#include <QScrollArea>

class ORVAIDEMainWindow;
class ORVATree;
class QVBoxLayout;

/// What a new session begins with: examples to try, the networks worked on last, and a way to start.
class ORVAIDE_EXPORT ORVAWelcomePage : public QScrollArea
{
    Q_OBJECT
public:
    explicit ORVAWelcomePage(ORVAIDEMainWindow* mainWindow);

private:
    QWidget* createNetworksColumn();
    QWidget* createExamplesColumn();
    QWidget* createExample(const ORVATree* definition);
    void listRecentFiles();

    ORVAIDEMainWindow* _mainWindow;
    QVBoxLayout* _recentFiles = nullptr;
};
