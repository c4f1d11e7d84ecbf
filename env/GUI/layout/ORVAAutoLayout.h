#pragma once

#include "ORVAGUICoreExport.h"

#include <QList>
#include <QMap>

class ORVAWidgetControl;
class QWidget;

/// Gives the controls of one panel that share an alignment group the same columns or rows.
///
/// Each build context owns one. Controls are added as they are built; none is owned.
class ORVAGUICORE_EXPORT ORVAAutoLayout
{
public:
    void addControl(ORVAWidgetControl* control);
    /// Starts a new panel: forgets horizontal and vertical groups, keeps the label groups.
    void clear();
    /// Adjusts sizes group by group, deepest first, until nothing changes any more.
    void doLayout();
    /// Lets the controls finish once the panel is laid out.
    void postLayout(QWidget* panel);

private:
    using Group = QList<ORVAWidgetControl*>;
    using Groups = QMap<QString, Group>;

    bool alignIteration();
    bool alignGroups(const Groups& groups, bool vertical);
    bool alignGroup(const Group& group, bool vertical);
    bool alignPrivateGroup(const Group& group, bool vertical);
    bool alignLabelGroups();

    Groups _horizontalGroups;
    Groups _verticalGroups;
    Groups _labelGroups;
    Group _postLayoutControls;
    int _highestIndex = 0;
};
