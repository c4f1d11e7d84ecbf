#include "ORVAHTMLExport.h"

#include "ORVAAbsolutePath.h"
#include "ORVABasics.h"
#include "ORVAFile.h"
#include "ORVAHelpHtml.h"
#include "ORVAHTMLTemplate.h"
#include "ORVAMessage.h"
#include "ORVAModuleDescription.h"
#include "ORVAODLParser.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVATree.h"

#include <array>
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QHash>
#include <QLocale>
#include <QRegularExpression>
#include <QSet>
#include <QUrl>

namespace {

const auto noDocumentation = QStringLiteral("nodoc.html");
const auto frameEnding = QStringLiteral("Frame.html");
const auto fieldsEnding = QStringLiteral("Fields.html");

QStringList words(const QString& value)
{
    return value.split(ORVATree::listSeparator(), Qt::SkipEmptyParts);
}

QStringList authorsOf(const ORVATree* module)
{
    return orvaTagValue(module, "author").split(ORVATree::authorListSeparator(), Qt::SkipEmptyParts);
}

/// " Doe, Jane" for "Jane Doe"; a single word stays.
QString turnedRound(const QString& author)
{
    static const QRegularExpression lastWord(QStringLiteral("\\s\\S*$"));
    const int blank = author.indexOf(lastWord);
    return blank < 0 ? author : author.mid(blank) + QStringLiteral(", ") + author.left(blank).trimmed();
}

/// A definition's author decides about its words, not about the page.
QString htmlValue(const ORVATree* module, const char* tag)
{
    return orvaTagValue(module, tag).trimmed().toHtmlEscaped();
}

QString link(const QString& address, const QString& text)
{
    return orvaHtmlLink(address, text) + QLatin1Char(' ');
}

QString encoded(const QString& text)
{
    return QString::fromLatin1(QUrl::toPercentEncoding(text, "/:,!$&()*+;=@~"));
}

QString fileNameOf(const QString& path)
{
    return path.section(QLatin1Char('/'), -1);
}

} // namespace

struct ORVAHTMLExport::Private
{
    /// The modules of one category by key. Keys that differ only in case are one, spelled as first met.
    struct Category
    {
        struct Group
        {
            QString key;
            ORVATreeVector modules;
        };

        QMap<QString, Group> groups; // by the key in lower case

        void add(const QString& key, ORVATree* module)
        {
            Group& group = groups[key.toLower()];
            if (group.modules.empty()) {
                group.key = key;
            }
            group.modules.push_back(module);
        }
    };

    struct ListStyle
    {
        QString prefix;
        QString postfix;
        QString itemPrefix;
        QString item;
        QString itemPostfix;
    };

    ORVAHTMLExport* exporter;
    ORVATree* styles = nullptr;
    ORVATree* genreSource = nullptr;
    QDir target;
    bool exportAll = false;

    ORVAHTMLTemplate banner;
    ORVAHTMLTemplate frame;
    ORVAHTMLTemplate fields;
    QMap<QString, ORVAHTMLTemplate> indexes; // by file name
    ORVATreeMap modules;
    QHash<QString, Category> categories; // by list variable
    QHash<QString, QString> lists;       // by list variable with its style
    QStringList date;
    QStringList books;
    /// Describing a module may read definitions again, which would free those in the map.
    std::vector<ORVATreePtr> keptDefinitions;

    void warn(const ORVATree* node, const QString& text) const
    {
        if (orvaPrefs->variableIsTrue(QStringLiteral("HTMLWarnings"))) {
            orvaSemanticWarning(node) << text.toHtmlEscaped();
        }
    }

    ORVAHTMLTemplate readTemplate(const QString& name, const QString& file) const;
    void initTemplateFiles();
    void fillDicts();
    void addToCategories(ORVATree* module);
    void copyRequiredFiles() const;
    bool writePage(const QString& name, const QString& text) const
    {
        return writeFileFromString(target.filePath(name), text);
    }

