#pragma once

#include "ORVAWidgetsExport.h"

#include <QFrame>
#include <QPointer>

class QCheckBox;
class QLabel;
class QLineEdit;
class QTextEdit;

/// A find bar that searches a text edit while the user types. Its owner shows and hides it on request.
class ORVAWIDGETS_EXPORT ORVAIncrementalFindTool : public QFrame
{
    Q_OBJECT
public:
    explicit ORVAIncrementalFindTool(QWidget* parent);

    /// Not owned; may be null.
    void setTextEdit(QTextEdit* textEdit);
    QLineEdit* lineEdit() const { return _lineEdit; }
    bool eventFilter(QObject* watched, QEvent* event) override;

    /// Moves the cursor there and shows it near the middle of the view.
    static void scrollToPosition(QTextEdit* textEdit, int position);

signals:
    void showRequest();
    void hideRequest();

public slots:
    /// Both hand the focus to the text edit.
    void findPrev();
    void findNext();
    void findNextNoFocusChange();
    /// With neither direction the present match may grow where it is.
    void find(const QString& searchString, bool forward = false, bool backward = false);
    void selectAll();

private:
    void focusTextEdit();

    QLineEdit* _lineEdit;
    QCheckBox* _caseSensitive;
    QCheckBox* _wholeWords;
    QLabel* _wrapped;
    QPointer<QTextEdit> _textEdit;
};
