#pragma once

#include "ORVAWidgetsExport.h"

#include <QDialog>

class QTextEdit;

/// Asks for a text of several lines.
class ORVAWIDGETS_EXPORT ORVAMultiLineInputDialog : public QDialog
{
    Q_OBJECT
public:
    ORVAMultiLineInputDialog(QWidget* parent, const QString& text, bool richText, bool withApply, bool withCancel);

    /// The edited text; empty when the user cancelled.
    static QString getMultiLineText(
        bool& cancelled, QWidget* parent, const QString& text, const QString& title, bool richText, bool withCancel);
    static QString
    getMultiLineText(QWidget* parent, const QString& text, const QString& title, bool richText, bool withCancel);

signals:
    void applyPressed();

public slots:
    QString text() const;
    void setText(const QString& text);

private:
    QTextEdit* _edit;
    bool _richText;
};