    QString relativePath(const QString& file) const;
    QStringList fileItems(const QString& file) const;
    QString documentationPage(const ORVATree* module) const;
    QString modulePage(const QString& name) const;
    QString seeAlsoLinks(const QString& value) const;
    QString authorLinks(const ORVATree* module) const;
    std::optional<QStringList> bannerValue(const QString& placeholder, const ORVATree* module) const;
    bool writeModuleDocs(const QString& name, const ORVATree* module) const;

    bool writeIndexFiles();
    std::optional<QString> indexValue(const ORVAHTMLTemplate::Placeholder& placeholder);
    std::optional<QString> listValue(const ORVAHTMLTemplate::Placeholder& placeholder);
    std::optional<ListStyle> listStyle(const ORVATree* style) const;
    QString makeNormList(const Category& category, const ListStyle& outer, const ListStyle& inner) const;
    QString makeFlatList(const ListStyle& style) const;
    QString makeRecList(const ORVATree* node, const ListStyle& outer, const ListStyle& inner) const;
    QString fillListItem(const QString& text, const ORVATree* module, const QString& key, int length) const;
};

ORVAHTMLExport::ORVAHTMLExport() : _p(std::make_unique<Private>())
{
    _p->exporter = this;
}

ORVAHTMLExport::~ORVAHTMLExport() = default;

bool ORVAHTMLExport::exportToHTML(
    const QMap<QString, ORVATree*>* modules, ORVATree* styles, ORVATree* genreSource, const QString& moduleName,
    const QString& styleName, const QString& targetDirectory, const QString& pathPrefix)
{
    _p->styles = styles->getName() == styleName ? styles : styles->findLocal(styleName);
    if (!_p->styles) {
        _p->warn(styles, QStringLiteral("No HTML-Styles \"%1\" found").arg(styleName));
        return false;
    }
    if (!QFileInfo::exists(targetDirectory) && !QDir().mkdir(targetDirectory)) {
        _p->warn(_p->styles, QStringLiteral("Can not create target directory \"%1\"").arg(targetDirectory));
        return false;
    }
    _p->target = QDir(QFileInfo(targetDirectory).absoluteFilePath());
    _p->genreSource = genreSource;
    _p->exportAll = moduleName.isEmpty();
    _p->initTemplateFiles();

    emit progress(QStringLiteral("HTML Preprocessing"), 0);
    bool ok = true;
    if (!modules) {
        genreSource->fillMap(_p->modules, ORVATree::moduleNames(), false, false);
    } else {
        for (auto module = modules->begin(); module != modules->end(); ++module) {
            if (orvaIsBelowDirectory(module.value()->getFile(), pathPrefix)) {
                _p->modules.insert(module.key(), module.value());
            }
        }
    }
    // Their pages would leave the folder.
    for (auto module = _p->modules.begin(); module != _p->modules.end();) {
        if (module.key().contains(QLatin1Char('/'))) {
            orvaSemanticWarning(module.value()) << "no documentation for a name with a \"/\"";
            ok = false;
            module = _p->modules.erase(module);
        } else {
            ++module;
        }
    }
    _p->keptDefinitions.assign(_p->modules.cbegin(), _p->modules.cend());
    _p->fillDicts();
    emit progress(QStringLiteral("HTML Copying files"), 0);
    _p->copyRequiredFiles();

    if (_p->exportAll) {
        int done = 0;
        int reported = 0;
        for (auto module = _p->modules.cbegin(); module != _p->modules.cend(); ++module, ++done) {
            if ((done - reported) * 100 > _p->modules.size()) {
                emit progress(QStringLiteral("Creating HTML"), float(done) / _p->modules.size());
                reported = done;
            }
            ok &= _p->writeModuleDocs(module.key(), module.value());
        }
        ok &= _p->writeIndexFiles();
    } else {
        const ORVATree* module = _p->modules.value(moduleName);
        ok = module && _p->writeModuleDocs(moduleName, module);
    }
    emit progress(QStringLiteral("HTML Creation Ready"), 0);
    return ok;
}

ORVAHTMLTemplate ORVAHTMLExport::Private::readTemplate(const QString& name, const QString& file) const
{
    if (!ORVAFile::exists(file) || !ORVAFile::isReadable(file)) {
        warn(styles, QStringLiteral("Can not open %1 \"%2\"").arg(name, file));
        return {};
    }
    return {ORVAFile::readFileAsString(file), styles, [this](const QString& text) { warn(styles, text); }};
}

