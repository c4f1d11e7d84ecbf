#pragma once

#include "ORVAFieldObserver.h"
#include "ORVAPressableControl.h"

#include <QList>

class ORVAColorWidget;
class ORVAComboBox;
class ORVAEnumItem;
class ORVALabel;
class ORVALabelWidget;
class ORVALineEditWidget;
class ORVANumberField;
class ORVANumberWidget;
class ORVAPushButton;
class ORVASliderWidget;
class ORVAVectorWidget;
class QCheckBox;
class QHBoxLayout;
class QLabel;

/// The tag "Field": title and editor of the field that the tag's value names, whatever its class.
///
/// Its widgets stand in a row and are its columns, so that the automatic layout aligns labels and editors of
/// neighbouring fields.
class ORVACONTROLS_EXPORT ORVAFieldControl : public ORVAPressableControl
{
    Q_OBJECT
public:
    ORVAFieldControl();
    void setupTypicalTags() override;
    void setup(QWidget* parent) override;
    int colSizeHint(int column) override;
    bool setColSize(int column, int size) override;
    void setSpacing(int spacing) override;
    int spacing() override { return _spacing; }
    void setMargin(int margin) override;
    int margin() override { return _margin; }
    int labelIndent() override;
    void setLabelIndent(int indent) override;
    void applyStyle() override;

    QLabel* label() const;
    /// The label, then the editors; a vector counts with its components.
    int countWidgets() const;
    /// Null for an index outside.
    QWidget* getWidget(int index) const;

signals:
    /// The user chose a file with the browse button, or dropped or pasted it.
    void fileSelected(const QString& file);

public slots:
    void fieldChanged();
    void titleFieldChanged();
    void comboFieldChanged();
    void updateField();
    void showBrowseDialog();
    void touchField();
    void setTitle(const QString& title) override;

protected slots:
    void setIndicatorField() { indicatePressed(true); }
    void unsetIndicatorField() { indicatePressed(false); }

private:
    enum class Kind { String, Bool, Number, Enum, Trigger, Color, Vector, Other };
    enum class BrowseMode { Open, Save, Directory };

    /// The tags that only matter while the row is built.
    struct Options
    {
        double step = 0;
        double bigStep = 0;
        double sliderSnap = 0;
        bool plainLabel = false;
        bool sunkenVectorLabels = true;
        bool wrap = false;
        bool slider = false;
        bool editField = true;
        int minLength = 5;
        Qt::Alignment editAlign;
        Qt::Alignment textAlign;
        bool comboBox = false;
        bool comboCompletes = true;
        bool applyButton = false;
        bool browseButton = false;
    };

    void decideKind();
    Options readOptions();
    void setupTitle();
    bool flag(const QString* tag, bool otherwise) const;
    ORVANumberField* numberField() const;

    // The row, in ORVAFieldControlRow.cpp.
    void setupFieldGUI(const Options& options);
    void addLabel(const Options& options);
    void addEditor(const Options& options);
    void addToRow(QWidget* widget);
    void addStringEditor(const Options& options);
    void addTextComboBox(const Options& options);
    void addBrowseButton();
    void addNumberEditor(const Options& options);
    void addSlider(const Options& options);
    void addEnumEditor(const Options& options);
    void addVectorEditor(const Options& options);
    void addReadOnlyText(ORVAField* shownField, const Options& options);
    QSizePolicy::Policy editorPolicy() const;

    /// "Invalid" for null.
    QString textOf(const ORVAEnumItem* item) const;
    void takeFile(const QString& file);
    void showText(const QString& text);

    Kind _kind = Kind::Other;
    bool _updating = false;
    QString _title;
    /// The author chose the title: it gets no colon.
    bool _explicitTitle = false;
    bool _edit = true;
    bool _enumAutoFormat = true;
    QString _format;
    QString _comboSeparator = QStringLiteral(",");
    BrowseMode _browseMode = BrowseMode::Open;
    QPointer<ORVAField> _titleField;
    QPointer<ORVAField> _comboField;
    int _spacing = 0;
    /// The same alone and in an alignment group, which spreads it: labels of all boxes begin at the same place.
    int _margin = 2;

    QHBoxLayout* _layout = nullptr;
    ORVALabelWidget* _label = nullptr;
    QList<QWidget*> _widgets;
    // Null but for the kind and options that need them.
    ORVAPushButton* _button = nullptr;
    ORVALineEditWidget* _lineEdit = nullptr;
    ORVALabel* _valueLabel = nullptr;
    QCheckBox* _checkBox = nullptr;
    ORVANumberWidget* _numberWidget = nullptr;
    ORVASliderWidget* _slider = nullptr;
    ORVAComboBox* _comboBox = nullptr;
    ORVAVectorWidget* _vectorWidget = nullptr;
    ORVAFieldObserver _observer;
};
