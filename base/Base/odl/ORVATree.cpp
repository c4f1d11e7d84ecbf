/*
 * Builds, searches, compares, copies and merges trees of named values. Parents hold counted
 * references to their children: append, replace and the merges add them, while remove, replace and
 * clearChildren release them, and the last unref deletes a node along with its hold on its own
 * children. Names are interned, so exact name searches compare pointers. A value may still lie
 * packed in the source that nodes share, which is why the code reads it through getValue and takes
 * care when value or source changes.
 */
#include "ORVATree.h"

#include "ORVABasics.h"
#include "ORVAMessage.h"
#include "ORVATreeCompare.h"
#include "ORVATreePool.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

namespace {

bool keepZombies = false;

// Far below 0, so that a kept node is still recognised by its negative count after some stray ref
// calls.
constexpr int zombieReferences = -1000;

bool equalNoCase(const QString& a, const QString& b)
{
    return a.size() == b.size() && a.compare(b, Qt::CaseInsensitive) == 0;
}

// Unicode white space too, as texts typed in an editor may hold a no-break space.
QRegularExpression separatorExpression(const char* pattern)
{
    QRegularExpression expression(QString::fromLatin1(pattern), QRegularExpression::UseUnicodePropertiesOption);
    expression.optimize();
    return expression;
}

} // namespace

// Nodes without a file share one source, while each call with a file name makes a source of its
// own. The last parameter has no effect.
ORVATree::ORVATree(const QString& name, const QString& value, const QString& file, int line, bool)
    : ORVATree(constString(name), value, file.isEmpty() ? noSource() : SourcePtr(new Source(file)), line)
{
}

ORVATree::~ORVATree()
{
    clearChildren();
}

void* ORVATree::operator new(size_t size)
{
    // Larger derived classes go to the general heap. operator delete must draw the same line; the
    // virtual destructor makes it receive the size of the actual class.
    return size <= ORVATreePool::pieceSize ? ORVATreePool::allocate() : ::operator new(size);
}

void ORVATree::operator delete(void* node, size_t size)
{
    if (size <= ORVATreePool::pieceSize) {
        ORVATreePool::release(node);
    } else {
        ::operator delete(node);
    }
}

void ORVATree::setValue(const QString& value)
{
    _value = value;
    // Otherwise getValue would go back to the packed value and not use the new one.
    _packedValue = 0;
}

void ORVATree::setValue(const QString& value, const QString&)
{
    // The qualified call bypasses an override of the one-argument setValue in a derived class.
    ORVATree::setValue(value);
}

const QString& ORVATree::getUnresolvedValue() const
{
    static const QString none;
    return none;
}

void ORVATree::setName(const QString& name)
{
    _name = constString(name);
}

void ORVATree::setFile(const QString& file)
{
    if (file != _source->file) {
        // The packed value lies in the old source, so it must be unpacked before that is let go.
        // Only this node gets the new source; others that shared the old one keep their file.
        getValue();
        _source = file.isEmpty() ? noSource() : SourcePtr(new Source(file));
    }
}

const ORVATree::SourcePtr& ORVATree::noSource()
{
    // The static pointer holds a reference of its own, so this source outlives the nodes that use
    // it.
    static const SourcePtr none(new Source(QString()));
    return none;
}

const QStringList& ORVATree::moduleNames()
{
    static const QStringList names{
        QStringLiteral("KXModule"), QStringLiteral("InventorModule"), QStringLiteral("MacroModule")};
    return names;
}

bool ORVATree::isModule() const
{
    return moduleNames().contains(getName());
}

QString ORVATree::getModuleDistrib() const
{
    for (const char* distribution : {"std", "stelmar"}) {
        if (getFile().contains(QLatin1String("OrvaModules/") + QLatin1String(distribution), Qt::CaseInsensitive)) {
            return QString::fromLatin1(distribution);
        }
    }
    return QStringLiteral("none");
}

void ORVATree::unref()
{
    // A node that was never referenced goes from 0 to -1 here, which is reported and does not
    // delete it. After the deletion below, no member may be touched.
    --_references;
    if (_references == 0) {
        if (!keepZombies) {
            setFlag(Deleted, true);
            delete this;
            return;
        }
        _references = zombieReferences;
    }
    if (_references < 0) {
        reportZombie("deleted ORVATree unrefed!");
    }
}

