#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVALineEdit.h"

#include <QFrame>
#include <QPointer>

class ORVAField;
class ORVANumberField;
class ORVANumberValidator;
class ORVAStepButtons;

/// Edits a number field: as text, by step buttons, with the keys Up and Down, the wheel, or by dragging over the text
/// with the middle mouse button.
class ORVACONTROLS_EXPORT ORVANumberWidget : public QFrame
{
    Q_OBJECT
public:
    /// Steps of 0 have no buttons; a small step of 0 is chosen from the field's range. The format is that of
    /// ORVANumberField::formattedStringValue; empty shows what was typed. The field may be null and is not owned.
    ORVANumberWidget(
        ORVANumberField* field, double step, double bigStep, bool wrap, Qt::Alignment alignment, const QString& format,
        int minimumLength, QWidget* parent, const QString& name = QString(), Qt::WindowFlags flags = {});

public slots:
    void fieldChanged();
    /// Writes the text if the user edited it.
    void updateField();
    /// Writes the text or, when nobody edited it, the field's own value: observers are notified in any case.
    void updateFieldOnReturn();
    void stepUp();
    void stepDown();
    void bigStepUp();
    void bigStepDown();
    void setFocus();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void changeEvent(QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void init();
    ORVALineEdit::Typed typedFor(double value) const;
    ORVAStepButtons* addStepButtons(bool big);
    /// Whether steps and drags end at the field's limits.
    bool staysInRange() const;
    void fieldStep(bool up, bool big);
    void resizeStepButtons();
    void dragTo(int y);
    void write(double value);

    ORVALineEdit* _lineEdit = nullptr;
    ORVAStepButtons* _stepButtons = nullptr;
    ORVAStepButtons* _bigStepButtons = nullptr;
    QPointer<ORVANumberField> _field;
    double _step;
    double _bigStep;
    bool _wrap;
    bool _integral = false;
    bool _updating = false;
    bool _returnPressed = false;
    Qt::Alignment _alignment;
    QString _format;
    int _minimumLength;
    bool _dragging = false;
    int _lastDragPosition = 0;
    ORVANumberValidator* _validator = nullptr;
    ORVAFieldObserver _observer;
};
