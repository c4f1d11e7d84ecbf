#pragma once

#include "ORVAWidgetsExport.h"

#include <optional>
#include <QLineEdit>

/// A line edit whose preferred width is a number of characters.
///
/// Qt says nothing of Return in a text that the validator finds unfinished; this one does.
class ORVAWIDGETS_EXPORT ORVALineEdit : public QLineEdit
{
    Q_OBJECT
public:
    enum class Typed { Other, Same, Half };

    ORVALineEdit(QWidget* parent, int minimumLength, const QString& name = QString());

    /// Shows the beginning of a long text whenever nobody edits it. For numbers: after Return, or when it is set anew,
    /// the text is selected for who types on.
    void setShowLeftSide(bool on) { _showLeftSide = on; }
    /// Does nothing when the text is the same.
    virtual void setText(const QString& text);
    /// Shows a number with the digits that there is room for: cut off at the edge it would read as another. Who edits
    /// it gets them all.
    ///
    /// After an interruption a text stays that was typed for the same number, or as half of one within the limits of
    /// its field. The half is tinted.
    void showNumber(const QString& number, Typed typed = Typed::Other);
    /// Whether the text still is what showNumber() made of its number.
    bool showsNumber() const { return !isModified() && text() == _fittedNumber; }
    /// For lines whose owner takes the text later than it is typed.
    void setMarksChanges(bool on) { _marksChanges = on; }
    /// From the user's first change until setModified(false): so long the text counts nowhere, and is tinted.
    bool isWaiting() const { return _marksChanges && isModified(); }
    /// Hands over what was typed, as when the user leaves. He goes on where he was.
    void interrupt();
    /// From interrupt() until the user leaves or presses Return.
    bool isInterrupted() const { return _isInterrupted; }
    /// Whether the text is the value but for what others do to it: scripts take the blank off that was typed before the
    /// next word, or write capitals, and scenes add quotes. Capitals that come after the interruption are another text.
    bool says(const QString& value) const;
    /// Whether he was interrupted in a text that says the value already.
    bool isAsTyped(const QString& value) const { return _isInterrupted && says(value); }
    /// Whether a new text leaves him where he was interrupted. What he selected in the text of a field he may replace.
    bool keepsPlace() const { return _isInterrupted && (hasSelectedText() ? _marksChanges : cursorPosition() > 0); }
    /// Shows on light and on dark grounds.
    static QColor changeTint() { return {255, 165, 0, 70}; }
    void setModified(bool on);
    QSize sizeHint() const override;

signals:
    /// In place of returnPressed(), when the validator does not accept the text.
    void returnRefused();
    /// Whenever the focus leaves, also from a text that the validator does not accept. At an interruption such a text
    /// still waits.
    void lostFocus();

public slots:
    void adjustView();

protected:
    /// While interrupt() runs.
    bool isHandingOver() const { return _isHandingOver; }
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QString fitted(const QString& number) const;
    void showAllDigits();

    int _minimumLength;
    QString _number;
    QString _fittedNumber;
    QString _longestNumber;
    QString _countingText;
    std::optional<QPoint> _doubleClick; ///< Until the mouse leaves its place.
    bool _isInterrupted = false;
    bool _isHandingOver = false;
    bool _isHalfNumber = false;
    bool _showLeftSide = false;
    bool _marksChanges = false;
};
