#include "ORVAHelpWindow.h"

#include "ORVAActiveTextBrowser.h"
#include "ORVAHelpHtml.h"
#include "ORVAPrefs.h"
#include "ORVAScreenFit.h"

#include <QRegularExpression>
#include <QTextCodec>
#include <QToolBar>

namespace {

template <class Replace> QString withMatchesReplaced(QString text, const QRegularExpression& pattern, Replace replace)
{
    for (auto match = pattern.match(text); match.hasMatch();) {
        const QString replacement = replace(match);
        text.replace(match.capturedStart(), match.capturedLength(), replacement);
        match = pattern.match(text, match.capturedStart() + replacement.size());
    }
    return text;
}

/// Qt's rich text has no frames, and a module's page consists of two: their pages are shown one below the other.
class FramelessBrowser : public ORVAActiveTextBrowser
{
public:
    using ORVAActiveTextBrowser::ORVAActiveTextBrowser;

    QVariant loadResource(int type, const QUrl& name) override
    {
        if (type != QTextDocument::HtmlResource) {
            return ORVAActiveTextBrowser::loadResource(type, name);
        }
        static const QRegularExpression frame(QStringLiteral("<iframe[^>]* src=\"([^\"]*)\"[^>]*></iframe>"));
        return withMatchesReplaced(pageAt(name), frame, [&](const QRegularExpressionMatch& match) {
            return bodyAt(name.resolved(QUrl(match.captured(1))));
        });
    }

protected:
    /// Definitions and networks open in their editors.
    void navigate(const QUrl& url) override
    {
        static const QRegularExpression ownFile(QStringLiteral("\\.(def|script|orva)$"));
        const QString file = source().resolved(url).toLocalFile();
        if (file.contains(ownFile)) {
            orvaPrefs->openFileAtPath(file);
        } else {
            ORVAActiveTextBrowser::navigate(url);
        }
    }

private:
    QString pageAt(const QUrl& address)
    {
        const QByteArray bytes =
            ORVAActiveTextBrowser::loadResource(QTextDocument::HtmlResource, address).toByteArray();
        return QTextCodec::codecForHtml(bytes, QTextCodec::codecForName("UTF-8"))->toUnicode(bytes);
    }

    /// With links and pictures that are found from another folder, too.
    QString bodyAt(const QUrl& address)
    {
        if (!address.isLocalFile() && !address.isRelative()) {
            return orvaHtmlListing("Its page is elsewhere", {orvaHtmlLink(address.toString(), address.toString())});
        }
        static const QRegularExpression head(
            QStringLiteral("^.*<body[^>]*>|</body>.*$"),
            QRegularExpression::DotMatchesEverythingOption | QRegularExpression::CaseInsensitiveOption);
        static const QRegularExpression link(QStringLiteral("(?<=href=\"|src=\")[^\":#][^\":]*(?=\")"));
        return withMatchesReplaced(pageAt(address).remove(head), link, [&](const QRegularExpressionMatch& match) {
            return address.resolved(QUrl(match.captured())).toString(QUrl::FullyEncoded);
        });
    }
};

} // namespace

ORVAHelpWindow::ORVAHelpWindow(QWidget* parent) : QMainWindow(parent), _browser(new FramelessBrowser(this))
{
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle(QObject::tr("Orvane Help"));
    setContextMenuPolicy(Qt::NoContextMenu);
    setCentralWidget(_browser);
    resize(QSize(960, 760).boundedTo(orvaLargestWindow(screen())));
    _browser->document()->setDocumentMargin(18);
    QToolBar* const bar = addToolBar(QObject::tr("Navigation"));
    bar->setMovable(false);
    QAction* const back = bar->addAction(QObject::tr("Back"), _browser, &QTextBrowser::backward);
    back->setShortcut(QKeySequence::Back);
    connect(_browser, &QTextBrowser::backwardAvailable, back, &QAction::setEnabled);
}

void ORVAHelpWindow::showPage(const QUrl& page)
{
    // An anchor's place is known only once the window has its size.
    show();
    if (_browser->source().toLocalFile() == page.toLocalFile()) {
        // The page may just have been written anew.
        _browser->reload();
    }
    _browser->showFile(page);
    raise();
    activateWindow();
}
