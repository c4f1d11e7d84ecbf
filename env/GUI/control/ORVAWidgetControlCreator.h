#pragma once

#include "ORVAGUICoreExport.h"
#include "ORVAScriptContextFactory.h"

class ORVAModule;
class ORVATree;
class ORVAWidgetControl;
class ORVAWidgetControlContextInfo;
class QWidget;

/// Makes the controls of one tag. The control factory owns it.
class ORVAGUICORE_EXPORT ORVAWidgetControlCreatorBase
{
public:
    /// A new control that is not set up, or null.
    virtual ORVAWidgetControl* createControl() = 0;
    virtual ~ORVAWidgetControlCreatorBase();
    /// A static creator only acts while a panel is built and never makes a control.
    virtual bool isStatic() const;
    virtual void
    execute(QWidget* parent, ORVATree* tree, ORVAModule* module, ORVAWidgetControlContextInfo* contextInfo);
};

/// The creator of a control class, whose slots scripts can call from then on.
template <class Control> class ORVAWidgetControlCreator : public ORVAWidgetControlCreatorBase
{
public:
    ORVAWidgetControlCreator() { ORVAScriptContextFactory::addScriptableMetaObject(&Control::staticMetaObject); }
    ORVAWidgetControl* createControl() override { return new Control; }
};
