#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"
#include "ORVALineEdit.h"
#include "ORVAWidgetControl.h"

/// A line edit for the text of any field. A long value may be shortened while nobody edits it.
///
/// Number fields are written but not shown: their owner sets the text.
class ORVACONTROLS_EXPORT ORVALineEditWidget : public ORVALineEdit
{
    Q_OBJECT
public:
    /// The field may be null and is not owned. The pattern is a regular expression that typed texts must match.
    ORVALineEditWidget(
        ORVAField* field, const QString& validatorPattern, int minimumLength, QWidget* parent,
        const QString& name = QString());

    void setTrimMode(ORVAWidgetControl::_trim mode);
    /// For paths: of one that is too long the end is seen and not the start, and blanks typed around it don't count.
    void showEnd();
    /// Dropped and pasted files become fileGiven(), and no text.
    void setTakesFiles(bool on) { _takesFiles = on; }
    bool event(QEvent* event) override;

signals:
    void fileGiven(const QString& file);

public slots:
    /// Also from the context menu, which finds it by its name.
    void paste();
    void updateField();
    void updateFieldIfModified();
    /// Writes the text also when nobody edited it, so that observers are notified.
    void updateFieldOnReturn();
    void fieldChanged();

protected:
    void focusInEvent(QFocusEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    bool staysAsTyped(const QString& value) const;
    void write(const QString& text);
    /// Goes back to what counts, and says why.
    void refuse();
    /// Gives the file on, unless it is still being dragged. False when there is none, or it is text here.
    bool takeFile(const QMimeData* mime, bool isDragged = false);

    QPointer<ORVAField> _field;
    /// What fieldChanged showed last, which may be cut short: a text that still says so stands for the whole value.
    QString _shownText;
    /// What the field held when the text was shown or written. Scene nodes tell of it later.
    QString _valueOfText;
    /// A number field's text that was written last.
    QString _numberText;
    ORVAWidgetControl::_trim _trimMode = ORVAWidgetControl::TrimNone;
    bool _showsEnd = false;
    bool _takesFiles = false;
    ORVAFieldObserver _observer;
};
