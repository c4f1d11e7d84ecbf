#include "ORVANetworkIndex.h"

#include "ORVAModuleVisualImpl.h"
#include "ORVANetwork.h"

#include <algorithm>

namespace {

ORVAModuleVisualImpl* visualOf(ORVAModule* module)
{
    return static_cast<ORVAModuleVisualImpl*>(module->visual());
}

ORVANetworkIndex::Item itemOf(ORVAModule* module, int layer)
{
    const ORVAModuleVisualImpl* const visual = visualOf(module);
    return {module, module->frame(), visual->boxArea(), visual->connectionsArea(), layer};
}

bool liesBeneath(const ORVANetworkIndex::Item* item, const ORVANetworkIndex::Item* other)
{
    return item->layer < other->layer;
}

} // namespace

bool ORVANetworkIndex::isCurrent(const ORVANetwork& network) const
{
    return _valid && network.modules().isSharedWith(_modules);
}

void ORVANetworkIndex::update(const ORVANetwork& network)
{
    if (isCurrent(network)) {
        return;
    }
    _valid = true;
    _modules = network.modules();
    _items.clear();
    for (auto module = _modules.crbegin(); module != _modules.crend(); ++module) {
        _items.push_back(itemOf(*module, int(_items.size())));
    }
    size_t leaves = 1;
    while (leaves < _items.size()) {
        leaves *= 2;
    }
    arrange(0, leaves);
    _nodes.assign(2 * leaves, {});
    for (size_t node = leaves + _items.size() - 1; node >= root; --node) {
        refit(node);
    }

    _places.clear();
    _places.reserve(int(_items.size()));
    _selected.clear();
    _moving.clear();
    for (size_t place = 0; place < _items.size(); ++place) {
        _places.insert(_items[place].module, place);
        if (_items[place].module->isSelected()) {
            _selected.insert(_items[place].module);
        }
    }
}

void ORVANetworkIndex::arrange(size_t first, size_t count)
{
    if (count < 2 || first >= _items.size()) {
        return;
    }
    const auto at = [this](size_t place) { return _items.begin() + std::ptrdiff_t(std::min(place, _items.size())); };
    QRect all;
    std::for_each(at(first), at(first + count), [&all](const Item& item) { all |= item.frame; });
    const bool wide = all.width() > all.height();
    std::nth_element(at(first), at(first + count / 2), at(first + count), [wide](const Item& a, const Item& b) {
        return wide ? a.frame.left() < b.frame.left() : a.frame.top() < b.frame.top();
    });
    arrange(first, count / 2);
    arrange(first + count / 2, count / 2);
}

void ORVANetworkIndex::refit(size_t node)
{
    if (node >= leafCount()) {
        const Item& item = _items[node - leafCount()];
        _nodes[node] = {item.box | item.connections, item.frame};
    } else {
        const Node& first = _nodes[2 * node];
        const Node& second = _nodes[2 * node + 1];
        _nodes[node] = {first.area | second.area, first.frames | second.frames};
    }
}

// --- questions -------------------------------------------------------------------------------------------------------

void ORVANetworkIndex::collect(size_t node, const QRect& area, std::vector<const Item*>& found) const
{
    if (!_nodes[node].area.intersects(area)) {
        return;
    }
    if (node >= leafCount()) {
        found.push_back(&_items[node - leafCount()]);
    } else {
        collect(2 * node, area, found);
        collect(2 * node + 1, area, found);
    }
}

std::vector<const ORVANetworkIndex::Item*> ORVANetworkIndex::itemsIn(const QRect& area) const
{
    std::vector<const Item*> found;
    collect(root, area, found);
    std::sort(found.begin(), found.end(), liesBeneath);
    return found;
}

ORVAModule* ORVANetworkIndex::moduleAt(const QPoint& point) const
{
    const std::vector<const Item*> items = itemsIn(QRect(point, point));
    const auto hit =
        std::find_if(items.rbegin(), items.rend(), [&point](const Item* item) { return item->frame.contains(point); });
    return hit == items.rend() ? nullptr : (*hit)->module;
}

ORVAModule* ORVANetworkIndex::singleSelectedModule() const
{
    return _selected.size() == 1 ? *_selected.begin() : nullptr;
}

// --- changes ---------------------------------------------------------------------------------------------------------

QRect ORVANetworkIndex::setSelected(ORVAModule* module, bool flag)
{
    if (module->isSelected() == flag) {
        return {};
    }
    module->setSelected(flag);
    if (flag) {
        _selected.insert(module);
    } else {
        _selected.remove(module);
    }
    _moving.clear();
    return _items[_places.value(module)].box;
}

const std::vector<ORVANetworkIndex::Item*>& ORVANetworkIndex::movingItems()
{
    if (_moving.empty() && !_selected.isEmpty()) {
        for (Item& item : _items) {
            if (item.module->isSelected() || visualOf(item.module)->hasSelectedSource()) {
                _moving.push_back(&item);
            }
        }
        std::sort(_moving.begin(), _moving.end(), liesBeneath);
    }
    return _moving;
}

void ORVANetworkIndex::translateSelection(const QPoint& delta)
{
    for (ORVAModule* const module : qAsConst(_selected)) {
        module->setFrame(module->frame().translated(delta));
    }
    for (Item* const item : movingItems()) {
        *item = itemOf(item->module, item->layer);
        for (size_t node = leafCount() + size_t(item - _items.data()); node >= root; node /= 2) {
            refit(node);
        }
    }
}
