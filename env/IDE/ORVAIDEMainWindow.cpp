#include "ORVAIDEMainWindow.h"

ORVAIDEMainWindow::ORVAIDEMainWindow()
{
    setWindowTitle(QStringLiteral("Orvane"));
    resize(1200, 800);
}

#include "moc_ORVAIDEMainWindow.cpp"
