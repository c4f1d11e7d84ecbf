#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"

#include <QList>
#include <QPointer>
#include <QWidget>
#include <vector>

class ORVAField;
class ORVALineEdit;
class ORVANumberValidator;
class ORVAVectorField;
class QLabel;

/// Edits a vector, colour, plane or rotation field: a small box with name and number for each component.
///
/// All components are written at once: after an edit, or if there is an Apply button, when it is clicked or the panel
/// is saved or closed.
class ORVACONTROLS_EXPORT ORVAVectorWidget : public QWidget
{
    Q_OBJECT
public:
    /// The field may be null and is not owned. The format is that of ORVAVectorField::formattedStringValue; empty
    /// shows six digits.
    ORVAVectorWidget(
        float scale, ORVAVectorField* field, bool applyButton, bool editable, Qt::Alignment alignment,
        int minimumLength, const QString& format, bool sunkenLabels, QWidget* parent, const QString& name = QString(),
        Qt::WindowFlags flags = {});

    /// The components' boxes, then the Apply button.
    int countWidgets() const { return _widgets.size(); }
    /// Null for an index outside.
    QWidget* getWidget(int index) const { return _widgets.value(index); }
    void setWidgetFonts(const QFont& font);
    void setFocus();

public slots:
    /// Writes and notifies also when nobody edited a component.
    void updateFieldOnReturn();
    void updateField();
    void fieldChanged();

private:
    void init(bool applyButton, bool sunkenLabels);
    void setupEditBox(const QString& label, bool sunkenLabels);
    QString shownText(int index) const;

    std::vector<ORVALineEdit*> _components;
    bool _updating = false;
    bool _returnPressed = false;
    bool _editable;
    Qt::Alignment _alignment;
    int _minimumLength;
    QString _format;
    QPointer<ORVAVectorField> _field;
    ORVANumberValidator* _validator = nullptr;
    QList<QWidget*> _widgets;
    float _scale;
    ORVAFieldObserver _observer;
};