void ORVATree::setKeepZombies(bool on)
{
    keepZombies = on;
}

void ORVATree::reportZombie(const char* message) const
{
    orvaError("ORVATree") << message;
}

int ORVATree::deepCount() const
{
    // The node itself is not counted, and one that hangs below several parents counts once for
    // each. Two children, the first with three leaves, give 2 + 3 = 5.
    int result = count();
    for (const ORVATree* child : children()) {
        result += child->deepCount();
    }
    return result;
}

void ORVATree::append(ORVATree* child)
{
    child->ref();
    _children.append(child);
}

bool ORVATree::insert(ORVATree* child, ORVATree* referenceNode)
{
    append(child);
    // Fetched after append, which may move the array. The search runs backwards from the new last
    // element: with A B C and X to go before B, the array is A B C X, and the rotation makes it A
    // X B C.
    ORVATree** const begin = _children.mutableBegin();
    ORVATree** const added = _children.mutableEnd() - 1;
    for (ORVATree** at = added; referenceNode && at != begin; --at) {
        if (at[-1] == referenceNode) {
            std::rotate(at - 1, added, added + 1);
            break;
        }
    }
    return true;
}

ORVATree* ORVATree::addTree(const QString& name, const QString& value)
{
    auto* child = new ORVATree(constString(name), value, noSource(), 0);
    append(child);
    return child;
}

bool ORVATree::remove(ORVATree* child)
{
    // Removes the first occurrence only. The unref may delete the child, so a caller who still
    // needs it must hold a reference.
    const auto found = std::find(_children.begin(), _children.end(), child);
    if (found == _children.end()) {
        return false;
    }
    _children.removeAt(static_cast<size_t>(found - _children.begin()));
    child->unref();
    return true;
}

bool ORVATree::replace(ORVATree* oldChild, ORVATree* newChild)
{
    ORVATree** const found = std::find(_children.mutableBegin(), _children.mutableEnd(), oldChild);
    if (found == _children.end()) {
        return false;
    }
    *found = newChild;
    // The new child is referenced before the old one is released, as it may be the same node or
    // live only below the old one.
    newChild->ref();
    oldChild->unref();
    return true;
}

void ORVATree::clearChildren()
{
    // The list is emptied before the first unref, so code that runs while a child is destroyed
    // finds no half-released children here.
    ORVATreeChildren released;
    released.swap(_children);
    for (ORVATree* child : released) {
        child->unref();
    }
}

bool ORVATree::getCopyOfChildren(ORVATreeVector& result) const
{
    if (!getChildren()) {
        return false;
    }
    // Replaces what the vector held and adds no references, so the nodes must be kept alive by the
    // tree or the caller. When the result is false, the vector is unchanged.
    result.assign(_children.begin(), _children.end());
    return true;
}

bool ORVATree::getSortedChildren(ORVATreeVector& result, bool modulesLast) const
{
    if (!getCopyOfChildren(result)) {
        return false;
    }
    std::stable_sort(result.begin(), result.end(), ORVATreeCompare(modulesLast));
    return true;
}

void ORVATree::sortChildren(bool modulesLast)
{
    std::stable_sort(_children.mutableBegin(), _children.mutableEnd(), ORVATreeCompare(modulesLast));
}

ORVATree* ORVATree::findParentOfTree(const ORVATree* node) const
{
    // Direct children are checked before any subtree. For a node with several parents the first
    // one found this way is returned; the root of the search has no parent here and gives null.
    if (std::find(_children.begin(), _children.end(), node) != _children.end()) {
        return const_cast<ORVATree*>(this);
    }
    for (const ORVATree* child : _children) {
        if (ORVATree* parent = child->findParentOfTree(node)) {
            return parent;
        }
    }
    return nullptr;
}

ORVATree* ORVATree::constFindLocal(const QString* constName) const
{
    for (ORVATree* child : children()) {
        // Compares addresses, so a name that merely has equal text but was not interned finds
        // nothing.
        if (child->_name == constName) {
            return child;
        }
    }
    return nullptr;
}

ORVATree* ORVATree::findLocal(const QString& name) const
{
    // All names are interned, so a name that is not cannot be found.
    return _children.empty() ? nullptr : constFindLocal(constStringLookup(name));
}

ORVATree* ORVATree::findLocalNoCase(const QString& name) const
{
    for (ORVATree* child : children()) {
        if (equalNoCase(child->getName(), name)) {
            return child;
        }
    }
    return nullptr;
}

