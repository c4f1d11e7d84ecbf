#pragma once

#include "ORVADicomDatasets.h"
#include "ORVADicomScope.h"

class ORVADicomTree;
using ORVADicomTreeList = std::vector<std::unique_ptr<ORVADicomTree>>;

/// A node of the tree in which data sets are arranged: the root, a group such as a study, or the leaf of one data set.
///
/// Each scope but the last makes a level of groups; the last orders the leaves. A node owns its children and has
/// counted references to its data set and its scope.
class ORVADICOM_EXPORT ORVADicomTree
{
public:
    /// A leaf.
    explicit ORVADicomTree(DicomTagList* dataset = nullptr) : _dataset(dataset) {}
    /// A root. The tree does not depend on the order of the data sets, unless the scope is null.
    ORVADicomTree(const ORVADicomDatasets* datasets, ORVADicomScope* scope);

    /// A group shares that of its first leaf; the root has none.
    DicomTagList* dataset() const { return _dataset; }
    /// That of the level to which the node belongs; the root has none.
    ORVADicomScope* scope() const { return _scope; }
    void setScope(ORVADicomScope* scope) { _scope = scope; }
    /// Null without a data set.
    QString filename() const;

    /// A group that has lost all its children is still none.
    bool isLeaf() const { return _isLeaf; }
    /// A leaf, and not the root of an empty tree.
    bool isDataset() const { return _isLeaf && _dataset; }
    const ORVADicomTreeList& children() const { return _children; }
    /// Those of all leaves from here down.
    std::vector<DicomTagList*> leafDatasets() const;

    void addChild(std::unique_ptr<ORVADicomTree> child);
    /// Null when it is no child.
    std::unique_ptr<ORVADicomTree> takeChild(const ORVADicomTree* child);
    void removeChild(const ORVADicomTree* child) { takeChild(child); }

    /// Makes the levels of the scope out of children that are leaves.
    void sortAndSplitWithScope(ORVADicomScope* scope);
    /// 0 for nodes that belong to one group of the first one's scope.
    static int compareItems(const ORVADicomTree* one, const ORVADicomTree* other);

    /// With its TIFF companion. Failures are reported.
    bool deleteDatasetOnDisk();
    /// The nodes below are removed even where their files stay.
    bool deleteDatasetsRecursively();
    bool deletedOnDisk() const { return _deletedOnDisk; }

    void print() const;

private:
    void sortLeaves(const std::vector<int>& keys);
    void splitIntoGroups(const std::vector<int>& keys);

    ORVASmartPtr<DicomTagList> _dataset;
    ORVADicomTreeList _children;
    ORVASmartPtr<ORVADicomScope> _scope;
    bool _isLeaf = true;
    bool _deletedOnDisk = false;
};
