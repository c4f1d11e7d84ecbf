#include "ORVAPrefs.h"

extern "C" __attribute__((visibility("default"))) void initORVAPlugin()
{
    orvaPrefs->setVariable(QStringLiteral("TestPlugin"), QStringLiteral("registered"));
}
