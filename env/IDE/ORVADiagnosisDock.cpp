#include "ORVADiagnosisDock.h"

#include "ORVADiagnosis.h"
#include "ORVAPrefs.h"

#include <QTextBrowser>
#include <QTextDocument>
#include <QUrl>

namespace {
constexpr int maximumLines = 5000;
const QString fileLink = QStringLiteral("orva_open:");
}

ORVADiagnosisDock::ORVADiagnosisDock(QWidget* parent) :
    QDockWidget(tr("Messages"), parent), _text(new QTextBrowser(this))
{
    setObjectName(QStringLiteral("Messages"));
    _text->setOpenLinks(false);
    _text->document()->setMaximumBlockCount(maximumLines);
    setWidget(_text);
    const QStringList messages = ORVADiagnosis::self()->messages();
    for (const QString& message : messages) {
        append(message);
    }
    connect(ORVADiagnosis::self(), &ORVADiagnosis::message, this, &ORVADiagnosisDock::append);
    connect(_text, &QTextBrowser::anchorClicked, this, [](const QUrl& link) {
        const QString text = link.toString();
        if (text.startsWith(fileLink)) {
            orvaPrefs->runCommandOnFileWithLineNo(QString(), text.mid(fileLink.length()));
        }
    });
}

void ORVADiagnosisDock::append(const QString& message)
{
    _text->append(message);
}

#include "moc_ORVADiagnosisDock.cpp"
