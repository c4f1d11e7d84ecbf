#include "ORVAMain.h"

int main(int argc, char** argv)
{
    bool goOn = true;
    ORVAMain* const orvane = ORVAMain::create(argc, argv, goOn);
    int exitCode = 0;
    if (goOn && orvane->commonStartup()) {
        orvane->runIDE();
        exitCode = orvane->mainLoop();
    } else {
        exitCode = orvane->exitCode();
    }
    ORVAMain::commonCleanup();
    return exitCode;
}
