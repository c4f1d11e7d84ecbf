// Shows 100,000 coloured lines in the diagnosis console and in a QPlainTextEdit and prints the times with their ratio.

#include "ORVADiagnosis.h"
#include "ORVADiagnosisConsole.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QPlainTextEdit>
#include <QTextBlock>

#include <cstdio>
#include <malloc.h>

namespace {

constexpr int lineCount = 100'000;

QString lineOf(int number)
{
    return QStringLiteral("2024-01-01 12:00:00 <font color=red>Warning: </font> "
                          "<a href=\"orva_open:/modules/Viewer.script$%1\">Viewer.script</a>(%1) "
                          "<b><font color = red>no such field</font></b> in line %2")
        .arg(number % 50)
        .arg(number);
}

double megabytesInUse()
{
    // Large blocks are mapped separately and are missing from uordblks, so hblkhd is added.
    const struct mallinfo2 heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

struct Result
{
    double milliseconds = 0;
    double megabytes = 0;
};

/// Until the last line is painted. The event loop runs after every `linesPerTurn` lines.
template <class View, class Append> Result measure(View& view, Append append, int lines, int linesPerTurn)
{
    view.resize(800, 400);
    view.show();
    // The empty view is laid out and painted before the heap and the clock are read, so that only
    // the lines count.
    QApplication::processEvents();
    const double before = megabytesInUse();
    QElapsedTimer timer;
    timer.start();
    for (int line = 1; line <= lines; ++line) {
        (view.*append)(lineOf(line));
        // For 100,000 lines, 20 per turn run the event loop 5,000 times, and 100,000 per turn run
        // it once, after the last line.
        if (line % linesPerTurn == 0) {
            QApplication::processEvents();
        }
    }
    // A view may take its lines in later than they were appended. The loop sleeps until the next
    // event and ends when the last block carries the last number.
    while (!view.document()->lastBlock().text().endsWith(QStringLiteral(" %1").arg(lines))) {
        QApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    // Painting into a pixmap happens at once, so it falls into the measured time even if a paint
    // event is still waiting.
    view.grab();
    return {double(timer.nsecsElapsed()) / 1e6, megabytesInUse() - before};
}

Result measureConsole(int lines, int linesPerTurn)
{
    ORVADiagnosisConsole console(nullptr, false);
    return measure(console, &ORVADiagnosisConsole::appendMessage, lines, linesPerTurn);
}

} // namespace

int main(int argc, char** argv)
{
    QApplication application(argc, argv);
    ORVADiagnosis::init();
    std::printf("lines per turn  QPlainTextEdit [ms, MB]  console [ms, MB]  ratio of times\n");
    for (const int linesPerTurn : {lineCount, 1000, 20}) {
        QPlainTextEdit edit;
        edit.setReadOnly(true);
        edit.setUndoRedoEnabled(false);
        const Result plain = measure(edit, &QPlainTextEdit::appendHtml, lineCount, linesPerTurn);
        const Result own = measureConsole(lineCount, linesPerTurn);
        // A ratio above 1 means that the console took longer than the QPlainTextEdit.
        std::printf(
            "%14d %16.0f %7.1f %10.0f %6.1f %15.2f\n", linesPerTurn, plain.milliseconds, plain.megabytes,
            own.milliseconds, own.megabytes, own.milliseconds / plain.milliseconds);
    }
    std::printf("console after %d lines: %.1f MB\n", 5 * lineCount, measureConsole(5 * lineCount, 1000).megabytes);
    // The consoles live inside measureConsole, so the last one is gone before this runs.
    ORVADiagnosis::cleanup();
}
