/*
 * Evens out column widths, row heights, spacing and margins among controls that share an alignment
 * group. addControl sorts each control into groups by name while the panel is built, doLayout then
 * repeats alignIteration until no size changes, and postLayout lets controls finish. Setting one
 * size can alter what another control asks for, which is why the work runs in repeated passes,
 * each with an upper limit. The groups hold plain pointers, so the controls must outlive the calls
 * that use them.
 */
#include "ORVAAutoLayout.h"

#include "ORVAMessage.h"
#include "ORVAUtils.h"
#include "ORVAWidgetControl.h"

#include <algorithm>
#include <map>
#include <QWidget>
#include <typeindex>

namespace {

// Bounds both the rounds of doLayout and the passes within one group, so that controls whose hints
// keep answering each other cannot loop for ever.
constexpr int maximumIterations = 100;
constexpr int maximumLabelPasses = 200;

using AlignsWith = ORVAWidgetControl::AlignsWith;

bool isGroupName(const QString& name)
{
    // An empty name and the two spellings of none all mean that the control joins no group.
    return !name.isEmpty() && name != QLatin1String("_none") && name != QLatin1String("none");
}

/// A widget of fixed width keeps it. Field controls are asked all the same: their columns lie inside the widget.
int wantedWidth(ORVAWidgetControl* control, int column)
{
    const QWidget* widget = control->widget();
    if (!widget) {
        // Smaller than any starting size in alignGroup and alignLabelGroups, so a control without
        // a widget never widens a column.
        return -1;
    }
    // The name is compared exactly, so a derived class with its own meta object does not count as
    // a field control here.
    const bool isField = qstrcmp(control->metaObject()->className(), "ORVAFieldControl") == 0;
    if (widget->minimumWidth() == widget->maximumWidth() && !isField) {
        return widget->minimumWidth();
    }
    return control->colSizeHint(column);
}

int wantedHeight(ORVAWidgetControl* control, int row)
{
    const QWidget* widget = control->widget();
    // Reads the widget without a check for null; alignGroup skips controls without one before it
    // calls this.
    return widget->minimumHeight() == widget->maximumHeight() ? widget->minimumHeight() : control->rowSizeHint(row);
}

} // namespace

void ORVAAutoLayout::addControl(ORVAWidgetControl* control)
{
    if (!control) {
        return;
    }
    // Stands before the test for ignoreAutoLayout, so that a control left out of the alignment
    // still gets its postLayoutCall.
    if (control->needsPostLayout()) {
        _postLayoutControls.append(control);
    }
    if (control->ignoreAutoLayout()) {
        return;
    }
    // This maximum survives clear(), which at worst makes the size lists in alignGroup longer than
    // needed.
    _highestIndex = std::max({_highestIndex, control->maxColIndex(), control->maxRowIndex()});

    const auto join = [control](Groups& groups, const QString& name) {
        if (isGroupName(name)) {
            groups[name].append(control);
        }
    };
    join(_horizontalGroups, control->alignGroupX());
    join(_verticalGroups, control->alignGroupY());
    const AlignsWith kind = control->alignsWith();
    // Other containers stay out of the label groups.
    if (!control->isContainer() || kind == AlignsWith::Fields || kind == AlignsWith::VectorFields) {
        join(_labelGroups, control->alignGroupLabels());
    }
}

void ORVAAutoLayout::clear()
{
    _horizontalGroups.clear();
    _verticalGroups.clear();
}

void ORVAAutoLayout::doLayout()
{
    int iterations = 0;
    while (iterations < maximumIterations && alignIteration()) {
        ++iterations;
    }
    if (iterations >= maximumIterations - 1) {
        orvaError("ORVAAutoLayout") << "securityCount reached (" << __FILE__ << ":" << __LINE__ << ")";
    }
}

bool ORVAAutoLayout::alignIteration()
{
    // The operators stop at the first change, so rows are aligned only in a round where the
    // columns were stable, and labels only when both were.
    return alignGroups(_horizontalGroups, false) || alignGroups(_verticalGroups, true) || alignLabelGroups();
}

/// Deepest groups first: inner layouts settle before outer ones.
bool ORVAAutoLayout::alignGroups(const Groups& groups, bool vertical)
{
    QVector<const Group*> deepestFirst;
    for (const Group& group : groups) {
        // A group of one has nobody to align with.
        if (group.size() > 1) {
            deepestFirst.append(&group);
        }
    }
    const auto depth = [vertical](const Group* group) {
        // The first control's depth stands for the whole group.
        return vertical ? group->first()->layoutYDepth() : group->first()->layoutXDepth();
    };
    // Groups at depths 1, 3 and 2 run as 3, 2, 1; those of equal depth keep the map's order by
    // name.
    std::stable_sort(
        deepestFirst.begin(), deepestFirst.end(), [&](const Group* a, const Group* b) { return depth(a) > depth(b); });

    bool changed = false;
    for (const Group* group : qAsConst(deepestFirst)) {
        const ORVAWidgetControl* first = group->first();
        const QString name = vertical ? first->alignGroupY() : first->alignGroupX();
        // The call stands on the right of |=, so every group is aligned even after an earlier one
        // has changed. A leading underscore marks a group that is split further by
        // alignPrivateGroup.
        changed |=
            name.startsWith(QLatin1Char('_')) ? alignPrivateGroup(*group, vertical) : alignGroup(*group, vertical);
    }
    return changed;
}

