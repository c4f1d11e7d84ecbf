#pragma once

#include "ORVAWidgetsExport.h"

#include <QDialog>
#include <QPointer>

class QCheckBox;
class QLabel;
class QTextEdit;

/// The search dialog that all text views share. It keeps the keyword and the options between uses.
class ORVAWIDGETS_EXPORT ORVATextEditSearchDialog : public QDialog
{
    Q_OBJECT
public:
    /// Searches the text edit from its beginning.
    static void show(QTextEdit* textEdit, const QString& title, const QString& labelText);

protected:
    void closeEvent(QCloseEvent* event) override;

private slots:
    void searchNext();
    void searchPrevious();
    void updateSearchKeyword(const QString& theKeyword);

private:
    ORVATextEditSearchDialog();
    void search(bool backward);

    QCheckBox* _caseSensitive;
    QCheckBox* _wholeWords;
    QString _keyword;
    QPointer<QTextEdit> _textEdit;
    QLabel* _label;
};
