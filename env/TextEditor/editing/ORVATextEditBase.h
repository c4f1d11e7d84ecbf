#pragma once

#include "ORVAPlainTextEdit.h"

#include <QTextBlock>
#include <QTimer>

#include <climits>
#include <vector>

class ORVAParenthesisMatcher;
class ORVATextDocumentViewGUI;
struct ORVATextEditorLanguageBasePrefs;

/// The text edit of a document, with what all languages share: shifting lines, matching brackets, pasting. The edits
/// of the languages override its hooks.
class ORVATEXTEDITOR_EXPORT ORVATextEditBase : public ORVAPlainTextEdit
{
    Q_OBJECT
public:
    /// The view owns it.
    explicit ORVATextEditBase(ORVATextDocumentViewGUI* view);

    virtual int indentSize() const;
    virtual int tabSize() const;
    virtual bool shouldAutoIndentOnPaste() const { return false; }
    /// Font and colours.
    void applyPreferences();
    /// Shows the place near the middle of the view.
    void setCursorPosition(int position);

    /// Blanks and tabs.
    static int leadingWhitespaceLength(const QString& text);

signals:
    /// The blocks around the cursor, as a readable path.
    void scopeChanged(const QString& scope);

public slots:
    void indentSelection();
    void dedentSelection();
    virtual void autoIndentSelection() { indentSelection(); }
    virtual void showContextHelp() {}
    virtual void slotCursorPositionChanged();
    virtual void updateScopeAutoCompleteAllValues() {}
    /// doDelayedUpdate follows when 200 ms have passed without another call.
    void scheduleDelayedUpdate() { _delayedUpdate.start(); }
    virtual void doDelayedUpdate() {}

protected:
    struct LineRange
    {
        QTextBlock first;
        QTextBlock last;
    };

    /// The number of blanks that a line is to begin with.
    struct Indentation
    {
        QTextBlock line;
        int width;
    };

    void keyPressEvent(QKeyEvent* event) override;
    /// Leaves files to the editor's window, which opens them.
    void dragEnterEvent(QDragEnterEvent* event) override;
    void insertFromMimeData(const QMimeData* source) override;

    virtual const ORVATextEditorLanguageBasePrefs& languagePrefs() const;
    ORVATextDocumentViewGUI* view() const { return _view; }
    /// Tells of it when it is new.
    void setScope(const QString& scope);
    /// The first position that changed since the last call; INT_MAX when none did.
    int takeLowestChangedPosition() { return std::exchange(_lowestChangedPosition, INT_MAX); }

    /// Deals with the keys of the popup, with Ctrl+Space and with Tab; false for all others.
    bool handleCommonKey(QKeyEvent* event);
    void handleTabKey();
    /// Breaks the line and indents the new one, in one step of undo. Between braces an empty line opens as well.
    void insertIndentedLine(bool betweenBraces);
    /// Inserts the text and indents the line in which it ends, in one step of undo.
    void insertAndIndent(const QString& text);
    /// For what was just typed or pasted.
    virtual void autoIndentLine() { autoIndentSelection(); }
    bool isBlankBeforeCursor() const;
    bool isCursorBetweenBraces() const;

    /// A selection that ends at the start of a line does not include that line.
    static LineRange lineRangeOfCursor(const QTextCursor& cursor);
    /// Changes nothing but leading blanks, in one step of undo.
    void setIndentations(const std::vector<Indentation>& indentations);
    /// Moves a cursor without selection from the indentation to its end.
    void moveBehindIndentation();
    void shiftLines(int delta);

private slots:
    void slotContentsChanged(int from, int charsRemoved, int charsAdded);

private:
    /// As a step of undo that others can join.
    void insertAsStep(const QString& text);
    void indentInLastStep();

    ORVATextDocumentViewGUI* _view;
    ORVAParenthesisMatcher* _matcher;
    QString _scope;
    int _lowestChangedPosition = INT_MAX;
    /// The next indentation belongs to the step of undo before it.
    bool _joinsLastStep = false;
    QTimer _delayedUpdate;
};
