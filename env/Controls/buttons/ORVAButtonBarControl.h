#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVAWidgetControl.h"

#include <QKeySequence>
#include <QPixmap>

#include <vector>

class ORVAEnumItem;
class QAbstractButton;
class QButtonGroup;
class QComboBox;

/// The tag "ButtonBar": the values of an integer or enum field, each with a button of its own, or as a combo box.
class ORVACONTROLS_EXPORT ORVAButtonBarControl : public ORVAWidgetControl
{
    Q_OBJECT
public:
    ORVAButtonBarControl();

    void setupTypicalTags() override;
    void setup(QWidget* parent) override;
    void postLayoutCall() override;
    void setSpacing(int spacing) override;
    int spacing() override { return _spacing; }
    void setMargin(int margin) override;
    int margin() override { return _margin; }
    void applyStyle() override;

public slots:
    void fieldChanged();
    /// Writes the value of the item at that position.
    void updateField(int id);

private:
    enum class Show { PushButtons, ComboBox, RadioButtons, ToolButtons };

    struct Item
    {
        QString name;
        QString title;
        int value = 0;
        QAbstractButton* button = nullptr; ///< Null in a combo box.
    };

    void readTags();
    void createGrid(QWidget* parent);
    void addItem(ORVATree* definition);
    void addItem(const ORVAEnumItem* entry);
    QString titleOf(const ORVAEnumItem* entry, const QString& text, const QString& name) const;
    /// The definition may be null.
    void createButton(Item& item, ORVATree* definition);
    void place(QAbstractButton* button, int id);
    int value() const;

    bool _isEnum = false;
    Show _show = Show::PushButtons;
    std::vector<Item> _items;
    QButtonGroup* _group = nullptr;
    QComboBox* _comboBox = nullptr;
    QString _title;
    int _spacing = 4;
    int _margin = 2;
    bool _border = true;
    bool _enumAutoFormat = true;
    bool _showItemInternals = false;
    Qt::Orientation _direction = Qt::Horizontal;
    int _strips = 1;
    int _nextRow = 0;
    int _nextColumn = 0;
    bool _autoScale = false;
    bool _updating = false;
    ORVAFieldObserver _observer;
};
