#pragma once

#include <QHash>
#include <QList>
#include <QRect>
#include <QSet>

#include <vector>

class ORVAModule;
class ORVANetwork;

/// What lies where in a network, so that a mouse move never has to visit all modules.
///
/// A snapshot that one view owns. It notices by itself that modules came or went. Of anything else that is not changed
/// through it, it has to be told with invalidate(). Areas and points are in world units.
class ORVANetworkIndex
{
public:
    struct Item
    {
        ORVAModule* module;
        QRect frame;
        /// Where the module's box and the connections into it draw.
        QRect box;
        QRect connections;
        /// Items of a lower layer lie beneath.
        int layer;
    };

    /// Call it before anything else; it costs nothing while the snapshot holds.
    void update(const ORVANetwork& network);
    bool isCurrent(const ORVANetwork& network) const;
    void invalidate() { _valid = false; }

    /// The items that may draw there, the lowest first.
    std::vector<const Item*> itemsIn(const QRect& area) const;
    /// The topmost one whose frame has the point, or null.
    ORVAModule* moduleAt(const QPoint& point) const;
    bool contains(const ORVAModule* module) const { return _places.contains(module); }
    /// The union of all frames; null without modules.
    QRect frames() const { return _nodes[root].frames; }

    /// Null when none or several are selected.
    ORVAModule* singleSelectedModule() const;
    /// Returns the area that looks different then.
    QRect setSelected(ORVAModule* module, bool flag);
    void translateSelection(const QPoint& delta);
    /// The selected items and those with a connection from one, the lowest first.
    const std::vector<Item*>& movingItems();

private:
    /// Node n encloses the nodes 2n and 2n + 1; those of the last half stand for one item each.
    struct Node
    {
        QRect area;
        QRect frames;
    };
    static constexpr size_t root = 1;

    size_t leafCount() const { return _nodes.size() / 2; }
    /// Brings neighbours together among the items below one node.
    void arrange(size_t first, size_t count);
    void refit(size_t node);
    void collect(size_t node, const QRect& area, std::vector<const Item*>& found) const;

    bool _valid = false;
    /// Shares its data with the network's list until that changes.
    QList<ORVAModule*> _modules;
    std::vector<Item> _items;
    std::vector<Node> _nodes{2};
    /// Indices into _items.
    QHash<const ORVAModule*, size_t> _places;
    QSet<ORVAModule*> _selected;
    /// Empty until it is asked for.
    std::vector<Item*> _moving;
};
