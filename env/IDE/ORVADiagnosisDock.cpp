#include "ORVADiagnosisDock.h"

#include "ORVADiagnosisConsole.h"

ORVADiagnosisDock::ORVADiagnosisDock(QWidget* parent) : QDockWidget(tr("Messages"), parent)
{
    setObjectName(QStringLiteral("Messages"));
    setWidget(new ORVADiagnosisConsole(this, true));
}

#include "moc_ORVADiagnosisDock.cpp"
