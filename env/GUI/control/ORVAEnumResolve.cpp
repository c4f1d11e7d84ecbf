#include "ORVAEnumResolve.h"

#include "ORVATree.h"

#include <QHash>

namespace {

template <class Value> using Keywords = QHash<QString, Value>; // keyed in lower case

template <class Value> Value resolve(const Keywords<Value>& keywords, const ORVATree* tree, Value defaultValue)
{
    return tree ? keywords.value(tree->getValue().toLower(), defaultValue) : defaultValue;
}

} // namespace

Qt::Orientation ORVAEnumResolve::orientation(ORVATree* tree, Qt::Orientation defaultValue)
{
    if (!tree) {
        return defaultValue;
    }
    return tree->getValue().startsWith(QLatin1Char('h'), Qt::CaseInsensitive) ? Qt::Horizontal : Qt::Vertical;
}

int ORVAEnumResolve::textFormat(ORVATree* tree, int defaultValue)
{
    static const Keywords<int> keywords = {
        {"plain", Qt::PlainText}, {"rich", Qt::RichText}, {"auto", Qt::AutoText}, {"log", LogText}};
    return resolve(keywords, tree, defaultValue);
}

QFrame::Shape ORVAEnumResolve::shape(ORVATree* tree, QFrame::Shape defaultValue)
{
    static const Keywords<QFrame::Shape> keywords = {
        {"noframe", QFrame::NoFrame},
        {"box", QFrame::Box},
        {"panel", QFrame::Panel},
        {"winpanel", QFrame::WinPanel},
        {"hline", QFrame::HLine},
        {"vline", QFrame::VLine},
        {"styledpanel", QFrame::StyledPanel},
        {"popuppanel", QFrame::StyledPanel},
        {"menubarpanel", QFrame::StyledPanel},
        {"lineeditpanel", QFrame::StyledPanel},
        {"tabwidgetpanel", QFrame::StyledPanel},
        {"groupboxpanel", QFrame::StyledPanel}};
    return resolve(keywords, tree, defaultValue);
}

QFrame::Shadow ORVAEnumResolve::shadow(ORVATree* tree, QFrame::Shadow defaultValue)
{
    static const Keywords<QFrame::Shadow> keywords = {
        {"plain", QFrame::Plain}, {"raised", QFrame::Raised}, {"sunken", QFrame::Sunken}};
    return resolve(keywords, tree, defaultValue);
}

Qt::Alignment ORVAEnumResolve::alignmentFlags(ORVATree* tree, bool horizontal, Qt::Alignment defaultValue)
{
    static const Keywords<Qt::Alignment> horizontalKeywords = {
        {"auto", {}}, {"left", Qt::AlignLeft}, {"right", Qt::AlignRight}, {"center", Qt::AlignHCenter}};
    static const Keywords<Qt::Alignment> verticalKeywords = {
        {"auto", Qt::AlignTop}, {"top", Qt::AlignTop}, {"bottom", Qt::AlignBottom}, {"center", Qt::AlignVCenter}};
    return resolve(horizontal ? horizontalKeywords : verticalKeywords, tree, defaultValue);
}

Qt::Alignment ORVAEnumResolve::alignmentFlags(
    ORVATree* vertical, ORVATree* horizontal, Qt::Alignment defaultVertical, Qt::Alignment defaultHorizontal)
{
    return alignmentFlags(vertical, false, defaultVertical) | alignmentFlags(horizontal, true, defaultHorizontal);
}

ORVAWidgetControl::_trim ORVAEnumResolve::trimFlags(ORVATree* tree, ORVAWidgetControl::_trim defaultValue)
{
    static const Keywords<ORVAWidgetControl::_trim> keywords = {
        {"none", ORVAWidgetControl::TrimNone},
        {"left", ORVAWidgetControl::TrimLeft},
        {"right", ORVAWidgetControl::TrimRight},
        {"center", ORVAWidgetControl::TrimCenter}};
    return resolve(keywords, tree, defaultValue);
}

int ORVAEnumResolve::selectionMode(ORVATree* tree, int defaultValue)
{
    static const Keywords<int> keywords = {{"multi", 1}, {"extended", 2}, {"noselection", 3}};
    return resolve(keywords, tree, defaultValue);
}

int ORVAEnumResolve::resizeMode(ORVATree* tree, int defaultValue)
{
    static const Keywords<int> keywords = {{"nocolumn", 0}, {"allcolumns", 1}, {"lastcolumn", 2}};
    return resolve(keywords, tree, defaultValue);
}

Qt::ScrollBarPolicy ORVAEnumResolve::scrollBarMode(ORVATree* tree, Qt::ScrollBarPolicy defaultValue)
{
    static const Keywords<Qt::ScrollBarPolicy> keywords = {
        {"on", Qt::ScrollBarAlwaysOn}, {"off", Qt::ScrollBarAlwaysOff}, {"auto", Qt::ScrollBarAsNeeded}};
    return resolve(keywords, tree, defaultValue);
}

int ORVAEnumResolve::backgroundOrigin(ORVATree* tree, int defaultValue)
{
    static const Keywords<int> keywords = {{"control", 0}, {"parent", 1}, {"window", 2}, {"ancestor", 3}};
    return resolve(keywords, tree, defaultValue);
}

QSizePolicy::Policy ORVAEnumResolve::sizePolicy(ORVATree* tree, QSizePolicy::Policy defaultValue, bool* expand)
{
    using Entry = QPair<QSizePolicy::Policy, bool>;
    static const Keywords<Entry> keywords = {
        {"on", {QSizePolicy::Expanding, true}},
        {"yes", {QSizePolicy::Expanding, true}},
        {"true", {QSizePolicy::Expanding, true}},
        {"1", {QSizePolicy::Expanding, true}},
        {"off", {QSizePolicy::Fixed, false}},
        {"no", {QSizePolicy::Fixed, false}},
        {"false", {QSizePolicy::Fixed, false}},
        {"0", {QSizePolicy::Fixed, false}},
        {"fixed", {QSizePolicy::Fixed, true}},
        {"minimum", {QSizePolicy::Minimum, true}},
        {"maximum", {QSizePolicy::Maximum, true}},
        {"preferred", {QSizePolicy::Preferred, true}},
        {"minimumexpanding", {QSizePolicy::MinimumExpanding, true}},
        {"expanding", {QSizePolicy::Expanding, true}},
        {"ignored", {QSizePolicy::Ignored, true}}};
    if (!tree) {
        return defaultValue;
    }
    const Entry entry = resolve(keywords, tree, {defaultValue, true});
    if (expand) {
        *expand = entry.second;
    }
    return entry.first;
}
