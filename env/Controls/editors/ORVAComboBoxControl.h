#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVASimpleWidgetControl.h"

class ORVAComboBox;

/// The tag "ComboBox": the text of the field that the tag's value names, chosen from a list or typed.
///
/// The entries come from the definition, from the field that "comboField" names, or from scripts.
class ORVACONTROLS_EXPORT ORVAComboBoxControl : public ORVASimpleWidgetControl
{
    Q_OBJECT
public:
    ORVAComboBoxControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;

public slots:
    void updateField();
    /// Shows the field's value; an editable box gets an entry for it when it has none.
    void fieldChanged();
    void comboFieldChanged();
    int countItems() const;
    int currentItem() const;
    void setCurrentItem(int idx);
    void setCurrentText(const QString& text);
    QString currentText() const;
    QString itemText(int idx) const;
    void clearItems();
    void removeItem(int idx);
    void setItems(const QStringList& items);
    void insertItems(const QStringList& items);
    /// A negative index appends, here and below.
    void insertItems(const QStringList& items, int idx);
    void insertItem(const QString& text);
    void insertItem(const QString& text, int idx);
    void insertPixmapItem(const QString& pixmapFile, const QString& text);
    void insertPixmapItem(const QString& pixmapFile, const QString& text, int idx);
    void changeItem(int idx, const QString& text);
    void changeItem(int idx, const QString& text, const QString& pixmapFile);

private:
    void setupItems();
    /// Of what is typed for a number field; the list may hold other texts.
    void refuseOtherThanNumbers();
    int position(int idx) const { return idx < 0 ? countItems() : idx; }
    /// False when no entry is equal.
    bool selectFieldValue();
    bool isNumberAsTyped() const;

    ORVAComboBox* _comboBox = nullptr;
    QPointer<ORVAField> _comboField;
    QString _separator = QStringLiteral(",");

    ORVAFieldObserver _observer;
};