ORVATree* ORVATree::findLocal(const QString& name, const QString& value, int mode, bool, bool caseSensitive) const
{
    if (mode == MatchName) {
        // Letter case can be ignored in this mode only; the value searches below do not look at
        // caseSensitive.
        return caseSensitive ? findLocal(name) : findLocalNoCase(name);
    }
    if (mode != MatchValue && mode != MatchNameAndValue) {
        return nullptr;
    }
    // A null name here means that any name will do, as MatchValue wants.
    const QString* constName = mode == MatchNameAndValue ? constStringLookup(name) : nullptr;
    for (ORVATree* child : _children) {
        if ((!constName || child->_name == constName) && child->getValue() == value) {
            return child;
        }
    }
    return nullptr;
}

ORVATree*
ORVATree::findDown(const QString& name, const QString& value, int mode, bool onlyStatic, bool caseSensitive) const
{
    // All direct children come before any deeper node, but then the first child's whole subtree
    // precedes the second's. A match far down in the first thus wins over a grandchild in the
    // second. The node itself is not tested.
    if (ORVATree* found = findLocal(name, value, mode, onlyStatic, caseSensitive)) {
        return found;
    }
    for (const ORVATree* child : children()) {
        if (ORVATree* found = child->findDown(name, value, mode, onlyStatic, caseSensitive)) {
            return found;
        }
    }
    return nullptr;
}

void ORVATree::findAllLocal(
    ORVATreeVector& result, const QString& name, const QString& value, int mode, bool, bool) const
{
    if (mode < MatchName || mode > MatchNameAndValue) {
        return;
    }
    for (ORVATree* child : children()) {
        if (equalNoCase(child->getName(), name) && (mode != MatchNameAndValue || child->getValue() == value)) {
            result.push_back(child);
        }
    }
}

void ORVATree::findAllDown(
    ORVATreeVector& result, const QString& name, const QString& value, int mode, bool onlyStatic,
    bool caseSensitive) const
{
    // Puts the matches among the direct children first, then those of each subtree in turn. A
    // shared node is entered once for each path that leads to it.
    findAllLocal(result, name, value, mode, onlyStatic, caseSensitive);
    for (const ORVATree* child : children()) {
        child->findAllDown(result, name, value, mode, onlyStatic, caseSensitive);
    }
}

void ORVATree::fillMap(ORVATreeMap& map, const QStringList& tagNames, bool recurseIntoMatches, bool skipLeaves)
{
    // Tested before the name, so with skipLeaves a childless node is left out even when its tag
    // matches.
    if (skipLeaves && count() == 0) {
        return;
    }
    const bool matches = tagNames.contains(getName());
    if (matches) {
        if (const ORVATree* previous = map.value(getValue())) {
            orvaSemanticWarning(this) << "Tag redefined";
            orvaSemanticWarning(previous) << "Previous occurence";
        }
        map.insert(getValue(), this);
    }
    // Without recurseIntoMatches the search stops at a match, and matches nested in it are not
    // entered.
    if (recurseIntoMatches || !matches) {
        for (ORVATree* child : children()) {
            child->fillMap(map, tagNames, recurseIntoMatches, skipLeaves);
        }
    }
}

bool ORVATree::boolValue() const
{
    return orvaValueIsTrue(getValue());
}

int ORVATree::intValue(bool* ok) const
{
    return getValue().toInt(ok);
}

unsigned long ORVATree::ulongValue(bool* ok) const
{
    return getValue().toULong(ok);
}

float ORVATree::floatValue(bool* ok) const
{
    return getValue().toFloat(ok);
}

double ORVATree::doubleValue(bool* ok) const
{
    return getValue().toDouble(ok);
}

int ORVATree::scaledIntValue(float scaleFactor, bool* ok) const
{
    const int value = intValue(ok);
    // Halves are rounded up: 3 scaled by 0.5 gives floor(1.5 + 0.5) = 2, and -3 gives -1.
    const float scaled = std::floor(static_cast<float>(value) * scaleFactor + 0.5f);
    // Clamped as double, which holds both limits exactly, while float cannot hold INT32_MAX. 1
    // scaled by 0.25 arrives here as 0 and is raised to 1 below.
    const int result = qRound(std::clamp(static_cast<double>(scaled), double(INT32_MIN), double(INT32_MAX)));
    return value != 0 && result == 0 ? 1 : result;
}

