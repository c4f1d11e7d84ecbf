#pragma once

#include "ORVAFieldButton.h"

class ORVAToolButton;

/// The tag "ToolButton": a button that is mostly its icon, for a boolean or trigger field, a script command or a menu.
class ORVACONTROLS_EXPORT ORVAToolButtonControl : public ORVAFieldButton
{
    Q_OBJECT
public:
    ORVAToolButtonControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

public slots:
    void updateTriggerField() { touchField(); }
    void updateBoolField() { writeBoolField(); }
    void fieldBoolChanged() { showBoolField(); }
    /// Also the tool tip.
    void setTitle(const QString& title) override;
    void setPixmapFile(const QString& filename);
    void setPixmap(const QPixmap& pixmap);

private:
    void keepTitleVisible();

    ORVAToolButton* _button = nullptr;
    /// Icons get the default size instead of their own.
    bool _autoScale = false;
};
