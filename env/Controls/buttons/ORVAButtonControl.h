#pragma once

#include "ORVAFieldButton.h"
#include "ORVAFieldObserver.h"

class ORVAPushButton;

/// The tag "Button": a push button for a boolean or trigger field, a script command or a menu.
class ORVACONTROLS_EXPORT ORVAButtonControl : public ORVAFieldButton
{
    Q_OBJECT
public:
    ORVAButtonControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

public slots:
    /// Takes the title from the field that "titleField" names.
    void fieldChanged();
    void fieldBoolChanged() { showBoolField(); }
    void updateBoolField() { writeBoolField(); }
    void updateTriggerField() { touchField(); }
    void setTitle(const QString& title) override;
    void setPixmapFile(const QString& filename);
    void setPixmap(const QPixmap& pixmap);

private:
    ORVAPushButton* _button = nullptr;
    QPointer<ORVAField> _titleField;
    ORVAFieldObserver _observer;
};
