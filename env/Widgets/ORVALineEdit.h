#pragma once

#include "ORVAWidgetsExport.h"

#include <QLineEdit>

/// A line edit whose preferred width is a number of characters.
class ORVAWIDGETS_EXPORT ORVALineEdit : public QLineEdit
{
    Q_OBJECT
public:
    ORVALineEdit(QWidget* parent, int minimumLength, const QString& name = QString());

    /// Shows the beginning of a long text whenever nobody edits it.
    void setShowLeftSide(bool on) { _showLeftSide = on; }
    /// Does nothing when the text is the same.
    virtual void setText(const QString& text);
    QSize sizeHint() const override;

signals:
    /// Whenever the focus leaves, also from a text that the validator does not accept.
    void lostFocus();

public slots:
    void adjustView();

protected:
    void focusOutEvent(QFocusEvent* event) override;

private:
    int _minimumLength;
    bool _showLeftSide = false;
};