QRect ORVATree::rectValue() const
{
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    // sscanf stops at the first thing that is no number and leaves the rest at 0. "10 20 x" gives
    // 10, 20, 0, 0; a comma after the first number ends the reading too.
    std::sscanf(getValue().toLatin1().constData(), "%d %d %d %d", &x, &y, &width, &height);
    return QRect(x, y, width, height);
}

QSize ORVATree::sizeValue() const
{
    int width = 0;
    int height = 0;
    std::sscanf(getValue().toLatin1().constData(), "%d %d", &width, &height);
    return QSize(width, height);
}

QKeySequence ORVATree::getKeySequence() const
{
    return QKeySequence::fromString(getValue());
}

QString ORVATree::getValueResolveEscapes() const
{
    // Works on a copy, so the node's value keeps its escapes.
    QString result = getValue();
    result.replace(QLatin1String("\\n"), QLatin1String("\n"));
    result.replace(QLatin1String("\\t"), QLatin1String("\t"));
    result.replace(QLatin1String("\\f"), QLatin1String("\f"));
    return result;
}

const QRegularExpression& ORVATree::listSeparator()
{
    // A run of white space and commas is one separator: "a, b,,c" splits into three items.
    static const QRegularExpression expression = separatorExpression("[\\s,]+");
    return expression;
}

const QRegularExpression& ORVATree::commaListSeparator()
{
    // White space inside an item survives: "A B , C" splits into "A B" and "C". Commas in a row
    // count as one, but "a, ,b" has two separators with an empty item between them.
    static const QRegularExpression expression = separatorExpression("\\s*,+\\s*");
    return expression;
}

bool ORVATree::compareTree(const ORVATree* other, bool report) const
{
    if (!other) {
        return false;
    }
    // Below a differing pair the comparison does not go on. Children are paired by position, so
    // the same children in another order count as different.
    if (getName() != other->getName() || getValue() != other->getValue()) {
        if (report) {
            orvaSemanticError(this) << "different name/value";
            orvaSemanticError(other) << "different name/value";
        }
        return false;
    }
    bool equal = true;
    const ORVATreeChildren& mine = _children;
    const ORVATreeChildren& others = other->_children;
    for (size_t i = 0; i < std::min(mine.size(), others.size()); ++i) {
        // The recursive call stands first so that it runs even after a difference; the other way
        // round, && would skip the remaining children and their reports.
        equal = mine[i]->compareTree(others[i], report) && equal;
    }
    if (mine.size() == others.size()) {
        return equal;
    }
    if (report) {
        orvaSemanticError(this) << "different number of children";
    }
    return false;
}

ORVATree* ORVATree::treeCopy() const
{
    auto* copy = new ORVATree(_name, _value, _source, _line);
    // The offset stays valid because the copy shares the source, so values need not be unpacked
    // for copying. User data and flags are not taken over.
    copy->_packedValue = _packedValue;
    for (const ORVATree* child : children()) {
        copy->append(child->treeCopy());
    }
    return copy;
}

void ORVATree::mergeTree(const ORVATree* other)
{
    // Stops the merge at a node that both trees already share, as happens after an earlier merge.
    // Without it the list could grow while it is being looped over.
    if (other == this) {
        return;
    }
    for (ORVATree* child : other->children()) {
        // With x=1 holding a here, and x=1 holding b and y=2 in the other tree, x=1 ends up with a
        // and b, and y=2 gets this node as a further parent. Later changes to y=2 show in both
        // trees.
        if (ORVATree* mine = findLocal(child->getName(), child->getValue(), MatchNameAndValue)) {
            mine->mergeTree(child);
        } else {
            append(child);
        }
    }
}

void ORVATree::mergeTreeWithTagName(const ORVATree* other, const QString& tagName)
{
    if (other == this) {
        return;
    }
    for (ORVATree* child : other->children()) {
        // Children with other tags are not looked up, so they are appended even when an equal one
        // exists here. The same tag applies on all deeper levels.
        ORVATree* mine =
            child->getName() == tagName ? findLocal(tagName, child->getValue(), MatchNameAndValue) : nullptr;
        if (mine) {
            mine->mergeTreeWithTagName(child, tagName);
        } else {
            append(child);
        }
    }
}
