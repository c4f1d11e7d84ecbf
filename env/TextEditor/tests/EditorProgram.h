#pragma once

#include "EditorTest.h"
#include "ORVACompleter.h"
#include "ORVAIDEMainWindow.h"
#include "ORVAMain.h"
#include "ORVAModuleDatabase.h"
#include "ORVAPlainText.h"
#include "ORVATextDocumentView.h"
#include "ORVATextDocumentViewGUI.h"
#include "ORVATextEditor.h"
#include "TestFolders.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QtTest>

/// Answers the next boxes by the texts of their buttons, and file dialogs with names. A box beyond those is dismissed.
class Answers
{
public:
    explicit Answers(const QStringList& answers = {}) : _answers(answers)
    {
        QObject::connect(&_timer, &QTimer::timeout, [this] { answer(QApplication::activeModalWidget()); });
        _timer.start(5);
    }

    /// The texts of the boxes.
    QStringList asked;
    /// The buttons that the last one had.
    QMessageBox::StandardButtons offered;

private:
    void answer(QWidget* modal)
    {
        if (auto* dialog = qobject_cast<QFileDialog*>(modal)) {
            dialog->findChild<QLineEdit*>("fileNameEdit")->setText(_answers.takeFirst());
            static_cast<QDialog*>(dialog)->accept();
        } else if (auto* box = qobject_cast<QMessageBox*>(modal)) {
            asked += box->text();
            offered = box->standardButtons();
            const QString wanted = _answers.isEmpty() ? "OK" : _answers.takeFirst();
            for (QAbstractButton* button : box->buttons()) {
                if (button->text().remove('&') == wanted) {
                    button->click();
                    return;
                }
            }
            box->done(QMessageBox::Cancel);
        }
    }

    QStringList _answers;
    QTimer _timer;
};

/// The whole program in this process, with a home of its own, and the text editor as a user handles it.
namespace program {

inline ORVATextEditor& editor()
{
    return *ORVATextEditor::self();
}

inline QString path(const QString& name)
{
    return QDir::homePath() + '/' + name;
}

inline QByteArray bytesOf(const QString& file)
{
    QFile reader(file);
    return reader.open(QIODevice::ReadOnly) ? reader.readAll() : QByteArray();
}

inline QString write(const QString& name, const QByteArray& bytes)
{
    QFile writer(path(name));
    writer.open(QIODevice::WriteOnly);
    writer.write(bytes);
    return writer.fileName();
}

inline void define(const QString& name, const QByteArray& definitions)
{
    ORVAModuleDatabase::self()->parseFileAndUpdateModules(write(name, definitions), false, true);
}

/// The files of the clone with these patterns.
inline QStringList projectFiles(const QStringList& patterns)
{
    QStringList files;
    for (const QFileInfo& folder : QDir(sourceFolder()).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot)) {
        QDirIterator found(folder.filePath(), patterns, QDir::Files, QDirIterator::Subdirectories);
        while (folder.fileName() != "build" && found.hasNext()) {
            files += found.next();
        }
    }
    return files;
}

/// Writes the file and opens it, with the cursor in place of "^^".
inline ORVATextEditBase* open(const QString& name, QByteArray bytes)
{
    const int cursor = bytes.indexOf("^^");
    editor().open(write(name, cursor < 0 ? bytes : bytes.remove(cursor, 2)));
    editor().activeEdit()->setCursorPosition(std::max(cursor, 0));
    return editor().activeEdit();
}

inline void discardAll()
{
    for (const QPointer<ORVATextDocumentView>& document : editor().documentViews()) {
        document->editor()->completer()->hidePopup();
        document->editor()->document()->setModified(false);
        document->parentWidget()->close();
    }
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

/// The text with "^^" at the cursor.
inline QString shown(const QTextEdit* edit)
{
    return orvaPlainText(edit->document()).insert(edit->textCursor().position(), "^^");
}

/// Keys go where the window system would send them. "\n" is Return, "\b" Backspace, "\v" Ctrl+Space.
inline void type(QWidget* edit, const QByteArray& keys)
{
    for (const char key : keys) {
        // Without a window manager the focus strays, and a popup stays open only over the edit that has it.
        if (!edit->hasFocus()) {
            QApplication::setActiveWindow(edit->window());
            edit->setFocus();
        }
        QWidget* const target = QApplication::activePopupWidget() ? QApplication::activePopupWidget() : edit;
        if (key == '\v') {
            QTest::keyClick(target, Qt::Key_Space, Qt::ControlModifier);
        } else {
            QTest::keyClick(target, key == '\n' ? '\r' : key);
        }
    }
}

/// The rows of the open popup.
inline QStringList offers(const ORVAPlainTextEdit* edit)
{
    QStringList rows;
    const QAbstractItemModel* const model = edit->completer()->completionModel();
    for (int row = 0; edit->completer()->popup()->isVisible() && row < model->rowCount(); ++row) {
        rows += model->index(row, 0).data().toString();
    }
    return rows;
}

template <class Work> int run(char** argv, Work work)
{
    return runInEditor(argv, [&] {
        editor().showNormalOrMaximized();
        return becomesActive(&editor()) ? work() : 1;
    });
}

} // namespace program

#define EDITOR_TEST_MAIN(Test)                                                                                         \
    int main(int argc, char** argv)                                                                                    \
    {                                                                                                                  \
        return program::run(argv, [&] {                                                                                \
            Test test;                                                                                                 \
            return QTest::qExec(&test, argc, argv);                                                                    \
        });                                                                                                            \
    }
