/*
 * Times the text editor, its Python highlighter, the indenter and the log view, mostly against a
 * plain Qt or KSyntaxHighlighting counterpart. main() builds one Python text and hands it to the
 * highlighting and the stepping measurements; the other two make their own input. Each measurement
 * passes two closures to compareTimes(), and both must do the same amount of work on every run for
 * the times to mean anything.
 */
#include "BestTime.h"
#include "EditorProgram.h"
#include "ORVAPythonSyntaxHighlighter.h"
#include "ORVAStringField.h"
#include "ORVATextEditorPreferences.h"
#include "ORVATextViewWidget.h"

#include <KSyntaxHighlighting/Definition>
#include <KSyntaxHighlighting/Repository>
#include <KSyntaxHighlighting/SyntaxHighlighter>
#include <KSyntaxHighlighting/Theme>

#include <QScrollBar>

using namespace program;

namespace {

constexpr int pythonLines = 20'000;

/// Whole files of Python's own library.
QByteArray pythonText()
{
    // A file that would pass the limit is skipped, but smaller ones after it may still fit. Filler
    // lines then make up the rest: 19,940 line ends get 60 more. Without that directory the whole
    // text is filler.
    QByteArray text;
    for (const QFileInfo& file : QDir("/usr/lib/python3.11").entryInfoList({"[a-z]*.py"})) {
        const QByteArray more = bytesOf(file.filePath());
        if (text.count('\n') + more.count('\n') <= pythonLines) {
            text += more;
        }
    }
    return text + QByteArray("x = 1\n").repeated(pythonLines - text.count('\n'));
}

void measureHighlighting(const QString& text)
{
    QTextDocument ourDocument(text);
    QTextDocument theirDocument(text);
    // The highlighters are declared after the documents and the repository they use, so they are
    // destroyed before them.
    ORVAPythonSyntaxHighlighter ours(&ourDocument);
    KSyntaxHighlighting::Repository repository;
    KSyntaxHighlighting::SyntaxHighlighter theirs(&theirDocument);
    theirs.setTheme(repository.defaultTheme());
    theirs.setDefinition(repository.definitionForName("Python"));
    compareTimes("highlighting 20,000 lines", "KSyntax", [&] { ours.rehighlight(); }, [&] { theirs.rehighlight(); });
}

void measureSteps(const QByteArray& text)
{
    QTextEdit* const ours = open("long.py", text);
    QTest::qWait(100);
    QTextEdit bare;
    bare.setLineWrapMode(QTextEdit::NoWrap);
    // Font, wrapping, highlighter, text and size are made the same as in our editor, so that the
    // difference lies in the widgets.
    bare.setFont(ours->font());
    (new ORVAPythonSyntaxHighlighter(bare.document()))->rehighlight();
    bare.setPlainText(text);
    bare.setGeometry(QRect(editor().geometry().topRight(), ours->size()));
    bare.show();
    QTest::qWait(1500);

    // With back set, a step reverses the one before: Backspace removes the X, and Down undoes Up.
    // The text is thus the same at the start of every run.
    const std::pair<const char*, void (*)(QTextEdit*, bool)> steps[] = {
        {"a key", [](QTextEdit* edit, bool back) { QTest::keyClick(edit, back ? Qt::Key_Backspace : Qt::Key_X); }},
        {"a cursor move", [](QTextEdit* edit, bool back) { QTest::keyClick(edit, back ? Qt::Key_Down : Qt::Key_Up); }},
        {"a scroll step", [](QTextEdit* edit, bool back) {
             edit->verticalScrollBar()->triggerAction(
                 back ? QScrollBar::SliderSingleStepAdd : QScrollBar::SliderSingleStepSub);
         }}};
    // Block 5 and block 19,800, since the cost of an edit may depend on how much text lies before
    // or after it.
    for (const auto& [place, line] : {std::pair("at the top", 5), {"at the end", pythonLines - 200}}) {
        for (QTextEdit* edit : {ours, &bare}) {
            QTextCursor cursor(edit->document()->findBlockByNumber(line));
            cursor.movePosition(QTextCursor::EndOfBlock);
            // The space keeps the typed X from joining the last word of the line.
            cursor.insertText(" ");
            edit->setTextCursor(cursor);
        }
        for (const auto& [name, step] : steps) {
            // The init capture is needed because C++17 lambdas can't capture a structured binding.
            // Events are processed after each step so that the repainting it causes is timed too.
            const auto thereAndBack = [step = step](QTextEdit* edit) {
                for (const bool back : {false, true}) {
                    step(edit, back);
                    QCoreApplication::processEvents();
                }
            };
            compareTimes(
                qPrintable(QString("twice %1 %2").arg(name, place)), "QTextEdit", [&] { thereAndBack(ours); },
                [&] { thereAndBack(&bare); }, 40);
        }
    }
    discardAll();
}

void measureIndenting()
{
    // These are ten lines, so 1,000 copies give 10,000 lines and 100 copies give 1,000. Both sides
    // run the same code: a ratio near 10 means that the time grows linearly with the text.
    const QByteArray ten =
        "function f(a) {\nif (a)\nreturn g(a,\n1)\nfor (const b of a) {\nh(b)\n}\nreturn `${a}`\n}\n\n";
    const auto indenter = [](ORVATextEditBase* edit) {
        return [edit] {
            edit->selectAll();
            edit->autoIndentSelection();
            edit->undo();
        };
    };
    ORVATextEditBase* const large = open("large.js", ten.repeated(1000));
    ORVATextEditBase* const small = open("small.js", ten.repeated(100));
    compareTimes("indenting 10,000 lines, and undo", "1,000 lines", indenter(large), indenter(small), 7);
    discardAll();
}

void measureLog()
{
    ORVAStringField field(nullptr);
    ORVATextViewWidget view(1, &field, false, QString(), false, false, 0, nullptr);
    QTextEdit bare;
    view.scrollToEnd(true);
    bare.setReadOnly(true);
    view.resize(400, 300);
    bare.setGeometry(400, 0, 400, 300);
    view.show();
    bare.show();
    const auto follow = [](auto&& show) {
        for (int i = 0; i < 10'000; ++i) {
            show(QString("step %1 is done").arg(i));
            if (i % 100 == 0) {
                QCoreApplication::processEvents();
            }
        }
    };
    compareTimes(
        "following a log of 10,000 values", "append",
        [&] {
            QString log;
            // The field gets the whole log each time, while the other side appends just the new
            // line. Both start every run empty, here through the local string and there through
            // clear().
            follow([&](const QString& line) { field.setStringValue(log += line + '\n'); });
        },
        [&] {
            bare.clear();
            follow([&](const QString& line) { bare.append(line); });
        },
        5);
}

} // namespace

int main(int, char** argv)
{
    return run(argv, [] {
        const QByteArray text = pythonText();
        measureHighlighting(text);
        measureSteps(text);
        measureIndenting();
        measureLog();
        return 0;
    });
}
