#pragma once

#include "Q3ListViewItem.h"

/// An item with a check box or radio button in front of its text.
///
/// Of the radio buttons with one parent at most one is on. A radio controller is a heading for radio buttons.
class ORVAITEMVIEWS_EXPORT Q3CheckListItem : public Q3ListViewItem
{
public:
    enum Type { RadioButton = 0, CheckBox = 1, RadioButtonController = 2 };

    Q3CheckListItem(Q3ListView* parent, const QString& text, Type type = RadioButtonController);
    Q3CheckListItem(Q3ListViewItem* parent, const QString& text, Type type = RadioButtonController);
    Q3CheckListItem(Q3ListView* parent, Q3ListViewItem* after, const QString& text, Type type = RadioButtonController);
    Q3CheckListItem(
        Q3ListViewItem* parent, Q3ListViewItem* after, const QString& text, Type type = RadioButtonController);

    int rtti() const override { return 1; }
    Type type() const { return _type; }
    bool isOn() const { return _on; }
    void setOn(bool on);

    void activate() override;
    void setup() override;
    int width(const QFontMetrics& metrics, const Q3ListView* view, int column) const override;
    void paintCell(QPainter* painter, const QPalette& palette, int column, int width, int alignment) override;
    int indicatorWidth(int column) const override;

protected:
    /// Runs after each change of the state, by the user or by setOn(). The item may be deleted in it.
    virtual void stateChange(bool) {}

private:
    Type _type;
    bool _on = false;
};
