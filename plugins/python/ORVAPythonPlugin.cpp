#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVAPython.h"
#include "ORVAPythonExport.h"
#include "ORVAScriptContextCreator.h"
#include "ORVAScriptContextFactory.h"
#include "ORVAUtils.h"
#include "PythonInterpreter.h"

extern "C" ORVAPYTHON_EXPORT void initORVAPlugin()
{
    orvaInfo() << "Python language loaded.";
    ORVAScriptContextFactory::init();
    ORVAScriptContextFactory::self()->addScriptLanguage(QStringLiteral("py"), new ORVAScriptContextCreator<ORVAPython>);
    PythonInterpreter::init(ORVAUtils::cleanupPath(orvaExecutablePath() + QStringLiteral("/../python")));
}
