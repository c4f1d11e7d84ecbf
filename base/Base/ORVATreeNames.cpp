#include "ORVAMessage.h"
#include "ORVATree.h"

#include <unordered_set>

// The interned tag names.

namespace {

struct TextHash {
    size_t operator()(const QString& text) const { return qHash(text, 0); }
};

// Its elements never move, so their addresses stand for the names.
using Names = std::unordered_set<QString, TextHash>;

constexpr size_t expectedNames = 8000;

std::unique_ptr<Names> names;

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
    if (!names) {
        names = std::make_unique<Names>(expectedNames);
    }
    return &*names->insert(text).first;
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
    if (!names) {
        return &text;
    }
    const auto found = names->find(text);
    return found == names->end() ? &text : &*found;
}

QStringList ORVATree::allTagNames()
{
    QStringList result;
    if (names) {
        result.reserve(static_cast<int>(names->size()));
        std::copy(names->begin(), names->end(), std::back_inserter(result));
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
    names.reset();
}
