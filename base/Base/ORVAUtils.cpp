#include "ORVAUtils.h"

#include "ORVABasics.h"
#include "ORVADirectoryWalk.h"
#include "ORVAFile.h"
#include "ORVAMessage.h"
#include "ORVATagRemoval.h"

#include <algorithm>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QLayout>
#include <QLocale>
#include <QPainter>
#include <QRegExp>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QWidget>

ORVAUtils* ORVAUtils::_self = nullptr;

namespace {

const QLatin1String debugLibraryEnd("_d.so");

QStringList commaList(const QString& text)
{
    static const QRegularExpression comma(QStringLiteral("\\s*,\\s*"));
    return text.split(comma, Qt::SkipEmptyParts);
}

/// Empties the entry of a library's debug build, which follows it in the sorted list, if it is there.
void dropDebugTwin(QStringList& libraries, int index)
{
    const QString twin = libraries[index].chopped(3) + debugLibraryEnd;
    const auto found = std::find_if(
        libraries.begin() + index + 1, libraries.end(), [&twin](const QString& other) { return !(other < twin); });
    if (found != libraries.end() && *found == twin) {
        found->clear();
    }
}

/// Whether no newer library of that name is used already. A message tells of the older one.
bool isNewest(const QString& source, const QString& target)
{
    static QHash<QString, QString> used; // sources by target
    const QString former = used.value(target, source);
    const QDateTime date = ORVAFile::lastModifiedDate(source);
    const QDateTime formerDate = ORVAFile::lastModifiedDate(former);
    const bool isFormerNewer = formerDate.isValid() && formerDate > date;
    if (former != source && formerDate.isValid() && formerDate != date) {
        orvaWarning("ORVAUtils") << "two libraries have one name: the newer "
                                 << orvaCreateHyperLinkFullPath(isFormerNewer ? former : source) << " is used, and not "
                                 << orvaCreateHyperLinkFullPath(isFormerNewer ? source : former);
    }
    if (!isFormerNewer) {
        used[target] = source;
    }
    return !isFormerNewer;
}

void updateLibrary(const QString& source, const QString& target)
{
    if (!QFile::exists(source) || !isNewest(source, target) ||
        ORVAFile::lastModifiedDate(target) == ORVAFile::lastModifiedDate(source)) {
        return;
    }
    if (ORVAFile::copyFile(source, target)) {
        orvaInfo("ORVAUtils") << "dll updated: " << orvaCreateHyperLinkFullPath(source);
    } else {
        orvaError("ORVAUtils") << "dll update failed: " << source.toHtmlEscaped();
    }
}

} // namespace

ORVAUtils::ORVAUtils(QObject* parent) : QObject(parent) {}

void ORVAUtils::init()
{
    if (!_self) {
        _self = new ORVAUtils(orvaGlobalParent());
    }
}

void ORVAUtils::cleanup()
{
    delete _self;
    _self = nullptr;
}

ORVAUtils* ORVAUtils::self()
{
    return _self;
}

QString ORVAUtils::cleanupPath(const QString& path)
{
    // First the backslashes: QDir does not see "a\..\b" here.
    return QDir::cleanPath(QString(path).replace(QLatin1Char('\\'), QLatin1Char('/')));
}

QString ORVAUtils::fixURIName(const QString& name)
{
    return name.startsWith(QLatin1String("/\\\\")) ? name.mid(1) : name;
}

QStringList ORVAUtils::getLocalFilesFromUrls(const QList<QUrl>& urls)
{
    QStringList files;
    for (const QUrl& url : urls) {
        if (url.isLocalFile()) {
            files.append(cleanupPath(fixURIName(url.toLocalFile())));
        }
    }
    return files;
}

QString ORVAUtils::getUniqueFilename(const QString& directory, const QString& prefix, const QString& suffix)
{
    if (!QFileInfo(directory).isDir()) {
        return QString();
    }
    for (int number = 0;; ++number) {
        const QString file = directory + QLatin1Char('/') + prefix + QString::number(number) + suffix;
        if (!QFileInfo::exists(file)) {
            return cleanupPath(file);
        }
    }
}

bool ORVAUtils::createDeepDirectory(const QString& path)
{
    return QDir().mkpath(cleanupPath(path));
}

bool ORVAUtils::removeDirectory(const QString& path)
{
    const QFileInfo directory(cleanupPath(path));
    if (path.isEmpty() || directory.isRoot() || !directory.isDir()) {
        return false;
    }
    return directory.isSymLink() ? QFile::remove(directory.filePath()) : QDir(directory.filePath()).removeRecursively();
}

