#include "ORVAReference.h"

#include "ORVAAbsolutePath.h"
#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAHelpHtml.h"
#include "ORVAHTMLExport.h"
#include "ORVAHTMLTemplate.h"
#include "ORVALanguagePage.h"
#include "ORVAMessage.h"
#include "ORVAPrefsPrivate.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDirIterator>
#include <QUrl>

namespace {

const auto _languageFolder = QLatin1String("odl");
const auto _scriptingFolder = QLatin1String("scripting");
const auto _index = QLatin1String("/index.html");
const auto _stampFile = QLatin1String("/.made-from");

std::function<ORVAReference::ClassPages()> _classPageSource;
QStringList _fieldTypes;

QString bookAddress(const QString& variable, QLatin1String folder)
{
    QString address = orvaPrefs->variable(variable);
    while (address.endsWith(QLatin1Char('/'))) {
        address.chop(1);
    }
    // Messages put it between single quotes.
    return address.isEmpty() ? QUrl::fromLocalFile(ORVAReference::directory() + QLatin1Char('/') + folder)
                                   .toString(QUrl::FullyEncoded)
                                   .replace(QLatin1Char('\''), QLatin1String("%27"))
                             : address;
}

/// Differs when a file that pages are made from was changed, added, removed or moved.
QByteArray fingerprint(const QString& modulePath)
{
    static const QStringList sources = QStringLiteral("*.def *.script *.orva *.odl *.so *.zip").split(QLatin1Char(' '));
    QStringList files;
    for (const QString& folder :
         {modulePath, orvaExecutablePath(), orvaPrefs->variable(QStringLiteral("UserLibraryPath"))}) {
        const auto depth = folder == modulePath ? QDirIterator::Subdirectories | QDirIterator::FollowSymlinks
                                                : QDirIterator::IteratorFlags();
        for (QDirIterator found(folder, sources, QDir::Files, depth); !folder.isEmpty() && found.hasNext();) {
            const QString file = found.next();
            files += file + QString::number(found.fileInfo().lastModified().toMSecsSinceEpoch());
        }
    }
    files.sort();
    return QCryptographicHash::hash(files.join(QLatin1Char('\n')).toUtf8(), QCryptographicHash::Sha1).toHex();
}

/// The frame of a book's pages, which the style definition names.
class PageWriter
{
public:
    PageWriter(const char* templateTag, QLatin1String folder)
        : _folder(ORVAReference::directory() + QLatin1Char('/') + folder)
    {
        const ORVATree* const styles = orvaPrefs->globalTree()->findLocal(QStringLiteral("OrvaneHelpOfflineStyles"));
        const QString file = styles ? orvaTagValue(styles, templateTag) : QString();
        _isUsable = !file.isEmpty();
        if (_isUsable) {
            _template = {ORVAFile::readFileAsString(file), styles, [styles](const QString& text) {
                             orvaSemanticWarning(styles).escaped(text);
                         }};
            _books = ORVAReference::books(_folder, QStringLiteral("../"));
            _folder.mkpath(QStringLiteral("."));
        }
    }

    void write(const QString& file, const QString& title, const QString& body) const
    {
        if (!_isUsable) {
            return;
        }
        const QHash<QString, QStringList> values{
            {QStringLiteral("$(TITLE)"), {title}},
            {QStringLiteral("$(BODY)"), {body}},
            {QStringLiteral("$(BOOKS)"), _books}};
        ORVAHTMLExport::writeFileFromString(
            _folder.filePath(file), _template.fill([&values](const ORVAHTMLTemplate::Placeholder& placeholder) {
                return values.contains(placeholder.name) ? std::optional(placeholder.styled(values[placeholder.name]))
                                                         : std::nullopt;
            }));
    }

private:
    QDir _folder;
    ORVAHTMLTemplate _template;
    QStringList _books;
    bool _isUsable;
};

} // namespace

void ORVAReference::setClassPageSource(std::function<ClassPages()> source)
{
    _classPageSource = std::move(source);
}

void ORVAReference::setFieldTypes(const QStringList& names)
{
    _fieldTypes = names;
}

QString ORVAReference::classFile(const QString& name)
{
    return name.isEmpty() ? QStringLiteral("index.html") : QStringLiteral("class%1.html").arg(name);
}

