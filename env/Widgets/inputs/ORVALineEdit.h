#pragma once

#include "ORVAWidgetsExport.h"

#include <QLineEdit>

/// A line edit whose preferred width is a number of characters.
///
/// Qt says nothing of Return in a text that the validator finds unfinished; this one does.
class ORVAWIDGETS_EXPORT ORVALineEdit : public QLineEdit
{
    Q_OBJECT
public:
    ORVALineEdit(QWidget* parent, int minimumLength, const QString& name = QString());

    /// Shows the beginning of a long text whenever nobody edits it.
    void setShowLeftSide(bool on) { _showLeftSide = on; }
    /// Does nothing when the text is the same.
    virtual void setText(const QString& text);
    /// Shows a number with the digits that there is room for: cut off at the edge it would read as another. Who edits
    /// it gets them all.
    void showNumber(const QString& number);
    /// Whether the text still is what showNumber() made of its number.
    bool showsNumber() const { return !isModified() && text() == _fittedNumber; }
    /// Tints the text from the user's first change until setModified(false): so long it counts nowhere.
    void setMarksChanges(bool on) { _marksChanges = on; }
    /// Shows on light and on dark grounds.
    static QColor changeTint() { return {255, 165, 0, 70}; }
    void setModified(bool on);
    QSize sizeHint() const override;

signals:
    /// In place of returnPressed(), when the validator does not accept the text.
    void returnRefused();
    /// Whenever the focus leaves, also from a text that the validator does not accept.
    void lostFocus();

public slots:
    void adjustView();

protected:
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void dropEvent(QDropEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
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
    bool _showLeftSide = false;
    bool _marksChanges = false;
};
