#include "ORVAMessage.h"
#include "ORVAQSA.h"
#include "ORVAQSAExport.h"
#include "ORVAScriptContextCreator.h"
#include "ORVAScriptContextFactory.h"

extern "C" ORVAQSA_EXPORT void initORVAPlugin()
{
    orvaInfo() << "JavaScript language loaded.";
    ORVAScriptContextFactory::init();
    ORVAScriptContextFactory::self()->addScriptLanguage(QStringLiteral("js"), new ORVAScriptContextCreator<ORVAQSA>);
}
