#include "ORVAModuleEntry.h"

#include "ORVAModuleTreeTimeStamps.h"
#include "ORVAPrefs.h"
#include "ORVATree.h"

ORVAModuleEntry::ORVAModuleEntry(ORVATree* tree, bool parsed) : _parsed(parsed)
{
    if (parsed) {
        update(tree);
    } else {
        _tree = tree;
        _tree->ref();
        _valid = true;
    }
    // A release-optimized installation has no hidden modules.
    _visible = true;
    if (!orvaPrefs->isReleaseOptimized()) {
        updateVisiblity();
    }
}

ORVAModuleEntry::~ORVAModuleEntry()
{
    _tree->unref();
}

void ORVAModuleEntry::update(ORVATree* tree)
{
    tree->ref();
    if (_tree) {
        _tree->unref();
    }
    _tree = tree;
    _parsed = true;
    _valid = true;
    updateVisiblity();
    if (!orvaPrefs->isReleaseOptimized()) {
        _timeStamps = std::make_unique<ORVAModuleTreeTimeStamps>(tree);
    }
}

bool ORVAModuleEntry::needsUpdate() const
{
    return !_parsed || (_timeStamps && _timeStamps->hasChanged());
}

void ORVAModuleEntry::setNeedsUpdate()
{
    if (_timeStamps) {
        _timeStamps->setHasChanged();
    }
}

void ORVAModuleEntry::updateVisiblity()
{
    const ORVATree* groups = _tree->findLocalNoCase(QStringLiteral("group"));
    if (!groups) {
        _visible = true;
        return;
    }
    bool deprecatedOk = true;
    bool anyEnabled = false;
    bool noneDisabled = true;
    for (const QString& group : groups->getValue().split(ORVATree::listSeparator(), Qt::SkipEmptyParts)) {
        const bool enabled = orvaPrefs->isGroupEnabled(group);
        if (group == QLatin1String("deprecated")) {
            deprecatedOk = enabled;
        } else if (group != QLatin1String("release")) {
            (enabled ? anyEnabled : noneDisabled) = enabled;
        }
    }
    _visible = deprecatedOk && (anyEnabled || noneDisabled);
}
