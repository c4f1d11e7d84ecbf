#pragma once

#include "ORVAControlsExport.h"
#include "ORVASimpleWidgetControl.h"

class ORVALineEditWidget;

/// The tag "LineEdit": a line edit for the field that the tag's value names, or for scripts alone.
class ORVACONTROLS_EXPORT ORVALineEditControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVALineEditControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;
    void applyStyle() override { applyEditStyle(); }

public slots:
    /// As if the user had typed the text and pressed Return.
    void setText(const QString& text);
    QString text() const;
    bool isModified() const;
    void clearModified();

private:
    ORVALineEditWidget* _lineEdit = nullptr;
};