bool ORVAUtils::checkCorrectFileCase(const QString& path, bool& exists, QString& found)
{
    const QString name = orvaStringLastPathComponent(path);
    const QString directory = orvaStringRemoveLastPathComponent(path);
    const QStringList files =
        ORVAFile::contentOfDirectory(directory, ORVAFile::ListFiles | ORVAFile::ListRelativePaths);
    for (const QString& file : files) {
        if (file.compare(name, Qt::CaseInsensitive) == 0) {
            exists = true;
            found = directory + QLatin1Char('/') + file;
            if (file == name) {
                return true;
            }
        }
    }
    return false;
}

void ORVAUtils::findFiles(
    const QString& directory, const QString& suffix1, QStringList& list1, const QString& suffix2, QStringList& list2,
    bool wildcards)
{
    static const QStringList skipped = {
        QStringLiteral("images"), QStringLiteral(".svn"), QStringLiteral("cvs"), QStringLiteral("html")};
    const QRegExp pattern1(suffix1, Qt::CaseSensitive, QRegExp::Wildcard);
    const QRegExp pattern2(suffix2, Qt::CaseSensitive, QRegExp::Wildcard);
    orvaWalkDirectory(directory, [&](const QFileInfo& entry) {
        const QString name = entry.fileName().toLower();
        if (entry.isDir()) {
            return !skipped.contains(name);
        }
        if (wildcards ? pattern1.exactMatch(name) : name.endsWith(suffix1)) {
            list1.append(entry.absoluteFilePath());
        } else if (!suffix2.isEmpty() && (wildcards ? pattern2.exactMatch(name) : name.endsWith(suffix2))) {
            list2.append(entry.absoluteFilePath());
        }
        return false;
    });
}

void ORVAUtils::findFiles(const QString& directory, const QString& suffix, QStringList& list, bool wildcards)
{
    QStringList none;
    findFiles(directory, suffix, list, QString(), none, wildcards);
}

void ORVAUtils::findFiles(
    QStringList& result, const QString& directory, const QString& extensions, const QString& excludedDirectories,
    const QString& includedDirectories, bool recursive, const std::function<bool()>& progress)
{
    bool isStopped = false;
    const QStringList wanted = commaList(extensions);
    const QStringList excluded = commaList(excludedDirectories);
    const QStringList included = commaList(includedDirectories);
    orvaWalkDirectory(directory, [&](const QFileInfo& entry) {
        isStopped = isStopped || (progress && !progress());
        if (isStopped) {
            return false;
        }
        const QString name = entry.fileName().toLower();
        if (entry.isDir()) {
            return recursive && (included.isEmpty() ? !excluded.contains(name) : included.contains(name));
        }
        if (wanted.isEmpty() ||
            std::any_of(wanted.begin(), wanted.end(), [&](const QString& end) { return name.endsWith(end); })) {
            result.append(entry.absoluteFilePath());
        }
        return false;
    });
}

void ORVAUtils::updateDlls(QStringList& libraries, const QString& targetDirectory, QObject* receiver, const char* slot)
{
    const QFileInfo target(targetDirectory);
    if (!target.isDir() || !target.isWritable()) {
        return;
    }
    QMetaObject::Connection connection;
    if (_self && receiver) {
        connection = connect(_self, SIGNAL(progressMessage(QString, float)), receiver, slot);
    }

    libraries.sort();
    QStringList newestFirst;
    for (int i = 0; i < libraries.size(); ++i) {
        const QString library = libraries[i];
        if (!library.isEmpty()) {
            if (!library.endsWith(debugLibraryEnd)) {
                dropDebugTwin(libraries, i);
            }
            newestFirst += library;
        }
    }
    std::stable_sort(newestFirst.begin(), newestFirst.end(), [](const QString& a, const QString& b) {
        return ORVAFile::lastModifiedDate(a) > ORVAFile::lastModifiedDate(b);
    });
    float reported = 0;
    for (int i = 0; i < newestFirst.size(); ++i) {
        const QString& library = newestFirst[i];
        updateLibrary(library, targetDirectory + QLatin1Char('/') + orvaStringLastPathComponent(library));

        const float progress = float(i + 1) / float(newestFirst.size());
        if (progress - reported > 0.02f) {
            reported = progress;
            if (_self) {
                emit _self->progressMessage(QStringLiteral("Updating dlls..."), progress);
            }
        }
    }
    disconnect(connection);
}

