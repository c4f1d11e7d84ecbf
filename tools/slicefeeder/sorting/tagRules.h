#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

using TagList = std::vector<uint32_t>;

/// What the command line changes in the rules.
struct ruleChanges
{
    std::set<uint32_t> leftOut;   ///< of the built-in rules
    std::set<uint32_t> partition; ///< become unconditional ones
    TagList sort;
    std::set<uint32_t> ignored; ///< no rules, whoever asked for them, but still keys
};

/// The tags by which files are put into groups, and by which a group is ordered.
struct tagRules
{
    tagRules(const ruleChanges& changes, bool separateSeries);

    bool isConditional(uint32_t rule) const;
    void print() const;

    /// The unconditional rules in ascending order, then the conditional ones.
    TagList partitionList;
    /// Those that may differ within a series, or between series of one data set.
    TagList conditionalList;
    /// What tells series apart.
    TagList seriesList;
    TagList sortList;
    /// Shown for each data set.
    std::set<uint32_t> keyList;
};

/// Reads "(gggg,tttt)". Nothing for another text, or a tag that the dictionary doesn't know.
std::optional<uint32_t> parseRule(const std::string& text);

/// Throws for a tag that the dictionary doesn't know.
std::string ruleName(uint32_t rule);
