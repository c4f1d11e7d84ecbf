#pragma once

#include "ORVAControlsExport.h"
#include "ORVAFieldObserver.h"

#include <QPointer>
#include <QWidget>

class ORVAField;
class ORVALabelWidget;
class ORVALineNumberWidget;
class ORVAPushButton;
class QLabel;
class QTextEdit;

/// A text area below a row with its title and an Apply button; it edits the text of any field, or none.
///
/// While a text waits for the button it is tinted as in an ORVALineEdit, and the property waitsForApply is true.
class ORVACONTROLS_EXPORT ORVATextViewWidget : public QWidget
{
    Q_OBJECT
public:
    /// The field may be null and is not owned. With fieldLabel the title is a handle of the field.
    ORVATextViewWidget(
        float scaleFactor, ORVAField* field, bool editable, const QString& title, bool applyButton, bool fieldLabel,
        int visibleRows, QWidget* parent, const QString& name = QString(), Qt::WindowFlags flags = {});
    ~ORVATextViewWidget() override;

    QTextEdit* textEdit() const { return _textEdit; }
    /// These two may be null.
    ORVAPushButton* applyButton() const { return _applyButton; }
    QLabel* label() const;
    ORVALineNumberWidget* lineNumberWidget() const { return _lineNumbers; }

    void setShowLineNumbers(bool on);
    /// Each value of the field shows its end.
    void scrollToEnd(bool on) { _scrollToEnd = on; }
    /// Each change of the text is written to the field.
    void setAutoApply(bool on) { _autoApply = on; }
    /// For the texts that are set from now on. AutoText tells HTML from plain text by its look.
    void setTextFormat(Qt::TextFormat format) { _format = format; }
    /// Of the text area; its height follows.
    void setEditFont(const QFont& font);

    void setText(const QString& text);
    void appendText(const QString& text);
    /// What was set, until it is edited; then HTML for a rich text, else plain text.
    QString text() const;

    bool eventFilter(QObject* ground, QEvent* event) override;

public slots:
    void updateField();
    void fieldChanged();

protected slots:
    virtual void showSearchDialog();

private:
    void display(const QString& text);
    void applyChange();

    QTextEdit* _textEdit;
    ORVALineNumberWidget* _lineNumbers;
    ORVAPushButton* _applyButton = nullptr;
    ORVALabelWidget* _label = nullptr;
    QPointer<ORVAField> _field;
    ORVAFieldObserver _observer;
    int _visibleRows;
    Qt::TextFormat _format = Qt::AutoText;
    /// What display() got last. The document counts as modified when it no longer shows that.
    QString _source;
    /// What came from the field or went to it last: new colours, too, announce a changed text.
    QString _exchanged;
    bool _isRich = false;
    bool _autoApply = false;
    bool _scrollToEnd = false;
    bool _writingField = false;
    bool _displaying = false;
};