void ORVAHTMLExport::Private::initTemplateFiles()
{
    const auto read = [this](const QString& name) {
        const ORVATree* entry = styles->findLocal(name);
        return entry && !entry->getValue().isEmpty() ? readTemplate(name, entry->getValue()) : ORVAHTMLTemplate();
    };
    banner = read(QStringLiteral("TemplateModBanner"));
    frame = read(QStringLiteral("TemplateModFrame"));
    fields = read(QStringLiteral("TemplateModFields"));
    books = ORVAReference::books(target, QString());
    const ORVATree* indexEntry = styles->findLocal(QStringLiteral("TemplateIndex"));
    if (exportAll && indexEntry) {
        for (const QString& file : indexEntry->getValue().split(ORVATree::fileListSeparator(), Qt::SkipEmptyParts)) {
            const QString name = fileNameOf(file.trimmed());
            indexes[name] = readTemplate(name, file.trimmed());
        }
    }

    const QDateTime now = QDateTime::currentDateTime();
    for (const char* format : {"ddd MMM dd  hh:mm:ss  yyyy", "yyyy", "MMM", "MM", "ddd", "dd", "hh", "mm", "ss"}) {
        date += QLocale::c().toString(now, QLatin1String(format));
    }
}

void ORVAHTMLExport::Private::copyRequiredFiles() const
{
    const ORVATree* entry = styles->findLocal(QStringLiteral("requiredFiles"));
    if (!entry) {
        return;
    }
    for (const QString& part : entry->getValue().split(ORVATree::fileListSeparator(), Qt::SkipEmptyParts)) {
        const QString file = part.trimmed();
        if (!ORVAFile::exists(file)) {
            warn(styles, QStringLiteral("Required File \"%1\", does not exist.").arg(file));
        } else if (ORVAFile::isDir(file)) {
            warn(styles, QStringLiteral("Required File \"%1\" is not a regular file, can not copy.").arg(file));
        } else if (!ORVAFile::copyFile(file, target.filePath(fileNameOf(file)))) {
            warn(styles, QStringLiteral("Can not copy required File \"%1\"").arg(file));
        }
    }
}

bool ORVAHTMLExport::writeFileFromString(const QString& path, const QString& text)
{
    QFile file(path);
    const QByteArray bytes = text.toUtf8() + '\n';
    if (!file.open(QIODevice::WriteOnly) || file.write(bytes) != bytes.size() || !file.flush()) {
        orvaWarning("ORVAHTMLExport::writeFileFromString") << "Can not write file \"" << path.toHtmlEscaped() << '"';
        return false;
    }
    return true;
}

void ORVAHTMLExport::Private::fillDicts()
{
    if (!exportAll) {
        return;
    }
    ORVATreeMap sorted; // by the name in lower case; names that differ only in case stay apart
    for (auto module = modules.cbegin(); module != modules.cend(); ++module) {
        sorted.insert(module.key().toLower() + QLatin1Char('\n') + module.key(), module.value());
    }
    for (ORVATree* module : std::as_const(sorted)) {
        addToCategories(module);
    }
    for (auto category = categories.begin(); category != categories.end();) {
        const bool used = std::any_of(indexes.cbegin(), indexes.cend(), [&](const ORVAHTMLTemplate& page) {
            return page.contains(category.key());
        });
        category = used ? std::next(category) : categories.erase(category);
    }
}