QString ORVAReference::directory()
{
    const ORVATree* const globalTree = orvaPrefs->globalTree();
    const QString named = orvaAbsolutePath(globalTree ? orvaTagValue(globalTree, "GlobalHelpPrivate") : QString());
    if (named.isEmpty()) {
        return {};
    }
    const QFileInfo folder(named);
    if (folder.isDir() ? folder.isWritable() || QFileInfo::exists(named + _index) : QDir().mkpath(named)) {
        return named;
    }
    return orvaUsersDirectoryFor(named, QStringLiteral("help"));
}

QString ORVAReference::languageAddress()
{
    return bookAddress(QStringLiteral("ODLDocUrl"), _languageFolder);
}

QString ORVAReference::scriptingAddress()
{
    return bookAddress(QStringLiteral("ScriptDocUrl"), _scriptingFolder);
}

QString ORVAReference::languageIndex()
{
    return languageAddress() + _index;
}

QStringList ORVAReference::books(const QDir& from, const QString& modulePrefix)
{
    QStringList items;
    for (const QString& address : {languageIndex(), QString(scriptingAddress() + _index)}) {
        const QUrl page(address);
        items += page.isLocalFile()
                     ? QString::fromLatin1(QUrl::toPercentEncoding(from.relativeFilePath(page.toLocalFile()), "/"))
                     : address.toHtmlEscaped();
    }
    return items << modulePrefix;
}

void ORVAReference::update()
{
    const QString pages = directory();
    if (!QFileInfo(pages).isWritable()) {
        return;
    }
    if (!isCurrent(pages, orvaAbsolutePath(orvaPrefs->variable(QStringLiteral("ModulePath"))))) {
        orvaPrefs->createHtmlDocs(QString(), true);
    } else {
        // These are quickly made, and know the controls that users and plug-ins have added since.
        writeLanguageAndClasses();
    }
}

QString ORVAReference::prepare(const QString& address)
{
    const QString file = QUrl(address).toLocalFile();
    const QString pages = file.endsWith(QLatin1String(".html")) ? directory() : QString();
    if (pages.isEmpty() || !orvaIsBelowDirectory(file, pages)) {
        return address;
    }
    update();
    const QString classes = pages + QLatin1Char('/') + _scriptingFolder;
    return orvaIsBelowDirectory(file, classes) && !QFileInfo::exists(file)
               ? QUrl::fromLocalFile(classes + _index).toString(QUrl::FullyEncoded)
               : address;
}

void ORVAReference::writeLanguageAndClasses()
{
    const PageWriter classes("TemplateClass", _scriptingFolder);
    const ClassPages pages = _classPageSource ? _classPageSource() : ClassPages();
    QHash<QString, QString> classFiles;
    for (auto page = pages.begin(); page != pages.end(); ++page) {
        if (!page.key().isEmpty()) {
            classes.write(classFile(page.key()), page.key(), page.value());
            classFiles.insert(page.key(), QStringLiteral("../%1/%2").arg(_scriptingFolder, classFile(page.key())));
        }
    }
    PageWriter("TemplateClassIndex", _scriptingFolder).write(classFile(QString()), QString(), pages.value(QString()));
    if (const ORVATreeValidator* validator = orvaPrefs->validator()) {
        PageWriter("TemplateLanguage", _languageFolder)
            .write(
                QStringLiteral("index.html"), QString(),
                ORVALanguagePage(*validator, classFiles, _fieldTypes).toHtml());
    }
}

bool ORVAReference::isGenerated(const QString& file)
{
    const QString folder = QFileInfo(file).path();
    return QFileInfo::exists(folder + _stampFile) || QFileInfo::exists(folder + QLatin1String("/..") + _stampFile);
}

bool ORVAReference::isCurrent(const QString& pages, const QString& modulePath)
{
    QFile stamp(pages + _stampFile);
    return stamp.open(QIODevice::ReadOnly) && stamp.readAll().trimmed() == fingerprint(modulePath);
}

void ORVAReference::markCurrent(const QString& pages, const QString& modulePath)
{
    ORVAHTMLExport::writeFileFromString(pages + _stampFile, QString::fromLatin1(fingerprint(modulePath)));
}