bool ORVAAutoLayout::alignGroup(const Group& group, bool vertical)
{
    if (group.size() < 2) {
        return false;
    }
    const auto highestIndex = [vertical](const ORVAWidgetControl* control) {
        return vertical ? control->maxRowIndex() : control->maxColIndex();
    };
    int highest = _highestIndex;
    for (ORVAWidgetControl* control : group) {
        // Covers controls whose index has grown since addControl noted it; otherwise sizes[i]
        // could run past the end.
        highest = qMax(highest, highestIndex(control));
    }

    bool changed = false;
    for (int pass = 0; pass < maximumIterations; ++pass) {
        QVector<int> sizes(highest + 1, 1);
        int spacing = 0;
        int margin = 0;
        int labelIndent = 0;
        for (ORVAWidgetControl* control : group) {
            if (vertical && !control->widget()) {
                orvaSemanticError(control->tree()) << "Control has no Widget!";
                continue;
            }
            for (int i = 0; i <= highestIndex(control); ++i) {
                // If two controls want 40 and 60 for column 0, both get 60. The sizes start at 1,
                // so no column or row is set to less.
                sizes[i] = qMax(sizes[i], vertical ? wantedHeight(control, i) : wantedWidth(control, i));
            }
            if (control->isContainer()) {
                spacing = qMax(spacing, control->spacing());
                margin = qMax(margin, control->margin());
            }
            labelIndent = qMax(labelIndent, control->labelIndent());
        }

        bool passChanged = false;
        for (ORVAWidgetControl* control : group) {
            for (int i = 0; i <= highestIndex(control); ++i) {
                // The setters report whether anything changed. Only these results call for another
                // pass; new spacing or margins alone do not.
                passChanged |= vertical ? control->setRowSize(i, sizes[i]) : control->setColSize(i, sizes[i]);
            }
            // Setting what is set already would cost the sizes that layouts and labels remember.
            if (control->spacing() != spacing) {
                control->setSpacing(spacing);
            }
            if (control->margin() != margin) {
                control->setMargin(margin);
            }
            if (!vertical && control->labelIndent() != labelIndent) {
                control->setLabelIndent(labelIndent);
            }
        }
        if (!passChanged) {
            break;
        }
        changed = true;
    }
    return changed;
}

bool ORVAAutoLayout::alignPrivateGroup(const Group& group, bool vertical)
{
    std::map<std::pair<AlignsWith, std::type_index>, Group> parts;
    for (ORVAWidgetControl* control : group) {
        const AlignsWith kind = control->alignsWith();
        // Controls that align with their own class are grouped for rows but skipped for columns.
        if (kind != AlignsWith::Nobody && (vertical || kind != AlignsWith::OwnClass)) {
            // Only OwnClass is divided by the control's real type; the other kinds use void, so
            // that controls of different classes meet in one part.
            parts[{kind, kind == AlignsWith::OwnClass ? typeid(*control) : typeid(void)}].append(control);
        }
    }
    bool changed = false;
    for (const auto& [kind, part] : parts) {
        changed |= alignGroup(part, vertical);
    }
    return changed;
}

bool ORVAAutoLayout::alignLabelGroups()
{
    bool changed = false;
    for (const Group& group : qAsConst(_labelGroups)) {
        for (int pass = 0; pass < maximumLabelPasses; ++pass) {
            int width = 1;
            for (ORVAWidgetControl* control : group) {
                // Labels stand in column 0, the only one touched here.
                width = qMax(width, wantedWidth(control, 0));
            }
            bool passChanged = false;
            for (ORVAWidgetControl* control : group) {
                passChanged |= control->setColSize(0, width);
            }
            if (!passChanged) {
                break;
            }
            changed = true;
        }
    }
    return changed;
}

void ORVAAutoLayout::postLayout(QWidget* panel)
{
    if (panel) {
        ORVAUtils::invalidateLayouts(panel);
    }
    // Runs after the layouts were invalidated, in the order in which the controls were added, and
    // also when there is no panel.
    for (ORVAWidgetControl* control : qAsConst(_postLayoutControls)) {
        control->postLayoutCall();
    }
}
