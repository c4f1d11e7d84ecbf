#include "ORVAActiveTextBrowser.h"

#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVAMimeSourceFactory.h"
#include "ORVAPrefs.h"
#include "ORVATextEditSearchDialog.h"

#include <QCursor>
#include <QDir>
#include <QKeyEvent>
#include <QRegularExpression>
#include <QWhatsThis>

namespace {

const QString externalFile = QStringLiteral("extfile:");
const QString unfolding = QStringLiteral("unfold:");

/// The text behind the prefix, with its "%20" and the like decoded; scripts may hold single "%" as well.
QString decoded(const QString& link, int prefixLength)
{
    static const QRegularExpression singlePercent(QStringLiteral("%(?![0-9A-Fa-f]{2})"));
    return QUrl::fromPercentEncoding(link.mid(prefixLength).replace(singlePercent, QStringLiteral("%25")).toUtf8());
}

/// One or two letters before a colon are none.
bool hasScheme(const QString& link)
{
    return link.indexOf(QLatin1Char(':')) >= 3;
}

/// "orva_COMMAND:FILE", where a line or an anchor may follow the file. Anybody may have written the link.
void runCommandOfLink(const QString& link)
{
    const QString command = link.section(QLatin1Char(':'), 0, 0).mid(5);
    QString file = decoded(link, 5 + command.length() + 1);
    if (file.startsWith(QLatin1String("//"))) {
        file.remove(0, 2);
    }
    int line = -1;
    const QString path = ORVAFile::splitOffLine(file, line);
    if (!orvaPrefs->isCommandKnown(command)) {
        orvaWarning("ORVAActiveTextBrowser").escaped(QStringLiteral("not a command on a file: ") + link);
    } else if (!ORVAFile::exists(path) && !ORVAFile::exists(path.left(path.lastIndexOf(QLatin1Char('#'))))) {
        orvaWarning("ORVAActiveTextBrowser").escaped(QStringLiteral("File does not exist: ") + path);
    } else {
        orvaPrefs->runCommandOnFile(command, path, line);
    }
}

} // namespace

ORVAActiveTextBrowser::ORVAActiveTextBrowser(QWidget* parent) : QTextBrowser(parent)
{
    // An address changes scripts and command names, so links are followed from their text.
    setOpenLinks(false);
    connect(this, &QTextBrowser::anchorClicked, this, &ORVAActiveTextBrowser::linkClicked);
    connect(this, &QTextBrowser::sourceChanged, this, [this] { _showsOwnText = false; });
}

bool ORVAActiveTextBrowser::event(QEvent* event)
{
    // A menu of the window may have that key, too.
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->matches(QKeySequence::Find)) {
        event->accept();
        return true;
    }
    return QTextBrowser::event(event);
}

void ORVAActiveTextBrowser::keyPressEvent(QKeyEvent* event)
{
    if (event->matches(QKeySequence::Find)) {
        showSearchDialog();
    } else {
        QTextBrowser::keyPressEvent(event);
    }
}

QSize ORVAActiveTextBrowser::sizeHint() const
{
    QSize size = QTextBrowser::sizeHint();
    if (_sizeHint.width() > 0) {
        size.setWidth(_sizeHint.width());
    }
    if (_sizeHint.height() > 0) {
        size.setHeight(_sizeHint.height());
    }
    return size;
}

void ORVAActiveTextBrowser::setHtml(const QString& text)
{
    _showsOwnText = true;
    QTextBrowser::setHtml(text);
}

void ORVAActiveTextBrowser::setText(const QString& text)
{
    setHtml(text);
}

void ORVAActiveTextBrowser::showSearchDialog()
{
    ORVATextEditSearchDialog::show(this, tr("Search"), tr("Keyword"));
}

// --- links -----------------------------------------------------------------------------------------------------------

void ORVAActiveTextBrowser::linkClicked(const QUrl& url)
{
    // The click selected the link.
    QTextCursor clicked = textCursor();
    QTextCursor cursor = clicked;
    cursor.setPosition(clicked.selectionStart() + 1);
    const QString link = cursor.charFormat().anchorHref();
    if (link.startsWith(unfolding)) {
        clicked.insertHtml(decoded(link, unfolding.size()));
    } else {
        follow(link, url);
    }
}

void ORVAActiveTextBrowser::setSource(const QUrl& url)
{
    follow(url.toString(), url);
}

bool ORVAActiveTextBrowser::mayRunPrograms(const QString& link) const
{
    if (_showsOwnText || orvaPrefs->isInModulePath(source().toLocalFile())) {
        return true;
    }
    orvaWarning("ORVAActiveTextBrowser")
        .escaped(QStringLiteral("only files of modules may hold such links, ignoring ") + link);
    return false;
}

void ORVAActiveTextBrowser::follow(const QString& link, const QUrl& url)
{
    const auto begins = [&link](const char* prefix) { return link.startsWith(QLatin1String(prefix)); };
    if (begins("#")) {
        if (_showsOwnText) {
            // Navigating would make the text count as a file's, or show an earlier file again.
            scrollToAnchor(link.mid(1));
        } else {
            navigate(url);
        }
    } else if (begins("orva_") && link.contains(QLatin1Char(':'))) {
        if (mayRunPrograms(link)) {
            runCommandOfLink(link);
        }
    } else if (begins("js:")) {
        if (mayRunPrograms(link)) {
            emit scriptClicked(decoded(link, 3));
        }
    } else if (begins("extfile:")) {
        if (mayRunPrograms(link)) {
            orvaPrefs->runCommandOnFile(
                QStringLiteral("open"), QString(link).replace(externalFile, QStringLiteral("file:")));
        }
    } else if (begins("usercmd:")) {
        emit commandClicked(decoded(link, 8));
    } else if (begins("whatsthis:")) {
        QWhatsThis::showText(QCursor::pos(), decoded(link, 10));
    } else if (begins("tooltip:")) {
        // Only shown while the mouse is on it.
    } else if (hasScheme(link) && !(begins("file:") && !_showsOwnText)) {
        orvaPrefs->runCommandOnFileWithLineNo(QStringLiteral("open"), link);
    } else {
        navigate(url);
    }
}

void ORVAActiveTextBrowser::navigate(const QUrl& url)
{
    QUrl target = url;
    if (url.isRelative() && QDir::isAbsolutePath(url.path())) {
        // Links and images in the file are relative to it.
        target.setScheme(QStringLiteral("file"));
    }
    QTextBrowser::setSource(target);
}

QVariant ORVAActiveTextBrowser::loadResource(int type, const QUrl& name)
{
    const QUrl url = source().resolved(name);
    const QVariant found =
        url.isLocalFile() || url.scheme().isEmpty() ? ORVAMimeSourceFactory::resource(url) : QVariant();
    if (type == QTextDocument::HtmlResource && found.type() == QVariant::ByteArray) {
        return ORVAMimeSourceFactory::text(found.toByteArray());
    }
    return found.isValid() ? found : QTextBrowser::loadResource(type, name);
}

#include "moc_ORVAActiveTextBrowser.cpp"