QPixmap ORVAUtils::createScreenshot(QWidget* widget, int x, int y, int width, int height)
{
    if (!widget) {
        return QPixmap();
    }
    const QRect area(x, y, width < 0 ? widget->width() - x : width, height < 0 ? widget->height() - y : height);
    // What shows through the widget belongs to its window, or to what is scrolled there.
    QWidget* holder = widget;
    QRect place = widget->rect();
    while (!holder->isWindow() && holder->parentWidget()->rect().contains(place.translated(holder->pos()))) {
        place.translate(holder->pos());
        holder = holder->parentWidget();
    }
    const QPixmap picture = holder->grab({widget->mapTo(holder, area.topLeft()), area.size()});
    if (holder->isWindow()) {
        return picture;
    }
    // SoQt paints its wheels without alpha. Where the picture has it, they would be holes.
    QImage opaque = picture.toImage();
    opaque.reinterpretAsFormat(QImage::Format_RGB32);
    return QPixmap::fromImage(opaque);
}

bool ORVAUtils::createScreenshot(QWidget* widget, const QString& fileName, int x, int y, int width, int height)
{
    if (!widget) {
        orvaError("ORVAUtils") << "failed to create snapshot, widget == NULL";
        return false;
    }
    QImage image = createScreenshot(widget, x, y, width, height).toImage();
    image.setText(QStringLiteral("Software"), QStringLiteral("Orvane"));
    if (image.isNull() || !image.save(fileName, orvaGetGraphicFormat(fileName).toLatin1().constData())) {
        orvaError("ORVAUtils") << "failed to save snapshot";
        return false;
    }
    return true;
}

bool ORVAUtils::createThumbNail(int size, const QString& sourceFile, const QString& targetFile, const QPixmap& overlay)
{
    const QImage source(sourceFile);
    if (source.isNull()) {
        return false;
    }
    const QImage scaled = source.scaled(size, size, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    QImage thumbNail = scaled.copy((scaled.width() - size) / 2, (scaled.height() - size) / 2, size, size)
                           .convertToFormat(QImage::Format_ARGB32);
    if (!overlay.isNull()) {
        QPainter(&thumbNail).drawPixmap(2, 2, overlay);
    }
    copyImageTexts(source, thumbNail);
    return thumbNail.save(targetFile, orvaGetGraphicFormat(targetFile).toLatin1().constData());
}

void ORVAUtils::copyImageTexts(const QImage& source, QImage& target)
{
    const QStringList keys = source.textKeys();
    for (const QString& key : keys) {
        target.setText(key, source.text(key));
    }
}

void ORVAUtils::invalidateLayouts(QObject* object)
{
    const QList<QLayout*> layouts = object->findChildren<QLayout*>();
    for (QLayout* layout : layouts) {
        layout->invalidate();
        layout->update();
    }
}

QString ORVAUtils::getAutomaticFieldTitle(const QString& fieldName, bool keepCase)
{
    const QString name = fieldName.mid(fieldName.lastIndexOf(QLatin1Char('.')) + 1);
    QString title = name.left(1).toUpper();
    for (int i = 1; i < name.length(); ++i) {
        const QChar character = name[i];
        if (character.isUpper() && name[i - 1].isLower()) {
            title += QLatin1Char(' ');
        }
        if (character == QLatin1Char('_')) {
            title += QLatin1Char(' ');
        } else {
            title += keepCase ? character : character.toLower();
        }
    }
    return title;
}

QString ORVAUtils::removeTags(const QString& text)
{
    std::u16string plain;
    orvaAppendWithoutTags(plain, {reinterpret_cast<const char16_t*>(text.utf16()), size_t(text.length())});
    return QString::fromStdU16String(plain);
}

QString ORVAUtils::getWindowsRegistryKey(const QString&, const QString&, const QString&)
{
    return QString();
}

QString ORVAUtils::getCommonStelmarAppDataPath()
{
    const QString path =
        QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + QLatin1String("/Stelmar");
    createDeepDirectory(path);
    return path;
}

QString ORVAUtils::getEnv(const QString& name)
{
    const QString value = QString::fromUtf8(qgetenv(name.toUtf8().constData()));
    return value.isEmpty() ? QString() : value;
}

void ORVAUtils::setEnv(const QString& name, const QString& value, bool overwrite)
{
    const QByteArray variable = name.toUtf8();
    if (value.isNull()) {
        qunsetenv(variable.constData());
    } else if (overwrite || !qEnvironmentVariableIsSet(variable.constData())) {
        qputenv(variable.constData(), value.toUtf8());
    }
}

QDate ORVAUtils::buildDate()
{
    const QString text = QStringLiteral(__DATE__).simplified();
    const QDate date = QLocale::c().toDate(text, QStringLiteral("MMM d yyyy"));
    if (!date.isValid()) {
        orvaError("ORVAUtils") << "date has bad format";
    }
    return date;
}

#include "moc_ORVAUtils.cpp"
