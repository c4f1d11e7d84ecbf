// How the modules of a tree are sorted into genres.

#include "ORVAMessage.h"
#include "ORVATree.h"

// The hierarchy of the module genres.

namespace {

constexpr int largeGroup = 20;
/// Behind the two-letter prefix that the scene-graph nodes share.
constexpr int distinctiveLetter = 2;

const QString genreTag = QStringLiteral("Genre");

ORVATree* findOrAddGenre(ORVATree* genres, const QString& name)
{
    ORVATree* const found = genres->findDown(genreTag, name, ORVATree::MatchNameAndValue);
    return found ? found : genres->addTree(genreTag, name);
}

ORVATreeMap genreMap(ORVATree* genres)
{
    ORVATreeMap map;
    genres->fillMap(map, {genreTag}, true, false);
    return map;
}

/// "+Name" adds to the known genre of that name, any other genre goes to the top.
void addUserGenres(ORVATree* genres, const ORVATreeMap& known, const ORVATree* userGenres)
{
    const ORVATreePtr copy = userGenres->treeCopy();
    ORVATreeVector added;
    copy->findAllLocal(added, genreTag);
    for (ORVATree* genre : added) {
        const QString& name = genre->getValue();
        if (!name.startsWith(QLatin1Char('+'))) {
            const ORVATreePtr holder = new ORVATree(QStringLiteral("tmp"));
            holder->insert(genre);
            genres->mergeTreeWithTagName(holder, genreTag);
        } else if (ORVATree* extended = known.value(name.mid(1))) {
            extended->mergeTreeWithTagName(genre, genreTag);
        } else {
            orvaSemanticWarning(genre) << "can't find global genre: " << name.mid(1).toHtmlEscaped();
        }
    }
}

/// True when the module found a place.
bool insertIntoGenres(ORVATree* module, const ORVATreeMap& genres, const ORVATree* globalGenres)
{
    const ORVATree* const genre = module->findLocal(QStringLiteral("genre"));
    if (!genre) {
        return false;
    }
    bool inserted = false;
    for (const QString& name : genre->getValue().split(ORVATree::listSeparator(), Qt::SkipEmptyParts)) {
        if (ORVATree* found = genres.value(name)) {
            found->insert(module);
            inserted = true;
        } else {
            orvaSemanticWarning(genre) << "You used an invalid genre " << name.toHtmlEscaped();
            orvaSemanticWarning(globalGenres) << "Have a look into this file for existing genres";
        }
    }
    return inserted;
}

QString groupLetter(const ORVATree* module)
{
    return module->getValue().mid(distinctiveLetter, 1);
}

/// Puts the modules into groups named like "A-C", which end where the letter changes.
void groupAlphabetically(ORVATree* genre)
{
    const ORVATreePtr modules = new ORVATree(QStringLiteral("Root"));
    for (ORVATree* child : genre->children()) {
        if (child->isModule()) {
            modules->insert(child);
        }
    }
    const ORVATreePtr title = genre->findLocalNoCase(QStringLiteral("title"));
    genre->clearChildren();
    if (title) {
        genre->insert(title);
    }
    modules->sortChildren(false);

    ORVATree* group = genre->addTree(genreTag);
    QString first;
    QString last;
    for (ORVATree* module : modules->children()) {
        const QString letter = groupLetter(module);
        if (group->count() > largeGroup && letter != last) {
            group = genre->addTree(genreTag);
        }
        if (group->count() == 0) {
            first = letter;
        }
        last = letter;
        group->insert(module);
        group->setValue(first + QLatin1Char('-') + last);
    }
}

} // namespace

ORVATree* ORVATree::createGenreHierarchy(const ORVATreeMap& modules) const
{
    const ORVATree* const globalGenres = findLocalNoCase(QStringLiteral("GlobalGenres"));
    if (!globalGenres) {
        orvaError("ORVATree") << "Could not find GlobalGenres tag in global database";
        return new ORVATree(QStringLiteral("Empty"));
    }
    ORVATree* const result = globalGenres->treeCopy();
    ORVATree* const others = findOrAddGenre(result, QStringLiteral("Other"));
    ORVATree* const libraries = findOrAddGenre(result, QStringLiteral("Dlls"));
    ORVATree* const sceneNodes =
        result->findDown(genreTag, QStringLiteral("InventorNodesAutomatic"), MatchNameAndValue);

    ORVATreeVector userGenres;
    findAllLocal(userGenres, QStringLiteral("UserGenres"));
    const ORVATreeMap ownGenres = genreMap(result);
    for (const ORVATree* genres : userGenres) {
        addUserGenres(result, ownGenres, genres);
    }

    const ORVATreeMap allGenres = genreMap(result);
    ORVATreeMap libraryGenres;
    for (ORVATree* module : modules) {
        if (const ORVATree* library = module->findLocal(QStringLiteral("DLL"))) {
            ORVATree*& genre = libraryGenres[library->getValue()];
            if (!genre) {
                genre = libraries->addTree(genreTag, library->getValue());
            }
            genre->insert(module);
        }
        if (!insertIntoGenres(module, allGenres, globalGenres)) {
            others->insert(module);
        }
    }
    libraries->sortChildren(false);
    if (sceneNodes) {
        groupAlphabetically(sceneNodes);
    }
    return result;
}
