#pragma once

#include "ORVAControlsExport.h"

#include <QFrame>
#include <QPointer>

#include <optional>

class ORVAField;
class QLabel;

/// The title of a field beside its editor, with an icon that shows whether the field is connected.
///
/// It is a handle of the field: a click toggles a boolean field, a drag carries the field away, a field dropped on it
/// is connected to it, and the context menu is the field's. Without a field it only shows its text.
class ORVACONTROLS_EXPORT ORVALabelWidget : public QFrame
{
    Q_OBJECT
public:
    ORVALabelWidget(
        const QString& text, QWidget* parent, ORVAField* field, const QString& name = QString(),
        Qt::WindowFlags flags = {});
    ORVALabelWidget(
        QWidget* buddy, const QString& text, QWidget* parent, ORVAField* field, const QString& name = QString(),
        Qt::WindowFlags flags = {});
    /// An icon that stands first takes no place while the field is unconnected.
    ORVALabelWidget(
        bool iconFirst, QWidget* buddy, const QString& text, QWidget* parent, ORVAField* field,
        const QString& name = QString(), Qt::WindowFlags flags = {});

    QLabel* label() const { return _text; }
    void setAlignment(int alignment);
    /// Gets the focus after a click that toggled the field.
    void setBuddy(QWidget* buddy);
    /// Lets clicks toggle integer fields too.
    void setIntegerToggle(bool on) { _integerToggle = on; }
    void setEditable(bool on) { _editable = on; }
    void updateConnectionIcon(bool connectedIn, bool connectedOut);

    QSize sizeHint() const override;

public slots:
    void connectionChanged();
    void setText(const QString& text);

protected:
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    void init(QWidget* buddy, const QString& text, ORVAField* field);
    void setField(ORVAField* field);
    void toggleField();
    /// The dragged field when the label's field can be connected from it.
    ORVAField* acceptableField(const QDropEvent* event) const;

    QLabel* _text = nullptr;
    /// Only with a field.
    QLabel* _icon = nullptr;
    bool _iconFirst;
    QPointer<ORVAField> _field;
    bool _integerToggle = false;
    bool _editable = true;
    std::optional<QPoint> _pressedAt;
};