void ORVAHTMLExport::Private::addToCategories(ORVATree* module)
{
    static const QRegularExpression unusualInAuthor(
        QStringLiteral("[^\\w\\ \\-]"), QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression unusualInKeyword(
        QStringLiteral("[^\\w\\-]"), QRegularExpression::UseUnicodePropertiesOption);
    static const QStringList states{
        QStringLiteral("stable"), QStringLiteral("work-in-progress"), QStringLiteral("test"),
        QStringLiteral("deprecated")};

    const QString inModule = QStringLiteral("In Module \"%1\": ").arg(module->getValue());
    for (const QString& word : words(orvaTagValue(module, "algorithm"))) {
        categories[QStringLiteral("@(algorithm)")].add(word, module);
    }
    for (const QString& author : authorsOf(module)) {
        if (author.contains(unusualInAuthor)) {
            warn(module, inModule + QStringLiteral("Author-Name \"%1\" contains unusual characters").arg(author));
        }
        categories[QStringLiteral("@(author)")].add(turnedRound(author), module);
    }
    const QString library = orvaTagValue(module, "dll");
    if (!library.isEmpty()) {
        categories[QStringLiteral("@(dll)")].add(library, module);
    }
    const QString& file = module->getFile();
    categories[QStringLiteral("@(file)")].add(
        ORVAODLParser::basename(file) + QStringLiteral("::") + ORVAODLParser::dirname(file), module);
    for (const QString& genre : words(orvaTagValue(module, "genre"))) {
        categories[QStringLiteral("@(genre)")].add(genre, module);
    }
    for (const QString& keyword : words(orvaTagValue(module, "keywords"))) {
        if (keyword.contains(unusualInKeyword)) {
            warn(module, inModule + QStringLiteral("Keyword \"%1\" contains unusual characters").arg(keyword));
        }
        if (keyword.size() < 2) {
            warn(module, inModule + QStringLiteral("Keyword \"%1\" should contain at least 2 characters").arg(keyword));
        }
        categories[QStringLiteral("@(keyword)")].add(keyword, module);
    }
    const QString status = orvaTagValue(module, "status");
    if (!status.isEmpty()) {
        if (!states.contains(status)) {
            warn(
                module,
                inModule + QStringLiteral("Status \"%1\" must be one of (stable, work-in-progress, test, deprecated)")
                               .arg(status));
        }
        categories[QStringLiteral("@(status)")].add(status, module);
    }
}

// A browser cannot look into archives: what lies in one is copied to the pages.
QString ORVAHTMLExport::Private::relativePath(const QString& file) const
{
    if (ORVAFile::isNormalFile(file)) {
        return encoded(target.relativeFilePath(file));
    }
    const QString copy = QStringLiteral("archived") + orvaAbsolutePath(file);
    const bool copied = target.mkpath(QFileInfo(copy).path()) && ORVAFile::copyFile(file, target.filePath(copy));
    return copied ? encoded(copy) : noDocumentation;
}

// Name and address of a file; what is missing leads to a page that says so.
QStringList ORVAHTMLExport::Private::fileItems(const QString& file) const
{
    return ORVAFile::exists(file) ? QStringList{fileNameOf(file).toHtmlEscaped(), relativePath(file)}
                                  : QStringList{QString(), noDocumentation};
}

QString ORVAHTMLExport::Private::documentationPage(const ORVATree* module) const
{
    QString page = orvaTagValue(module, "documentation").replace(QLatin1Char('\\'), QLatin1Char('/'));
    if (page.startsWith(QLatin1String("//")) && !page.startsWith(QLatin1String("///"))) {
        page.prepend(QStringLiteral("file:///"));
    }
    if (page.startsWith(QLatin1String("http:")) || page.startsWith(QLatin1String("https:")) ||
        page.startsWith(QLatin1String("file:"))) {
        return page;
    }
    const QString directory = ORVAODLParser::dirname(module->getFile());
    if (page.isEmpty()) {
        page = directory + QStringLiteral("html/") + module->getValue() + QStringLiteral(".html");
    }
    const int anchor = page.lastIndexOf(QLatin1String(".html#"));
    const QString file = anchor < 0 ? page : page.left(anchor) + QStringLiteral(".html");
    return ORVAFile::exists(file) ? relativePath(file) + page.mid(file.size()) : noDocumentation;
}

// Empty for a module without a page.
QString ORVAHTMLExport::Private::modulePage(const QString& name) const
{
    const QString page = name + frameEnding;
    if (modules.contains(name)) {
        return exportAll || target.exists(page) ? encoded(page) : QString();
    }
    // Users' modules have relatives among those that come with the program.
    const QString delivered = ORVAReference::directory() + QLatin1Char('/') + page;
    return QFileInfo::exists(delivered) ? relativePath(delivered) : QString();
}

QString ORVAHTMLExport::Private::seeAlsoLinks(const QString& value) const
{
    QString result;
    for (const QString& name : words(value)) {
        const QString page = modulePage(name);
        result += QLatin1Char(' ') + (page.isEmpty() ? name.toHtmlEscaped() + QLatin1Char(' ') : link(page, name));
    }
    return result;
}

QString ORVAHTMLExport::Private::authorLinks(const ORVATree* module) const
{
    static const QRegularExpression blank(QStringLiteral("\\s"));
    const Category known = categories.value(QStringLiteral("@(author)"));
    QString result;
    for (const QString& author : authorsOf(module)) {
        if (!author.contains(blank)) {
            result += author.toHtmlEscaped() + QLatin1Char(' ');
            continue;
        }
        const QString key = turnedRound(author);
        const auto group = known.groups.constFind(key.toLower());
        result +=
            link(QStringLiteral("author.html#") + encoded(group == known.groups.constEnd() ? key : group->key), author);
    }
    return result;
}

std::optional<QStringList>
ORVAHTMLExport::Private::bannerValue(const QString& placeholder, const ORVATree* module) const
{
    using Value = QStringList (*)(const Private&, const ORVATree*);
    static const QHash<QString, Value> values{
        {QStringLiteral("$(ALGORITHMS)"),
         [](const Private&, const ORVATree* m) { return QStringList(htmlValue(m, "algorithms")); }},
        {QStringLiteral("$(AUTHOR)"),
         [](const Private& p, const ORVATree* m) { return QStringList{htmlValue(m, "author"), p.authorLinks(m)}; }},
        {QStringLiteral("$(BODYDATE)"), [](const Private& p, const ORVATree*) { return p.date; }},
        {QStringLiteral("$(BOOKS)"), [](const Private& p, const ORVATree*) { return p.books; }},
        {QStringLiteral("$(COMMENT)"),
         [](const Private&, const ORVATree* m) { return QStringList(htmlValue(m, "comment")); }},
        {QStringLiteral("$(DLL)"), [](const Private&, const ORVATree* m) { return QStringList(htmlValue(m, "dll")); }},
        {QStringLiteral("$(EXAMPLE)"),
         [](const Private& p, const ORVATree* m) { return p.fileItems(orvaTagValue(m, "exampleNetwork")); }},
        {QStringLiteral("$(FIELDS)"),
         [](const Private&, const ORVATree* m) { return QStringList(ORVAModuleDescription(m).toHtml()); }},
        {QStringLiteral("$(GENRE)"),
         [](const Private&, const ORVATree* m) {
             const QString genre = htmlValue(m, "genre");
             return genre.isEmpty() ? QStringList{QString(), noDocumentation} : QStringList(genre);
         }},
        {QStringLiteral("$(KEYWORDS)"),
         [](const Private&, const ORVATree* m) {
             const QString keywords = orvaTagValue(m, "keywords");
             QString links;
             for (const QString& word : words(keywords)) {
                 links += link(QStringLiteral("keyword.html#") + encoded(word.toLower()), word);
             }
             return QStringList{keywords.toHtmlEscaped(), links};
         }},
        {QStringLiteral("$(MACRODEF)"),
         [](const Private& p, const ORVATree* m) { return p.fileItems(orvaTagValue(m, "externalDefinition")); }},
        {QStringLiteral("$(MACRONET)"),
         [](const Private& p, const ORVATree* m) {
             const QString external = orvaTagValue(m, "externalDefinition");
             return p.fileItems(
                 external.isEmpty() ? orvaReplaceExtensionOfFile(m->getFile(), QStringLiteral("net"))
                                    : orvaReplaceExtensionOfFile(external, QStringLiteral("orva")));
         }},
        {QStringLiteral("$(MODULEDEF)"),
         [](const Private& p, const ORVATree* m) {
             return QStringList{
                 fileNameOf(m->getFile()).toHtmlEscaped(), p.relativePath(m->getFile()),
                 ORVAODLParser::dirname(m->getFile()).toHtmlEscaped()};
         }},
        {QStringLiteral("$(MODULENAME)"),
         [](const Private&, const ORVATree* m) { return QStringList(m->getValue().toHtmlEscaped()); }},
        {QStringLiteral("$(MODULETYPE)"), [](const Private&, const ORVATree* m) { return QStringList(m->getName()); }},
        {QStringLiteral("$(SEEALSO)"),
         [](const Private& p, const ORVATree* m) {
             const QString value = orvaTagValue(m, "seeAlso");
             return QStringList{p.seeAlsoLinks(value), value.toHtmlEscaped()};
         }},
        {QStringLiteral("$(STATUS)"),
         [](const Private&, const ORVATree* m) { return QStringList(htmlValue(m, "status")); }},
        {QStringLiteral("$(VERSION)"),
         [](const Private&, const ORVATree* m) { return QStringList(htmlValue(m, "version")); }},
    };
    const Value value = values.value(placeholder);
    return value ? std::optional(value(*this, module)) : std::nullopt;
}

bool ORVAHTMLExport::Private::writeModuleDocs(const QString& name, const ORVATree* module) const
{
    using Placeholder = ORVAHTMLTemplate::Placeholder;
    const QString bannerFile = name + QStringLiteral("Banner.html");
    const auto moduleValue = [&](const Placeholder& placeholder) -> std::optional<QString> {
        const auto items = bannerValue(placeholder.name, module);
        return items ? std::optional(placeholder.styled(*items)) : std::nullopt;
    };
    bool ok = writePage(bannerFile, banner.fill(moduleValue));
    QString page = documentationPage(module);
    if (page == noDocumentation && fields.contains(QStringLiteral("$(FIELDS)"))) {
        ok &= writePage(name + fieldsEnding, fields.fill(moduleValue));
        page = encoded(name + fieldsEnding);
    }
    const QString frameText = frame.fill([&](const Placeholder& placeholder) -> std::optional<QString> {
        if (placeholder.name == QLatin1String("$(FILE1)")) {
            return placeholder.styled({encoded(bannerFile)});
        }
        if (placeholder.name == QLatin1String("$(FILE2)")) {
            return placeholder.styled({page.toHtmlEscaped()});
        }
        if (placeholder.name == QLatin1String("$(MODULENAME)")) {
            return placeholder.styled({name.toHtmlEscaped()});
        }
        return std::nullopt;
    });
    return writePage(name + frameEnding, frameText) && ok;
}

bool ORVAHTMLExport::Private::writeIndexFiles()
{
    bool ok = true;
    int done = 0;
    for (auto page = indexes.cbegin(); page != indexes.cend(); ++page, ++done) {
        emit exporter->progress(QStringLiteral("Creating Indexes"), float(done) / indexes.size());
        const QString text =
            page->fill([this](const ORVAHTMLTemplate::Placeholder& placeholder) { return indexValue(placeholder); });
        ok &= writePage(page.key(), text);
    }
    return ok;
}

std::optional<QString> ORVAHTMLExport::Private::indexValue(const ORVAHTMLTemplate::Placeholder& placeholder)
{
    static const QHash<QString, QString> sizes{
        {QStringLiteral("$(ListSizeAlgorithm)"), QStringLiteral("@(algorithm)")},
        {QStringLiteral("$(ListSizeAuthor)"), QStringLiteral("@(author)")},
        {QStringLiteral("$(ListSizeDLL)"), QStringLiteral("@(dll)")},
        {QStringLiteral("$(ListSizeFile)"), QStringLiteral("@(file)")},
        {QStringLiteral("$(ListSizeGenre)"), QStringLiteral("@(genre)")},
        {QStringLiteral("$(ListSizeKeyword)"), QStringLiteral("@(keyword)")},
        {QStringLiteral("$(ListSizeStatus)"), QStringLiteral("@(status)")},
    };
    if (placeholder.name == QLatin1String("$(DATE)")) {
        return placeholder.styled(date);
    }
    if (placeholder.name == QLatin1String("$(BOOKS)")) {
        return placeholder.styled(books);
    }
    if (placeholder.name == QLatin1String("$(ListSizeName)")) {
        return QString::number(modules.size());
    }
    const auto size = sizes.constFind(placeholder.name);
    if (size != sizes.constEnd()) {
        return QString::number(categories.value(*size).groups.size());
    }
    return placeholder.name.startsWith(QLatin1Char('@')) ? listValue(placeholder) : std::nullopt;
}

std::optional<QString> ORVAHTMLExport::Private::listValue(const ORVAHTMLTemplate::Placeholder& placeholder)
{
    const auto unknown = [&](const QString& name) {
        warn(
            styles, QStringLiteral("List-Variable \"%1\": Unknown List-Definition \"%2\"").arg(placeholder.name, name));
    };
    if (placeholder.style.isEmpty()) {
        return std::nullopt;
    }
    const QString cacheKey = placeholder.name + placeholder.style;
    const auto known = lists.constFind(cacheKey);
    if (known != lists.constEnd()) {
        return *known;
    }

    const ORVATree* definition = styles->findLocal(placeholder.style);
    if (!definition) {
        unknown(placeholder.style);
        return QStringLiteral("<b>Style-Error in Template-File!</b>");
    }
    const auto outer = listStyle(definition);
    const ORVATree* innerName = definition->findLocal(QStringLiteral("subitemstyle"));
    if (outer && !innerName) {
        warn(definition, QStringLiteral("Missing \"subitemstyle\" in definition of List-Variable"));
    }
    if (!outer || !innerName) {
        return std::nullopt;
    }
    ListStyle inner;
    if (!innerName->getValue().isEmpty()) {
        const ORVATree* innerDefinition = styles->findLocal(innerName->getValue());
        if (!innerDefinition) {
            unknown(innerName->getValue());
            return QStringLiteral("<b>SubItemStyle-Error in Template-File!</b>");
        }
        const auto read = listStyle(innerDefinition);
        if (!read) {
            return std::nullopt;
        }
        inner = *read;
    }

    QString text;
    if (placeholder.name == QLatin1String("@(genre)")) {
        const ORVATreePtr genres = genreSource->createGenreHierarchy(modules);
        text = makeRecList(genres, *outer, inner);
    } else if (placeholder.name == QLatin1String("@(name)")) {
        text = outer->prefix + makeFlatList(*outer) + outer->postfix;
    } else {
        text = outer->prefix + makeNormList(categories.value(placeholder.name), *outer, inner) + outer->postfix;
    }
    return lists[cacheKey] = text;
}

// Nothing when an entry is missing.
std::optional<ORVAHTMLExport::Private::ListStyle> ORVAHTMLExport::Private::listStyle(const ORVATree* style) const
{
    std::array<QString, 5> values;
    static const char* const names[] = {"prefix", "postfix", "itemprefix", "item", "itempostfix"};
    for (size_t i = 0; i < values.size(); ++i) {
        const ORVATree* entry = style->findLocal(QLatin1String(names[i]));
        if (!entry) {
            warn(style, QStringLiteral("Missing \"%1\" in definition of List-Variable").arg(QLatin1String(names[i])));
            return std::nullopt;
        }
        values[i] = entry->getValue();
    }
    return ListStyle{values[0], values[1], values[2], values[3], values[4]};
}

QString
ORVAHTMLExport::Private::makeNormList(const Category& category, const ListStyle& outer, const ListStyle& inner) const
{
    QString result;
    for (const Category::Group& group : category.groups) {
        const int length = int(group.modules.size());
        const ORVATree* first = group.modules.front();
        result += fillListItem(outer.itemPrefix + outer.item + inner.prefix, first, group.key, length);
        for (const ORVATree* module : group.modules) {
            result += fillListItem(inner.itemPrefix + inner.item + inner.itemPostfix, module, group.key, length);
        }
        result += fillListItem(inner.postfix + outer.itemPostfix, first, group.key, length);
    }
    return result;
}

QString ORVAHTMLExport::Private::makeFlatList(const ListStyle& style) const
{
    QStringList names = modules.keys();
    std::stable_sort(
        names.begin(), names.end(), [](const QString& a, const QString& b) { return a.toLower() < b.toLower(); });
    QString result;
    for (const QString& name : std::as_const(names)) {
        result +=
            fillListItem(style.itemPrefix + style.item + style.itemPostfix, modules[name], name, 1) + QLatin1Char('\n');
    }
    return result;
}

// Empty for a genre without any module below it.
QString ORVAHTMLExport::Private::makeRecList(const ORVATree* node, const ListStyle& outer, const ListStyle& inner) const
{
    if (node->isModule()) {
        return fillListItem(outer.itemPrefix + outer.item + outer.itemPostfix, node, node->getValue(), 1) +
               QLatin1Char('\n');
    }
    QString children;
    ORVATreeVector sorted;
    node->getSortedChildren(sorted, true);
    for (const ORVATree* child : sorted) {
        children += makeRecList(child, outer, inner);
    }
    if (children.isEmpty() || node->getName().compare(QLatin1String("genre"), Qt::CaseInsensitive) != 0) {
        return children;
    }
    const QString title = orvaTagValue(node, "title");
    const QString key = title.isEmpty() ? node->getValue() : title;
    return fillListItem(inner.prefix + outer.itemPrefix, node, key, 1) + QLatin1Char('\n') + children +
           fillListItem(outer.itemPostfix + inner.postfix, node, key, 1) + QLatin1Char('\n');
}

QString
ORVAHTMLExport::Private::fillListItem(const QString& text, const ORVATree* module, const QString& key, int length) const
{
    using Value = QString (*)(const ORVATree* module, const QString& key, int length);
    // A name that begins with another one stands before it.
    static const std::pair<QLatin1String, Value> values[] = {
        {QLatin1String("%DISTRIB"), [](const ORVATree* m, const QString&, int) { return m->getModuleDistrib(); }},
        {QLatin1String("%LISTKEY_LOWER"), [](const ORVATree*, const QString& k, int) { return k.toLower(); }},
        {QLatin1String("%LISTKEY"), [](const ORVATree*, const QString& k, int) { return k; }},
        {QLatin1String("%LISTLENGTH"), [](const ORVATree*, const QString&, int n) { return QString::number(n); }},
        {QLatin1String("%FRAMEFILE"),
         [](const ORVATree* m, const QString&, int) { return encoded(m->getValue() + frameEnding); }},
        {QLatin1String("%MODULENAME"), [](const ORVATree* m, const QString&, int) { return m->getValue(); }},
        {QLatin1String("%TYPE"), [](const ORVATree* m, const QString&, int) { return m->getName(); }},
        {QLatin1String("%AUTHOR"), [](const ORVATree* m, const QString&, int) { return orvaTagValue(m, "author"); }},
        {QLatin1String("%COMMENT"), [](const ORVATree* m, const QString&, int) { return orvaTagValue(m, "comment"); }},
        {QLatin1String("%DLL"), [](const ORVATree* m, const QString&, int) { return orvaTagValue(m, "dll"); }},
        {QLatin1String("%GENRE"), [](const ORVATree* m, const QString&, int) { return orvaTagValue(m, "genre"); }},
        {QLatin1String("%STATUS"), [](const ORVATree* m, const QString&, int) { return orvaTagValue(m, "status"); }},
        {QLatin1String("%DEFBASE"), [](const ORVATree* m, const QString&, int) { return fileNameOf(m->getFile()); }},
        {QLatin1String("%DEFDIR"),
         [](const ORVATree* m, const QString&, int) { return ORVAODLParser::dirname(m->getFile()); }},
    };
    QString result;
    int done = 0;
    for (int at = text.indexOf(QLatin1Char('%')); at >= 0; at = text.indexOf(QLatin1Char('%'), at + 1)) {
        const QStringRef rest = text.midRef(at);
        for (const auto& [name, value] : values) {
            if (rest.startsWith(name)) {
                result += text.midRef(done, at - done) + value(module, key, length).toHtmlEscaped();
                done = at + name.size();
                break;
            }
        }
    }
    return result + text.midRef(done);
}

#include "moc_ORVAHTMLExport.cpp"
