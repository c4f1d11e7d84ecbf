#include "ORVADicomTree.h"

#include "ORVADicomFiles.h"

#include <QtEndian>

#include <algorithm>
#include <cstring>
#include <map>

namespace {

/// Relative; real numbers that are as close as this fall into one group.
constexpr double groupTolerance = 0.0001;

void appendSortable(std::string& bytes, double number)
{
    constexpr quint64 sign = quint64(1) << 63;
    quint64 bits = 0;
    if (number != 0) {
        std::memcpy(&bits, &number, sizeof bits);
    }
    bits = qToBigEndian(bits & sign ? ~bits : bits | sign);
    bytes.append(reinterpret_cast<const char*>(&bits), sizeof bits);
}

/// Bytes that order like the exact values of the tags. Unlike a comparison with a tolerance, or of numbers with texts,
/// they give a true ordering whatever the files hold.
void makeSortKey(std::string& bytes, const DicomTagList& dataset, const std::vector<int>& keys)
{
    enum Mark : char { End, Number, Text };
    bytes.clear();
    for (const int key : keys) {
        const DicomTag* const tag = dataset.byKey(key);
        if (tag && tag->isNumeric()) {
            bytes += Number;
            for (int i = 0, count = tag->getNumValues(); i < count; ++i) {
                bytes += Number;
                appendSortable(bytes, tag->getDouble(i));
            }
        } else if (tag) {
            bytes += Text;
            if (tag->getData()) {
                bytes.append(reinterpret_cast<const char*>(tag->getData()), size_t(tag->getSize()));
            }
        }
        bytes += End;
    }
}

} // namespace

ORVADicomTree::ORVADicomTree(const ORVADicomDatasets* datasets, ORVADicomScope* scope)
{
    for (DicomTagList* dataset : *datasets) {
        addChild(std::make_unique<ORVADicomTree>(dataset));
    }
    sortAndSplitWithScope(scope);
}

QString ORVADicomTree::filename() const
{
    return _dataset ? ORVADicomFiles::pathOf(*_dataset) : QString();
}

std::vector<DicomTagList*> ORVADicomTree::leafDatasets() const
{
    if (isDataset()) {
        return {_dataset};
    }
    std::vector<DicomTagList*> all;
    for (const auto& child : _children) {
        const std::vector<DicomTagList*> below = child->leafDatasets();
        all.insert(all.end(), below.begin(), below.end());
    }
    return all;
}

void ORVADicomTree::addChild(std::unique_ptr<ORVADicomTree> child)
{
    _isLeaf = false;
    _children.push_back(std::move(child));
}

std::unique_ptr<ORVADicomTree> ORVADicomTree::takeChild(const ORVADicomTree* child)
{
    const auto found =
        std::find_if(_children.begin(), _children.end(), [child](const auto& one) { return one.get() == child; });
    if (found == _children.end()) {
        return nullptr;
    }
    std::unique_ptr<ORVADicomTree> taken = std::move(*found);
    _children.erase(found);
    return taken;
}

int ORVADicomTree::compareItems(const ORVADicomTree* one, const ORVADicomTree* other)
{
    return one->_dataset->compare(other->_dataset, one->_scope->getSortKeyList(), groupTolerance);
}

void ORVADicomTree::sortAndSplitWithScope(ORVADicomScope* scope)
{
    if (!scope || _children.empty()) {
        return;
    }
    if (scope->childScope()) {
        splitIntoGroups(scope->getSortKeyList());
    } else {
        sortLeaves(scope->getSortKeyList());
    }
    for (const auto& child : _children) {
        child->setScope(scope);
        child->sortAndSplitWithScope(scope->childScope());
    }
    if (_dataset) {
        _dataset = _children.front()->_dataset;
    }
}

void ORVADicomTree::sortLeaves(const std::vector<int>& keys)
{
    std::vector<std::pair<std::string, std::unique_ptr<ORVADicomTree>>> leaves;
    leaves.reserve(_children.size());
    std::string sortKey;
    for (auto& child : _children) {
        makeSortKey(sortKey, *child->_dataset, keys);
        sortKey += child->_dataset->getFilename();
        leaves.emplace_back(sortKey, std::move(child));
    }
    std::stable_sort(
        leaves.begin(), leaves.end(), [](const auto& one, const auto& other) { return one.first < other.first; });
    std::transform(leaves.begin(), leaves.end(), _children.begin(), [](auto& leaf) { return std::move(leaf.second); });
}

void ORVADicomTree::splitIntoGroups(const std::vector<int>& keys)
{
    std::map<std::string, ORVADicomTreeList> equals;
    std::string sortKey;
    for (auto& child : _children) {
        makeSortKey(sortKey, *child->_dataset, keys);
        equals[sortKey].push_back(std::move(child));
    }
    _children.clear();
    const DicomTagList* neighbour = nullptr;
    for (auto& [key, leaves] : equals) {
        DicomTagList* const first = leaves.front()->_dataset;
        if (!neighbour || neighbour->compare(first, keys, groupTolerance) != 0) {
            addChild(std::make_unique<ORVADicomTree>(first));
        }
        neighbour = first;
        for (auto& leaf : leaves) {
            _children.back()->addChild(std::move(leaf));
        }
    }
}

bool ORVADicomTree::deleteDatasetOnDisk()
{
    if (filename().isEmpty() || !ORVADicomFiles::isUnchanged(*_dataset) || !ORVADicomFiles::remove(filename())) {
        return false;
    }
    _deletedOnDisk = true;
    return true;
}

bool ORVADicomTree::deleteDatasetsRecursively()
{
    if (_isLeaf) {
        return deleteDatasetOnDisk();
    }
    bool areAllDeleted = true;
    for (const auto& child : _children) {
        areAllDeleted = child->deleteDatasetsRecursively() && areAllDeleted;
    }
    _children.clear();
    return areAllDeleted;
}

void ORVADicomTree::print() const
{
    const auto printLine = [](const ORVADicomScope& scope, const auto& textOf) {
        QString line(2 * scope.scopeLevel(), QLatin1Char(' '));
        for (const ORVADicomScopeEntry& entry : scope.entries()) {
            line += textOf(entry) + QLatin1Char(' ');
        }
        qDebug("%s", qUtf8Printable(line));
    };
    if (_dataset && _scope) {
        printLine(*_scope, [this](const auto& entry) { return entry.getDisplayValue(_dataset, {}, {}, {}); });
    }
    if (!_children.empty() && _children.front()->_scope) {
        printLine(*_children.front()->_scope, [](const auto& entry) { return entry.getDisplayName(); });
    }
    for (const auto& child : _children) {
        child->print();
    }
}
