#pragma once

#include "kxErrorOutput.h"
#include "ORVABasics.h"
#include "ORVADiagnosis.h"

#include <QRegularExpression>
#include <QStringList>
#include <QTextDocumentFragment>

/// The messages that are printed while it lives, as plain text: "ParserError: /a/b.def(3) What is wrong".
class MessageLog
{
public:
    MessageLog()
    {
        kx::KXErrorOutput.sendMessagesToCout(false);
        orvaInitGlobalDebug();
        ORVADiagnosis::init();
    }
    ~MessageLog()
    {
        ORVADiagnosis::cleanup();
        orvaCleanupGlobalDebug();
    }

    /// What was printed since the last call.
    QStringList take()
    {
        QStringList lines = ORVADiagnosis::self()->messages().mid(_taken);
        _taken += lines.size();
        for (QString& line : lines) {
            line.remove(QRegularExpression(QStringLiteral("^[-0-9]+ [:0-9]+ |<[^>]*>")));
            line = QTextDocumentFragment::fromHtml(line).toPlainText().simplified();
        }
        return lines;
    }

private:
    int _taken = 0;
};
