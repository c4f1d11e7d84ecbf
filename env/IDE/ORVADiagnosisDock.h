#pragma once

#include "ORVAIDEExport.h"

#include <QDockWidget>

class QTextBrowser;

/// The messages of the process, with links to where they come from.
class ORVAIDE_EXPORT ORVADiagnosisDock : public QDockWidget
{
    Q_OBJECT
public:
    explicit ORVADiagnosisDock(QWidget* parent);

private:
    void append(const QString& message);

    QTextBrowser* _text;
};
