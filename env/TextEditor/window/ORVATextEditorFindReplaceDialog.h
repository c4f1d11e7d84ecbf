#pragma once

#include "ORVATextEditorExport.h"

#include <QPointer>
#include <QTextEdit>

class QCheckBox;
class QComboBox;
class QLineEdit;
class QSettings;

/// The tool window that finds and replaces in the text edit that its owner names.
class ORVATEXTEDITOR_EXPORT ORVATextEditorFindReplaceDialog : public QWidget
{
    Q_OBJECT
public:
    enum FindResult { NotFound, Found, Wrapped };

    explicit ORVATextEditorFindReplaceDialog(QWidget* parent);

    /// Not owned; may be null.
    void setTextEdit(QTextEdit* edit) { _edit = edit; }
    /// Of the text to be found.
    QLineEdit* lineEdit() const;
    void setReplaceMode(bool on);
    /// In the current group of the settings.
    void restoreFromSettings(QSettings* settings);
    void storeToSettings(QSettings* settings) const;

signals:
    /// For the status bar; the timeout is in milliseconds.
    void message(const QString& msg, int timeout);

public slots:
    FindResult findPrev() { return findAndReport(true); }
    FindResult findNext() { return findAndReport(false); }
    FindResult findNextOrPrev();
    /// Searches from the cursor, around the document's end if need be, and leaves the match in it. Unless keepcursor is
    /// set, the edit shows the match.
    FindResult find(const QString& searchString, bool forward, bool backward, QTextCursor& c, bool keepcursor = false);
    void selectAll();
    void replaceNext();
    /// One step of undo.
    void replaceAll();

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    static void putItemOnTop(QComboBox* combo, const QString& text);
    static QStringList comboItemsToList(const QComboBox* combo);
    /// The first match from the position on, which may be empty; a null cursor when there is none.
    QTextCursor search(const QString& text, int position, bool backward) const;
    FindResult findAndReport(bool backward);
    void report(FindResult result);

    QComboBox* _findCombo;
    QComboBox* _replaceCombo;
    QCheckBox* _caseSensitive;
    QCheckBox* _wholeWords;
    QCheckBox* _regularExpression;
    QCheckBox* _upwards;
    QList<QWidget*> _replaceWidgets;
    QPointer<QTextEdit> _edit;
};
