#include "ORVAHelpPages.h"

#include "ORVACoreServices.h"
#include "ORVAIDEService.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVATextEditor.h"

#include <QFileInfo>
#include <QStatusBar>
#include <QUrl>

void orvaShowHelpPage(const QString& address)
{
    const QUrl url(ORVAReference::prepare(address));
    const bool isRemote = !url.isLocalFile() && !url.scheme().isEmpty();
    if (isRemote || QFileInfo::exists(url.isLocalFile() ? url.toLocalFile() : url.path())) {
        orvaPrefs->runCommandOnFile(QStringLiteral("open"), address);
        return;
    }
    const QString message = address.isEmpty() ? ORVATextEditor::tr("No address is set for this help.")
                                              : ORVATextEditor::tr("There is no help page at %1").arg(address);
    ORVATextEditor* const editor = ORVATextEditor::self();
    if (editor && editor->isActiveWindow()) {
        editor->statusBar()->showMessage(message, 5000);
    } else {
        ORVACoreServices::IDE()->showStatusMessage(message);
    }
}

QString orvaHelpAddress(const QString& variable, const QString& page)
{
    const QString base = orvaPrefs->variable(variable);
    if (base.isEmpty()) {
        return {};
    }
    const bool needsSlash = !base.endsWith(QLatin1Char('/')) && !page.startsWith(QLatin1Char('#'));
    return needsSlash ? QString(base + QLatin1Char('/') + page) : QString(base + page);
}
