#pragma once

#include "ORVATextEditorExport.h"

#include <QPointer>
#include <QTextEdit>

/// A column that shows the numbers of the visible lines of the text edit beside it.
class ORVATEXTEDITOR_EXPORT ORVALineNumberWidget : public QWidget
{
    Q_OBJECT
public:
    explicit ORVALineNumberWidget(QWidget* parent);

    /// Not owned, not null.
    void setEditor(QTextEdit* edit);
    /// Makes the column as wide as its numbers.
    void updateFixedSize();

public slots:
    void editorChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void changeEvent(QEvent* event) override;

private:
    QPointer<QTextEdit> _editor;
    int _digits = 0;
};
