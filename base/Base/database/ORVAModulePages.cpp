#include "ORVAModulePages.h"

#include "ORVAAbsolutePath.h"
#include "ORVABasics.h"
#include "ORVAHTMLExport.h"
#include "ORVAMessage.h"
#include "ORVAModuleDatabase.h"
#include "ORVAPrefs.h"
#include "ORVAReference.h"
#include "ORVATree.h"
#include "ORVAUtils.h"

#include <QDir>
#include <QFileInfo>

namespace {

/// The definitions below one folder, and the folder of their pages.
struct Book
{
    QString definitions;
    QString pages;

    bool holds(const ORVATree* module) const { return orvaIsBelowDirectory(module->getFile(), definitions); }
};

QString deliveredDefinitions()
{
    return orvaAbsolutePath(orvaPrefs->variable(QStringLiteral("ModulePath")));
}

/// Without pages after a report.
Book deliveredBook()
{
    const Book book{deliveredDefinitions(), ORVAReference::directory()};
    if (book.pages.isEmpty()) {
        orvaSemanticError(orvaPrefs->globalTree()) << "Missing GlobalHelpPrivate tag";
    }
    return book;
}

/// That of the module, which may be null, or the first one. Without pages after a report.
Book userBook(const ORVATree* module)
{
    const QStringList paths =
        orvaPrefs->variable(QStringLiteral("UserModulePath")).split(ORVATree::fileListSeparator(), Qt::SkipEmptyParts);
    if (paths.isEmpty()) {
        orvaError("ORVAPrefs") << "There is no user module path.";
        return {};
    }
    Book book{orvaAbsolutePath(paths.first()), QString()};
    for (const QString& path : paths) {
        if (module && orvaIsBelowDirectory(module->getFile(), orvaAbsolutePath(path))) {
            book.definitions = orvaAbsolutePath(path);
        }
    }
    // Not beside the modules, where people keep pages that they wrote.
    book.pages = ORVAUtils::getCommonStelmarAppDataPath() + QStringLiteral("/userhelp") + book.definitions;
    QDir().mkpath(book.pages);
    return book;
}

/// One module by name, or with an empty name all that are shown of the book, with their index pages.
bool writePages(const Book& book, const QString& only)
{
    auto* database = ORVAModuleDatabase::self();
    for (const QString& name : only.isEmpty() ? database->getAllModules(true).keys() : QStringList(only)) {
        const ORVATree* const known = database->findModule(name);
        if (known && book.holds(known)) {
            database->findUpdatedModule(name);
        }
    }

    ORVAHTMLExport exporter;
    QObject::connect(
        &exporter, &ORVAHTMLExport::progress, orvaPrefs,
        qOverload<const QString&, float>(&ORVAPrefs::showSplashMessage));
    const auto& modules = database->getAllModules(only.isEmpty());
    ORVATree* const globalTree = orvaPrefs->globalTree();
    const bool ok = exporter.exportToHTML(
        &modules, globalTree, globalTree, only, QStringLiteral("OrvaneHelpOfflineStyles"), book.pages,
        book.definitions);
    if (!ok) {
        orvaError("ORVAPrefs") << "Error while exporting to HTML";
    }
    return ok;
}

} // namespace

QString ORVAModulePages::write(const QString& moduleName, bool delivered)
{
    ORVATreePtr module;
    if (!moduleName.isEmpty()) {
        module = ORVAModuleDatabase::self()->findModule(moduleName);
        if (!module) {
            orvaError("ORVAPrefs") << "Module \"" << moduleName.toHtmlEscaped() << "\" not found in database";
            return {};
        }
        delivered = orvaIsBelowDirectory(module->getFile(), deliveredDefinitions());
    }

    const Book book = delivered ? deliveredBook() : userBook(module);
    if (book.pages.isEmpty()) {
        return {};
    }
    if (!delivered) {
        // The user's pages link to the other books.
        ORVAReference::update();
    }
    if (module && module->getValue().contains(QLatin1Char('/'))) {
        orvaSemanticError(module) << "no documentation for a name with a \"/\"";
        return {};
    }
    const QString page = book.pages + QLatin1Char('/') +
                         (module ? module->getValue() + QStringLiteral("Frame.html") : QStringLiteral("index.html"));
    // A read-only installation has brought its documentation along.
    if (!QFileInfo(book.pages).isWritable() && QFileInfo::exists(page)) {
        return page;
    }

    // Old networks hold modules that their groups hide, and that the whole book leaves out.
    const bool isHidden = module && !ORVAModuleDatabase::self()->findModuleEntry(moduleName)->isVisibleToUser();
    const bool isCurrent = module && ORVAReference::isCurrent(book.pages, book.definitions);
    if (!isCurrent) {
        // One module's page leads to the index pages, and these to all others.
        const bool ok = writePages(book, QString());
        if (delivered) {
            ORVAReference::writeLanguageAndClasses();
        }
        if (ok) {
            ORVAReference::markCurrent(book.pages, book.definitions);
        }
    }
    if (isCurrent || isHidden) {
        writePages(book, module->getValue());
    }
    return page;
}
