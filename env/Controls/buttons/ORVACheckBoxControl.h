#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVASimpleWidgetControl.h"

class ORVALabelWidget;
class QCheckBox;

/// The tag "CheckBox": edits the boolean or integer field that the tag's value names.
///
/// In windows that show how fields are connected, the text is the field's label, beside the box.
class ORVACONTROLS_EXPORT ORVACheckBoxControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVACheckBoxControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

public slots:
    void fieldChanged();
    void updateField();
    void setTitle(const QString& title) override;

private:
    void bindField();
    void setupWithLabel(const QString& text, QWidget* parent);

    QCheckBox* _checkBox = nullptr;
    ORVALabelWidget* _label = nullptr;
    ORVAFieldObserver _observer;
};
