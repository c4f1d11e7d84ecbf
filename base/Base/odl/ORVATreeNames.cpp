// The table of tag names that all trees share.

#include "ORVAMessage.h"
#include "ORVATree.h"

#include <memory>
#include <unordered_set>

// The interned tag names.

namespace {

struct TextHash
{
    size_t operator()(const QString& text) const { return qHash(text, 0); }
};

// Its elements never move, so their addresses stand for the names.
using Names = std::unordered_set<QString, TextHash>;

constexpr size_t expectedNames = 8000;

std::unique_ptr<Names> internedNames;

const QString& emptyName()
{
    static const QString empty = QStringLiteral("");
    return empty;
}

} // namespace

const QString* ORVATree::constString(const QString& text)
{
    if (text.isEmpty()) {
        return &emptyName();
    }
    if (!internedNames) {
        internedNames = std::make_unique<Names>(expectedNames);
    }
    return &*internedNames->insert(text).first;
}

const QString* ORVATree::constString(const char* latin1Text)
{
    return constString(QString::fromLatin1(latin1Text));
}

const QString* ORVATree::constStringLookup(const QString& text)
{
    if (text.isEmpty()) {
        return &emptyName();
    }
    if (!internedNames) {
        return &text;
    }
    const auto found = internedNames->find(text);
    return found == internedNames->end() ? &text : &*found;
}

QStringList ORVATree::allTagNames()
{
    QStringList result;
    if (internedNames) {
        result.reserve(static_cast<int>(internedNames->size()));
        std::copy(internedNames->begin(), internedNames->end(), std::back_inserter(result));
        result.sort();
    }
    return result;
}

void ORVATree::printConstStrings()
{
    const QStringList all = allTagNames();
    orvaInfo() << "constStrings: (" << all.size() << ")<br>" << all.join(QLatin1String("<br>"));
}

void ORVATree::cleanup()
{
    internedNames.reset();
}
