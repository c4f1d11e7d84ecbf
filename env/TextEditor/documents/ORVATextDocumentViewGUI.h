#pragma once

#include "ORVALineTokenizer.h"
#include "ORVATextEditBase.h"

#include <QPointer>

class ORVALineNumberWidget;
class ORVAModule;
class ORVAScriptConsole;
class ORVATextDocumentView;
class QHBoxLayout;
class QLabel;

/// What a document shows, by its language: the text edit with line numbers, scope and line below it, and a console for
/// the module that is attached to the document. A child of that document.
class ORVATEXTEDITOR_EXPORT ORVATextDocumentViewGUI : public QWidget
{
    Q_OBJECT
public:
    ~ORVATextDocumentViewGUI() override;

    virtual ORVATextEditBase* editor() const = 0;
    /// Replaces the text and empties undo. The languages turn the tabs of indentations into blanks.
    virtual void setEditorText(const QString& text);
    /// Fills the outline of the editor's window.
    virtual void updateOutline();
    virtual bool canCreateAssociatedModule() { return true; }
    /// Attaches a module of the type that the document belongs to, which runs that module's scripts.
    virtual void createAssociatedModule();

    ORVATextDocumentView* owner() const { return _owner; }
    /// Null when there is none, or when it has gone.
    ORVAModule* associatedModule() const;
    /// Tries to create one when there is none.
    ORVAModule* ensureAssociatedModule();
    void setAssociatedModule(ORVAModule* module);
    /// The attached module stands for a network document.
    bool hasNetworkScriptModule() const;
    /// Empty when the file's name doesn't tell it.
    QString moduleType() const { return _moduleType; }
    void applyPreferences();

signals:
    void associatedModuleChanged(ORVAModule* m);

public slots:
    virtual void setScope(const QString& scope);
    virtual void slotCursorPositionChanged();
    void associatedModuleWasRemoved() { setAssociatedModule(nullptr); }

protected:
    explicit ORVATextDocumentViewGUI(ORVATextDocumentView* owner);

    void setModuleTypeFromFile(const QString& fileName);
    /// Puts the edit beside the line numbers and follows it. Its highlighter must exist by now.
    void setEditorWidget(ORVATextEditBase* edit);

    /// The text with blanks for the tabs that begin lines outside strings.
    template <class Tokenizer> QString expandIndentation(const QString& text, bool (*isInString)(int)) const
    {
        if (!text.contains(QLatin1Char('\t'))) {
            return text;
        }
        const QString blanks(editor()->tabSize(), QLatin1Char(' '));
        QStringList lines = text.split(QLatin1Char('\n'));
        int state = 0;
        for (QString& line : lines) {
            const int length = isInString(state) ? 0 : ORVATextEditBase::leadingWhitespaceLength(line);
            line.replace(0, length, line.left(length).replace(QLatin1Char('\t'), blanks));
            state = ORVALineTokenizer<Tokenizer>(line, state).finish();
        }
        return lines.join(QLatin1Char('\n'));
    }

private:
    ORVATextDocumentView* _owner;
    QString _moduleType;
    QPointer<ORVAModule> _module;
    QLabel* _scopeLabel;
    QLabel* _lineLabel;
    QHBoxLayout* _editorRow;
    ORVALineNumberWidget* _lineNumbers;
    ORVAScriptConsole* _console;
};

/// The view of a file in no known language: no colours, no outline, and tabs are data.
class ORVATEXTEDITOR_EXPORT ORVATextDocumentViewGeneric : public ORVATextDocumentViewGUI
{
    Q_OBJECT
public:
    explicit ORVATextDocumentViewGeneric(ORVATextDocumentView* owner);
    ORVATextEditBase* editor() const override { return _edit; }

private:
    ORVATextEditBase* _edit;
};
