#include "ORVALogControl.h"

#include "ORVADiagnosisConsole.h"

void ORVALogControl::setup(QWidget* parent)
{
    _widget = new ORVADiagnosisConsole(parent, false);
}

#include "moc_ORVALogControl.cpp"
