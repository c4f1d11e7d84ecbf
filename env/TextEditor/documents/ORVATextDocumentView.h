#pragma once

#include "ORVATextFile.h"

#include <QDateTime>
#include <QWidget>

class ORVAModule;
class ORVATextDocumentViewGUI;
class ORVATextEditBase;

/// One file in the editor's workspace: its name, reading and writing it, and the questions that keep edits from being
/// lost. The view inside it follows the file's extension. It deletes itself when it is closed.
class ORVATEXTEDITOR_EXPORT ORVATextDocumentView : public QWidget
{
    Q_OBJECT
public:
    enum Type { Python, QSA, Definition, ModuleScript, Preferences, Network, Other };

    ORVATextDocumentView();
    ~ORVATextDocumentView() override;

    /// The canonical path, once the file exists.
    QString currentFile() const { return _currentFile; }
    bool isUntitled() const { return _untitled; }
    Type type() const { return _type; }
    /// Both are null before newFile or loadFile.
    ORVATextDocumentViewGUI* view() const { return _view; }
    ORVATextEditBase* editor() const;
    /// It only waits to be deleted.
    bool isClosed() const { return _closed; }
    QString titleText(bool withMarker) const;

    void newFile();
    /// A missing file gives an empty document of that name. False, after a message, for one that can't be read.
    bool loadFile(const QString& name);
    /// False when the user cancels, or after a message; text, undo and the file are then as before.
    bool save();
    bool saveAs();
    bool saveFile(const QString& name);
    /// True when the text is saved or may go. Without mayCancel it asks until that is so.
    bool maybeSave(bool mayCancel = true);
    /// Without a question.
    void closeNow();

    /// Of the file as it was read or written last; invalid when there was none.
    QDateTime lastModified() const;
    /// Since then, and since the user was last asked about it.
    bool hasChangedOnDisk() const;
    void askToReload();

    /// The first line is 1. One beyond the end leaves the cursor where it is.
    void gotoLine(int line);
    void updateOutline();
    bool isUndoAvailable() const;
    bool isRedoAvailable() const;
    bool hasSelection() const;

signals:
    void undoAvailable(bool flag);
    void redoAvailable(bool flag);
    void copyAvailable(bool flag);
    void windowTitleChanged(QWidget* window, const QString& tabTitle, const QString& tooltip);
    void associatedModuleChanged(ORVAModule* m);

public slots:
    void documentWasModified();
    void emitWindowTitleChanged();

protected:
    void closeEvent(QCloseEvent* event) override;

private:
    /// Time in nanoseconds and size; nothing for a missing file.
    using Stamp = std::optional<std::pair<qint64, qint64>>;

    static Stamp stampOf(const QString& name);
    void createViewForFile(const QString& name);
    /// Takes over the file's format and stamp. Nothing, after a message, when it can't be read.
    std::optional<QString> readFile(const QString& name);
    void setCurrentFile(const QString& name);
    /// The questions before writing; the answers may change the format.
    bool mayWrite(const QString& name, ORVATextFile& format);
    bool askAboutEncoding(ORVATextFile& format);

    QString _currentFile;
    ORVATextFile _format;
    Stamp _stamp;
    Stamp _stampAskedAbout;
    Type _type = Other;
    bool _untitled = true;
    bool _closed = false;
    ORVATextDocumentViewGUI* _view = nullptr;
};
