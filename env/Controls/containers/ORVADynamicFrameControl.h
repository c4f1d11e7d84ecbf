#pragma once

#include "ORVAAccessibleSizeHint.h"
#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"
#include "ORVAWidgetControlContextInfo.h"

class ORVAODLParser;

/// The tag "DynamicFrame": shows a definition from a file or a text that scripts can exchange at any time.
class ORVACONTROLS_EXPORT ORVADynamicFrameControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    void setup(QWidget* parent) override;
    void setupChildren() override;

public slots:
    void setSizeHint(const QSize& size) override;
    void setContentFile(const QString& file);
    void setContentString(const QString& string);

private:
    template <class Parse> void setContent(Parse parse);
    void removeContent();
    void buildContent();

    ORVAAccessibleSizeHintWidget* _container = nullptr;
    QPointer<QWidget> _content;
    ORVATreePtr _contentTree;
    ORVAWidgetControlContextInfo _contentContext;
    bool _building = false;
};
